import { decodePercents } from '#shared/util/decodePercents'

/** Matches the host of a proxy exception and its subdomains. "*" stands for any text. */
export function toHostPattern(exception: string): RegExp {
  // The name that Windows uses for all hosts of the local network.
  if (exception === '<local>') return /^[^.]+$/
  const host = exception.replace(/^\./, '').replace(/[^\w*-]/g, '\\$&')
  return new RegExp(`^(.*\\.)?${host.replaceAll('*', '.*')}$`, 'i')
}

export function getProxyAuthorization({ username, password }: URL): Record<string, string> {
  if (!username) return {}
  const credentials = `${decodePercents(username)}:${decodePercents(password)}`
  return { 'proxy-authorization': `Basic ${Buffer.from(credentials).toString('base64')}` }
}
