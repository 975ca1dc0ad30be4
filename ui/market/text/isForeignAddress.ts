import { tryParseUrl } from '#shared/util/tryParseUrl'

/**
 * Whether an address is one of the web's, and not one of this machine or of the launcher itself, where a foreign text has
 * nothing to ask. Their names have no dot, or are numbers.
 */
export function isForeignAddress(address: string): boolean {
  const { protocol = '', hostname = '' } = tryParseUrl(address) ?? {}
  return /^https?:$/.test(protocol) && /\.[a-z][a-z\d-]*$/i.test(hostname) && !/\.(localhost|runtime|local)$/i.test(hostname)
}
