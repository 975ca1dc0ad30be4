/** Joins two parts of a URL with exactly one "/" between them. */
export function joinUrl(base: string, path: string): string {
  return `${base.replace(/\/$/, '')}/${path.replace(/^\//, '')}`
}

/** Replaces the host of a URL by that of `base`, and the port if `base` has one. */
export function replaceHost(url: string, base: string): string {
  const result = new URL(url)
  const { hostname, port } = new URL(base)
  result.hostname = hostname
  if (port) result.port = port
  return result.href
}
