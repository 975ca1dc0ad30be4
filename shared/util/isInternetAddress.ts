import { tryParseUrl } from './tryParseUrl.ts'

/**
 * Whether an address is one of the web's, and not one of this machine, its network or the launcher itself, where strangers
 * have nothing to ask. Their names have no dot, are numbers, or have an ending of their own.
 */
export function isInternetAddress(address: string): boolean {
  const { protocol = '', hostname = '' } = tryParseUrl(address) ?? {}
  return /^https?:$/.test(protocol) && /\.[a-z][a-z\d-]*$/i.test(hostname) && !/\.(localhost|runtime|local)$/i.test(hostname)
}
