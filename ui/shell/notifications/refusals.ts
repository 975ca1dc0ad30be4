import { isMarketApiError } from '#shared/market/MarketClient'
import { PROXY_REFUSAL, STRANGE_CERTIFICATE } from '#shared/network/obstacles'
import { tryParseUrl } from '#shared/util/tryParseUrl'

export type Translate = (key: string, values?: Record<string, unknown>) => string

interface Refusal {
  status: number
  /** Name of the server for the user: "Modrinth", "CurseForge" or the host. */
  server: string
  isMarket?: boolean
}

/**
 * Returns the server that has refused a request, and its status code. Errors of pages, services and downloads have them in
 * different fields.
 */
export function readRefusal(error: unknown): Refusal | undefined {
  if (isMarketApiError(error)) {
    return { status: error.status, server: error.name === 'CurseforgeApiError' ? 'CurseForge' : 'Modrinth', isMarket: true }
  }
  const { statusCode, url } = { ...Object(error), ...Object(error).exception } as { statusCode?: number; url?: string }
  const server = tryParseUrl(url ?? '')?.hostname
  return statusCode && server ? { status: statusCode, server } : undefined
}

/** Explains to the user why a server has refused a request. Leaves out the server's own text, which may be a whole HTML page. */
export function describeRefusal({ status, server, isMarket }: Refusal, translate: Translate): string {
  if (status === PROXY_REFUSAL) return translate('errors.ProxyRefusal', { address: 'http://name:password@host:port' })
  if (status === STRANGE_CERTIFICATE) return translate('errors.StrangeCertificate', { server })
  if (status === 404) return translate('errors.ServerLacks', { server })
  if (status === 429 && isMarket) return translate('errors.TooManyRequests')
  // CurseForge answers 403 only if the API key is missing or invalid.
  if (status === 403 && server === 'CurseForge') return translate('errors.MarketKeyMissing')
  if (status < 300) return translate('errors.NotTheServer', { server })
  return translate(status >= 500 || status === 429 ? 'errors.ServerTrouble' : 'errors.ServerRefusal', { server, status })
}
