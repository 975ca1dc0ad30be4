import { maskHeaders, maskSecrets } from './maskSecrets.ts'

interface RequestData {
  headers?: object
  body?: unknown
}

type HttpClientError = Error & RequestData & { code: string; options?: RequestData }

const isHttpClientError = (value: unknown): value is HttpClientError =>
  value instanceof Error && String((value as HttpClientError).code).startsWith('UND_ERR')

/**
 * Takes the credentials out of an error of the HTTP client, which carries the request it failed for; other values
 * stay as they are. The error itself is changed, so that it is safe wherever it goes; the request is not.
 */
export function filterSensitiveData<Value>(value: Value): Value {
  if (isHttpClientError(value)) {
    Object.assign(value, getMasked(value))
    if (value.options) value.options = { ...value.options, ...getMasked(value.options) }
  }
  return value
}

function getMasked({ headers, body }: RequestData): RequestData {
  return {
    ...(headers && { headers: maskHeaders(headers) }),
    ...(typeof body === 'string' && { body: maskSecrets(body) }),
  }
}
