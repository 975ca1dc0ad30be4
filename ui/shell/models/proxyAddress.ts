export interface ProxyAddress {
  /** Text before the proxy's host, such as "http://", with the login if there is one. */
  start: string
  host: string
  port: string
}

/** Parts of a proxy's address. `URL` alone would accept hosts with spaces and the like, which the main process then refuses. */
const PARTS = /^(https?:\/\/)?(.*@)?(\[[^\]]*\]|[^:/?#@[\]\s<>^|%\\]+)(?::(\d*))?\/*$/i

/** Splits the address of a proxy, which may lack "http://". Returns nothing if the address is invalid. */
export function parseProxy(address: string): ProxyAddress | undefined {
  // Read the port from the text, as `URL.port` would be empty for port 80.
  const [, scheme = 'http://', login = '', host, port = ''] = PARTS.exec(address.trim()) ?? []
  // Encode the login, as users type a password unescaped. In a URL, these characters would end the password.
  const parts = host && { start: scheme + login.replace(/[/?#]/g, encodeURIComponent), host, port }
  return parts && URL.canParse(writeProxy(parts)) ? parts : undefined
}

export const writeProxy = ({ start, host, port }: ProxyAddress) => start + host + (port && `:${port}`)
