import { Exception } from '#shared/exceptions/Exception'

const PUBLIC_FIELDS = ['type', 'code', 'syscall', 'path', 'status', 'statusCode', 'version', 'reason']

/**
 * What an error carries beyond its message, as far as others may read it. All else stays here: among it are command lines
 * with the player's token, requests with their headers, and accounts.
 */
export function getPublicFields(error: Error): Record<string, unknown> {
  const all: Record<string, unknown> = { ...error, ...(error instanceof Exception && error.exception) }
  const isPublic = (name: string) => ['string', 'number'].includes(typeof all[name])
  return Object.fromEntries(PUBLIC_FIELDS.filter(isPublic).map((name) => [name, all[name]]))
}
