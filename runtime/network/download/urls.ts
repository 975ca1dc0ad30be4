/** Joins two parts of a URL with exactly one "/" between them. */
export function joinUrl(base: string, path: string): string {
  return `${base.replace(/\/$/, '')}/${path.replace(/^\//, '')}`
}

/** Replaces the host and the port of a URL by those of `base`. */
export function replaceHost(url: string, base: string): string {
  const result = new URL(url)
  const { hostname, port } = new URL(base)
  result.hostname = hostname
  if (port) result.port = port
  return result.href
}
