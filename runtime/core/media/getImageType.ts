import { createReadStream } from 'node:fs'
import { text } from 'node:stream/consumers'
import { getMimeType } from '../../files/getMimeType.ts'

const DRAWING = 'image/svg+xml'

/** Drawing programs may write a licence, and much about themselves, before the drawing begins. */
const HEAD_LENGTH = 16_384

/** The type of an image by its content, such as "image/png"; nothing for other files. */
export async function getImageType(path: string): Promise<string | undefined> {
  const type = await getMimeType(path)
  if (type) return type === 'application/xml' ? DRAWING : type.startsWith('image/') ? type : undefined
  return startsWithDrawing(await text(createReadStream(path, { end: HEAD_LENGTH }))) ? DRAWING : undefined
}

/** Most drawings do not say that they are XML. Then only their first element tells them from other texts. */
function startsWithDrawing(head: string): boolean {
  const [element] = /<[a-z][\w:]*/i.exec(head) ?? []
  return element === '<svg' && head.trimStart().startsWith('<')
}
