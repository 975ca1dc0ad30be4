export interface ProxyAddress {
  /** What stands before the host: "http://", and perhaps a name and a password. */
  start: string
  host: string
  port: string
}

/** Pages take hosts with blanks and the like for good, which the main process then refuses. */
const PARTS = /^(https?:\/\/)?(.*@)?(\[[^\]]*\]|[^:/?#@[\]\s<>^|%\\]+)(?::(\d*))?\/*$/i

/** The parts of a proxy's address, which may lack "http://"; nothing when it is none. */
export function parseProxy(address: string): ProxyAddress | undefined {
  // Not `URL.port`, which leaves out 80.
  const [, scheme = 'http://', login = '', host, port = ''] = PARTS.exec(address.trim()) ?? []
  // A password is typed as it is. These would end it in an address.
  const parts = host && { start: scheme + login.replace(/[/?#]/g, encodeURIComponent), host, port }
  return parts && URL.canParse(writeProxy(parts)) ? parts : undefined
}

export const writeProxy = ({ start, host, port }: ProxyAddress) => start + host + (port && `:${port}`)
