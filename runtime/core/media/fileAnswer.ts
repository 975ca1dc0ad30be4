import { createReadStream } from 'node:fs'
import type { ProtocolResponse } from '../protocol/LauncherProtocolHandler.ts'

/** Answers with a file. Windows take from it the part that a player asks for. */
export function answerWithFile(response: ProtocolResponse, path: string, contentType?: string) {
  response.status = 200
  if (contentType) response.headers['content-type'] = contentType
  response.body = createReadStream(path)
}
