/** Joins two parts of an address with exactly one "/" between them. */
export function joinUrl(base: string, path: string): string {
  return `${base.replace(/\/$/, '')}/${path.replace(/^\//, '')}`
}

/** The same address at another host. Only the host and the port of `base` matter. */
export function replaceHost(url: string, base: string): string {
  const result = new URL(url)
  const { hostname, port } = new URL(base)
  result.hostname = hostname
  if (port) result.port = port
  return result.href
}
