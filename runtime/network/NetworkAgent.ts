import { OriginPools } from './OriginPools.ts'
import { ProxyConnector } from './ProxyConnector.ts'
import { Dispatcher, errors, redirect } from './undici.ts'

export const DEFAULT_CONNECTION_LIMIT = 64

export interface NetworkSettings {
  /** Maximum number of simultaneous requests to one origin. */
  connectionLimit: number
  /** URL of an HTTP proxy; empty for none. */
  proxy: string
  /** Hosts that are reached without the proxy. "*" stands for any text. */
  proxyExceptions?: string[]
}

/** Sends the requests of all downloads. Uses the proxy and follows redirects. */
export class NetworkAgent extends Dispatcher {
  readonly pools: OriginPools
  connectionLimit = DEFAULT_CONNECTION_LIMIT
  private readonly connector = new ProxyConnector()
  private readonly redirectingPools: Dispatcher

  constructor(private readonly userAgent: string) {
    super()
    const clientOptions = { connect: this.connector.connect, headersTimeout: 45_000, bodyTimeout: 60_000 }
    this.pools = new OriginPools(clientOptions, () => this.connectionLimit)
    this.redirectingPools = this.pools.compose(redirect({ maxRedirections: 5 }))
  }

  /** Applies the user's settings: the limit of connections at once, the proxy from the next connection on. */
  configure({ connectionLimit, proxy, proxyExceptions }: NetworkSettings) {
    this.connectionLimit = connectionLimit
    this.connector.setProxy(proxy ? new URL(proxy) : undefined, proxyExceptions)
  }

  override dispatch(options: Dispatcher.DispatchOptions, handler: Dispatcher.DispatchHandler): boolean {
    const headers = toRecord(options.headers)
    const names = Object.keys(headers).map((name) => name.toLowerCase())
    if (names.includes('proxy-authorization')) {
      throw new errors.InvalidArgumentError('Credentials for the proxy belong into its address, not into a request')
    }
    if (!names.includes('user-agent')) headers['user-agent'] = this.userAgent
    return this.redirectingPools.dispatch({ ...options, headers }, handler)
  }
}

type Headers = Record<string, string | string[] | undefined>

/** Converts headers to a record. The HTTP client also accepts pairs, or a list in which names and values alternate. */
function toRecord(headers: Dispatcher.DispatchOptions['headers']): Headers {
  if (!headers) return {}
  if (!(Symbol.iterator in headers)) return { ...headers } as Headers
  const list = [...headers] as (string | [string, string])[]
  if (Array.isArray(list[0])) return Object.fromEntries(list as [string, string][])
  return Object.fromEntries(list.flatMap((name, position) => (position % 2 ? [] : [[name, list[position + 1]]])))
}
