import { subscribe } from 'node:diagnostics_channel'
import type { DiagnosticsChannel } from 'undici'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { maskHeaders } from '../core/logs/maskSecrets.ts'

type Events = {
  'request:create': DiagnosticsChannel.RequestCreateMessage
  'request:bodySent': DiagnosticsChannel.RequestBodySentMessage
  'request:headers': DiagnosticsChannel.RequestHeadersMessage
  'request:trailers': DiagnosticsChannel.RequestTrailersMessage
  'request:error': DiagnosticsChannel.RequestErrorMessage
  'client:sendHeaders': DiagnosticsChannel.ClientSendHeadersMessage
  'client:beforeConnect': DiagnosticsChannel.ClientBeforeConnectMessage
  'client:connectError': DiagnosticsChannel.ClientConnectErrorMessage
  'client:connected': DiagnosticsChannel.ClientConnectedMessage
}

/** Logs the events of the HTTP client to a separate file. */
export function pluginHttpClientLogger(app: LauncherApp) {
  const { log, warn } = app.getLogger('undici', 'undici')
  const on = <Name extends keyof Events>(name: Name, listener: (event: Events[Name]) => void) =>
    subscribe(`undici:${name}`, (event) => listener(event as Events[Name]))

  on('request:create', ({ request }) => log(`request:create ${describe(request)}`))
  on('request:bodySent', ({ request }) => log(`request:bodySent ${describe(request)}`))
  on('request:headers', ({ request, response }) => {
    log(`request:headers ${describe(request)} ${response.statusCode} ${toText(response.headers)}`)
  })
  on('request:trailers', ({ request, trailers }) => log(`request:trailers ${describe(request)} ${toText(trailers)}`))
  on('request:error', ({ request, error }) => {
    // Not a problem: a search aborts its last request with each new letter.
    if (error instanceof DOMException && error.name === 'AbortError') log(`request:abort ${describe(request)}`)
    else warn(`request:error ${describe(request)}: %O`, error)
  })
  on('client:sendHeaders', ({ request, socket }) => log(`client:sendHeaders ${describe(request)} ${socket.remoteAddress}`))
  on('client:beforeConnect', ({ connectParams }) => log(`client:beforeConnect ${getTarget(connectParams)}`))
  on('client:connectError', ({ connectParams, error }) => warn(`client:connectError ${getTarget(connectParams)} %O`, error))
  on('client:connected', ({ connectParams, socket }) => {
    log(`client:connected ${getTarget(connectParams, '//')} -> ${socket.remoteAddress}`)
  })
}

const describe = ({ method, origin, path }: DiagnosticsChannel.Request) => `${method} ${origin}${path}`

const getTarget = ({ protocol, hostname, port, servername }: DiagnosticsChannel.ConnectParams, slashes = '') =>
  `${protocol}${slashes}${hostname}:${port} ${servername}`

/** Text of a message's headers for the log, without secrets. Names and values alternate in the list. */
const toText = (headers: Buffer[]) => maskHeaders(headers.map(String)).join(', ')
