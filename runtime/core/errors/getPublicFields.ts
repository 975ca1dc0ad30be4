import { Exception } from '#shared/exceptions/Exception'

const PUBLIC_FIELDS = ['type', 'code', 'syscall', 'path', 'status', 'statusCode', 'version', 'reason']

/** The fields of an error that may be logged. Others can contain the user's token, requests with their headers, or accounts. */
export function getPublicFields(error: Error): Record<string, unknown> {
  const all: Record<string, unknown> = { ...error, ...(error instanceof Exception && error.exception) }
  const isPublic = (name: string) => ['string', 'number'].includes(typeof all[name])
  return Object.fromEntries(PUBLIC_FIELDS.filter(isPublic).map((name) => [name, all[name]]))
}
