import { createReadStream } from 'node:fs'
import { text } from 'node:stream/consumers'
import { getMimeType } from '../../files/getMimeType.ts'

const DRAWING = 'image/svg+xml'

/** Number of bytes in which an SVG file's first element is searched. Drawing programs write a licence and metadata before it. */
const HEAD_LENGTH = 16_384

/** Detects the type of an image by the file's content, for example "image/png"; undefined for other files. */
export async function getImageType(path: string): Promise<string | undefined> {
  const type = await getMimeType(path)
  if (type) return type === 'application/xml' ? DRAWING : type.startsWith('image/') ? type : undefined
  return startsWithDrawing(await text(createReadStream(path, { end: HEAD_LENGTH }))) ? DRAWING : undefined
}

/** Whether the first element is `<svg>`, as in SVG images without the XML declaration. */
function startsWithDrawing(head: string): boolean {
  const [element] = /<[a-z][\w:]*/i.exec(head) ?? []
  return element === '<svg' && head.trimStart().startsWith('<')
}
