import { Readable } from 'node:stream'
import { isExceptionOf, NetworkException } from '#shared/exceptions/Exception'
import { isObstacle } from '#shared/network/obstacles'
import type { LauncherApp } from '../core/LauncherApp.ts'
import type { ProtocolContext } from '../core/protocol/LauncherProtocolHandler.ts'

/** Headers that belong to one connection: the next one gets its own. */
const CONNECTION_HEADERS = ['connection', 'content-length', 'host', 'keep-alive', 'te', 'trailer', 'transfer-encoding', 'upgrade']

/** Pages learn nothing of a failed request. What the user can mend they get as an answer. */
function answerObstacle(error: unknown): Response {
  const status = isExceptionOf(NetworkException, error) && 'statusCode' in error.exception && error.exception.statusCode
  if (isObstacle(status)) return new Response(null, { status })
  throw error
}

/** Passes on to the network what pages ask of addresses that the launcher does not answer itself. */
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
    // The body arrives unpacked, so that its packed form and length no longer hold.
    response.headers = without(Object.fromEntries(answer.headers), [...CONNECTION_HEADERS, 'content-encoding'])
    // It may break off, or be given up, before anybody reads it.
    if (answer.body) response.body = Readable.fromWeb(answer.body as Parameters<typeof Readable.fromWeb>[0]).on('error', () => {})
  }
  app.protocol.registerHandler('http', forward, true)
  app.protocol.registerHandler('https', forward, true)
}

function without(headers: Record<string, string>, names: string[]): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !names.includes(name.toLowerCase())))
}
