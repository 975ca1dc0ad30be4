import { tryParseUrl } from './tryParseUrl.ts'

/**
 * Whether a URL leads to the internet. URLs from foreign data must not reach this machine, its local network or the launcher
 * itself: hosts without a dot, IP addresses and reserved domains.
 */
export function isInternetAddress(address: string): boolean {
  const { protocol = '', hostname = '' } = tryParseUrl(address) ?? {}
  return /^https?:$/.test(protocol) && /\.[a-z][a-z\d-]*$/i.test(hostname) && !/\.(localhost|runtime|local)$/i.test(hostname)
}
