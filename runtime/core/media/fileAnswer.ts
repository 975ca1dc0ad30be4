import { createReadStream } from 'node:fs'
import type { ProtocolResponse } from '../protocol/LauncherProtocolHandler.ts'
import { countPixels } from './countPixels.ts'

/** Answers a page's request with a file as a stream, so that audio and video players can request a part. */
export function answerWithFile(response: ProtocolResponse, path: string, contentType?: string) {
  response.status = 200
  if (contentType) response.headers['content-type'] = contentType
  response.body = createReadStream(path)
}

/**
 * Maximum number of pixels in an image for a page. The largest screens have 33 million, and photos that users choose as a
 * background up to 50 million.
 */
const MAX_PIXELS = 50_000_000

/** Answers a page's request with an image, unless it has too many pixels: a small file from a stranger's world could freeze the page. */
export async function answerWithPicture(response: ProtocolResponse, path: string, contentType?: string) {
  if ((await countPixels(path)) > MAX_PIXELS) response.status = 404
  else answerWithFile(response, path, contentType)
}
