import { dropAnswer, type LauncherProtocolHandler } from '../protocol/LauncherProtocolHandler.ts'
import { readWhole } from '../protocol/readWhole.ts'

/** Loads an image from any URL that pages can show; undefined if there is none. */
export async function fetchPicture(protocol: LauncherProtocolHandler, url: string): Promise<Buffer | undefined> {
  const answer = await protocol.handle({ url })
  const { status, body } = answer
  if (status !== 200 || !body) return void dropAnswer(answer)
  return typeof body === 'string' || body instanceof Uint8Array ? Buffer.from(body) : readWhole(body)
}
