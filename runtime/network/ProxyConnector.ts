import type { Socket } from 'node:net'
import { createSecureContext, type SecureContext } from 'node:tls'
import { PROXY_REFUSAL } from '#shared/network/obstacles'
import { getProxyAuthorization, toHostPattern } from './proxyRules.ts'
import { buildConnector, errors, Pool } from './undici.ts'
import { markUnreachable } from './unreachable.ts'

const CONNECT_TIMEOUT = 25_000

let secureContext: SecureContext | undefined

/** Settings for secure connections. Created when first needed, as reading the trusted certificate authorities takes long. */
export const getSecureContext = () => (secureContext ??= createSecureContext())

const connectOptions = {
  timeout: CONNECT_TIMEOUT,
  autoSelectFamily: true,
  autoSelectFamilyAttemptTimeout: 850,
  get secureContext() {
    return getSecureContext()
  },
} as buildConnector.BuildOptions

/** Opens connections, directly or through an HTTP proxy. */
export class ProxyConnector {
  private direct?: buildConnector.connector
  private proxy?: { address: URL; client: Pool; headers: Record<string, string>; exceptions: RegExp[] }

  /** Sets the proxy for new connections. */
  setProxy(address?: URL, exceptions: string[] = []) {
    const client = address && new Pool(address.origin, { connect: connectOptions, headersTimeout: CONNECT_TIMEOUT })
    // Requests that are already running through the old proxy may finish.
    void this.proxy?.client.close()
    this.proxy = client && { address, client, headers: getProxyAuthorization(address), exceptions: exceptions.map(toHostPattern) }
  }

  private get connectDirectly(): buildConnector.connector {
    return (this.direct ??= buildConnector(connectOptions))
  }

  readonly connect: buildConnector.connector = (options, callback) =>
    this.open(options, (...outcome) => {
      if (outcome[0]) markUnreachable(outcome[0], `${options.protocol}//${options.host}`)
      callback(...outcome)
    })

  private readonly open: buildConnector.connector = (options, callback) => {
    if (!this.proxy || this.proxy.exceptions.some((host) => host.test(options.hostname))) return this.connectDirectly(options, callback)
    this.openTunnel(options).then(
      (httpSocket) => {
        if (options.protocol === 'https:') this.connectDirectly({ ...options, httpSocket }, callback)
        else callback(null, httpSocket)
      },
      (error) => callback(error, null),
    )
  }

  private async openTunnel({ host, hostname, port, protocol }: buildConnector.Options): Promise<Socket> {
    const { address, client, headers } = this.proxy!
    const target = port ? host! : `${host}:${protocol === 'https:' ? 443 : 80}`
    let status: number
    try {
      const { statusCode, socket } = await client.connect({ path: target, headers: { ...headers, host: host ?? hostname } } as never)
      if (statusCode === 200) return socket as Socket
      socket.on('error', () => {}).destroy()
      status = statusCode
    } catch (error) {
      markUnreachable(error as Error, address.origin)
      // The proxy has failed, not the server. With some codes of the first error, the HTTP client would also reconnect for ever.
      throw Object.assign(new errors.ProxyConnectionError(error as Error, 'The proxy cannot be reached'), { unreachable: address.origin })
    }
    const refusal = new errors.RequestAbortedError('Proxy response !== 200 when HTTP Tunneling')
    // From status 500 on, the proxy works, but cannot reach the server.
    throw status < 500 ? Object.assign(refusal, { statusCode: PROXY_REFUSAL }) : refusal
  }
}
