import { useI18n } from 'vue-i18n'
import { isExceptionOf, NetworkException, type NetworkExceptions } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'

const MESSAGES: Partial<Record<NetworkExceptionCode, string>> = {
  [NetworkExceptionCode.CONNECTION_TIMED_OUT]: 'errors.ConnectTimeoutError',
  [NetworkExceptionCode.DNS_NOTFOUND]: 'errors.DNSNotFoundError',
  [NetworkExceptionCode.CONNECTION_CLOSED]: 'errors.SocketError',
  [NetworkExceptionCode.CONNECTION_RESET]: 'errors.SocketError',
  [NetworkExceptionCode.SOCKET_NOT_CONNECTED]: 'errors.SocketError',
}

/** Says in the current language what went wrong. */
export function useLocaleError() {
  const { t } = useI18n()

  function describeNetworkException(exception: NetworkExceptions): string | undefined {
    const key = MESSAGES[exception.code]
    if (key) return t(key)
    if (exception.type !== 'httpException') return undefined
    if (exception.statusCode === 404) return t('errors.NotFoundError')
    return `${exception.code ?? ''} ${exception.statusCode} ${JSON.stringify(exception.body)}`
  }

  return (error: unknown): string => {
    if (!error) return ''
    const description = isExceptionOf(NetworkException, error) && describeNetworkException(error.exception)
    if (description) return description
    if (typeof error === 'object' && 'message' in error && error.message) return String(error.message)
    const text = JSON.stringify(error, null, 4)
    return text === '{}' ? String(error) : text
  }
}
