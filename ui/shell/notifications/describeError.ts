import { isExceptionOf, NetworkException, type NetworkExceptions } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import { MarketApiError } from '#shared/market/MarketClient'
import { tryParseUrl } from '#shared/util/tryParseUrl'

type Translate = (key: string) => string

const MESSAGES: Partial<Record<NetworkExceptionCode, string>> = {
  [NetworkExceptionCode.CONNECTION_TIMED_OUT]: 'errors.ConnectTimeoutError',
  [NetworkExceptionCode.DNS_NOTFOUND]: 'errors.DNSNotFoundError',
  [NetworkExceptionCode.CONNECTION_CLOSED]: 'errors.SocketError',
  [NetworkExceptionCode.CONNECTION_RESET]: 'errors.SocketError',
  [NetworkExceptionCode.SOCKET_NOT_CONNECTED]: 'errors.SocketError',
}

/** So many reasons are enough to understand. */
const MANY = 3

/** Some servers answer with a whole page, which would fill the window. In characters. */
const LONG = 200

/** Says what went wrong, in the user's language where there is a message for it. */
export function describeError(error: unknown, translate: Translate): string {
  if (!error) return ''
  // Several things failed at once, such as every place from which a file can be had.
  if (Array.isArray(error)) return [...new Set(error.map((each) => describeError(each, translate)))].slice(0, MANY).join('\n')
  const { files, reason } = Object(error) as { files?: string[]; reason?: unknown }
  if (files && reason) return [...files.slice(0, MANY), ...(files.length > MANY ? ['…'] : []), describeError(reason, translate)].join('\n')
  const description = isExceptionOf(NetworkException, error)
    ? describeNetworkException(error.exception, translate)
    : describeRequestFailure(error, translate)
  if (description) return description
  if (typeof error === 'object' && 'message' in error && error.message) {
    // All that browsers tell of a request without an answer, and the main process of many.
    return /^(Failed to fetch|fetch failed)$/.test(`${error.message}`) ? translate('errors.NoNetwork') : describeMessage(error)
  }
  const text = JSON.stringify(error, null, 4)
  return text === '{}' ? String(error) : text
}

/** What happened to a request that the page has sent itself. */
function describeRequestFailure(error: unknown, translate: Translate): string | undefined {
  if (!(error instanceof MarketApiError)) return undefined
  const key = ({ 404: 'errors.NotFoundError', 429: 'errors.TooManyRequests' } as Record<number, string>)[error.status]
  return key && translate(key)
}

/** Downloads tell apart from their message how the server answered, and which one it was. */
const describeMessage = ({ message, statusCode, url = '' }: { message?: unknown; statusCode?: number; url?: string }) =>
  [message, statusCode, tryParseUrl(url)?.hostname].filter(Boolean).join(' ')

function describeNetworkException(exception: NetworkExceptions, translate: Translate): string | undefined {
  const key = MESSAGES[exception.code]
  if (key) return translate(key)
  if (exception.type !== 'httpException') return undefined
  if (exception.statusCode === 404) return translate('errors.NotFoundError')
  return `${exception.code ?? ''} ${exception.statusCode} ${JSON.stringify(exception.body).slice(0, LONG)}`
}
