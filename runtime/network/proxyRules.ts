import { decodePercents } from '#shared/util/decodePercents'

/** The hosts that an exception from a proxy names: the one of this name and all within it. A "*" stands for any text. */
export function toHostPattern(exception: string): RegExp {
  // What Windows calls the hosts of the own network.
  if (exception === '<local>') return /^[^.]+$/
  const host = exception.replace(/^\./, '').replace(/[^\w*-]/g, '\\$&')
  return new RegExp(`^(.*\\.)?${host.replaceAll('*', '.*')}$`, 'i')
}

/** The header that carries the name and the password in the address of a proxy. */
export function getProxyAuthorization({ username, password }: URL): Record<string, string> {
  if (!username) return {}
  const credentials = `${decodePercents(username)}:${decodePercents(password)}`
  return { 'proxy-authorization': `Basic ${Buffer.from(credentials).toString('base64')}` }
}
