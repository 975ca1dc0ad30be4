import { tryParseUrl } from './tryParseUrl.ts'

/**
 * Whether a URL leads to the internet. URLs from foreign data must not reach this machine, its local network or the launcher itself.
 * Their host names have no dot, are IP addresses, or end with a reserved domain.
 */
export function isInternetAddress(address: string): boolean {
  const { protocol = '', hostname = '' } = tryParseUrl(address) ?? {}
  return /^https?:$/.test(protocol) && /\.[a-z][a-z\d-]*$/i.test(hostname) && !/\.(localhost|runtime|local)$/i.test(hostname)
}
