import { createReadStream } from 'node:fs'
import type { ProtocolResponse } from '../protocol/LauncherProtocolHandler.ts'
import { countPixels } from './countPixels.ts'

/** Answers with a file. Windows take from it the part that a player asks for. */
export function answerWithFile(response: ProtocolResponse, path: string, contentType?: string) {
  response.status = 200
  if (contentType) response.headers['content-type'] = contentType
  response.body = createReadStream(path)
}

/** The largest screens have 33 million, and the photos that players choose for a game or a theme up to 50. */
const MAX_PIXELS = 50_000_000

/** Answers with a picture. Strangers make those of worlds: few bytes can unpack to so many pixels that the page stands still. */
export async function answerWithPicture(response: ProtocolResponse, path: string, contentType?: string) {
  if ((await countPixels(path)) > MAX_PIXELS) response.status = 404
  else answerWithFile(response, path, contentType)
}
