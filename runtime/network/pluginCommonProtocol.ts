import { Readable } from 'node:stream'
import { isExceptionOf, NetworkException } from '#shared/exceptions/Exception'
import { isObstacle } from '#shared/network/obstacles'
import type { LauncherApp } from '../core/LauncherApp.ts'
import type { ProtocolContext } from '../core/protocol/LauncherProtocolHandler.ts'

/** Headers of a single connection, which are not forwarded. */
const CONNECTION_HEADERS = ['connection', 'content-length', 'host', 'keep-alive', 'te', 'trailer', 'transfer-encoding', 'upgrade']

/** Explains a failed request to the page if the user can solve the problem. Of other failures, pages get no details. */
function answerObstacle(error: unknown): Response {
  const status = isExceptionOf(NetworkException, error) && 'statusCode' in error.exception && error.exception.statusCode
  if (isObstacle(status)) return new Response(null, { status })
  throw error
}

/** Forwards requests of pages to other servers, unless the launcher answers them itself. */
export function pluginCommonProtocol(app: LauncherApp) {
  async function forward({ request, response }: ProtocolContext) {
    if (request.url.host === 'launcher' || response.status) return
    const { method, url, headers, body, signal } = request
    const answer = await app
      .fetch(url, {
        method,
        headers: without(headers, CONNECTION_HEADERS),
        body: body as BodyInit | undefined,
        redirect: 'follow',
        signal,
        ...(body instanceof Readable && { duplex: 'half' }),
      })
      .catch(answerObstacle)
    response.status = answer.status
    // The answer's body is already decompressed, so its encoding is not passed on.
    response.headers = without(Object.fromEntries(answer.headers), [...CONNECTION_HEADERS, 'content-encoding'])
    // The body may fail before it is read. Without a listener, this error would end the process.
    if (answer.body) response.body = Readable.fromWeb(answer.body as Parameters<typeof Readable.fromWeb>[0]).on('error', () => {})
  }
  app.protocol.registerHandler('http', forward, true)
  app.protocol.registerHandler('https', forward, true)
}

function without(headers: Record<string, string>, names: string[]): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !names.includes(name.toLowerCase())))
}
