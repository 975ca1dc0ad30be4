import type { ServerOutput } from '#shared/services/InstanceIOService'

/** Another machine to which a server is exported, and the user's account there. The password is never stored. */
export interface SSHTarget {
  /** Address of the machine. May end with a port, such as "play.example.com:2022". */
  host: string
  remotePath: string
  username: string
  /** Path of the private key for the login. Empty if a password is used. */
  privateKeyPath: string
}

export const EMPTY_TARGET: SSHTarget = { host: '', remotePath: '', username: '', privateKeyPath: '' }

export interface SavedTarget extends SSHTarget {
  /** Creation date of the exported instance. A new instance with the same path must not replace the old one's server. Missing in old entries. */
  creationDate?: number
}

export function readSavedTarget(saved: SavedTarget | undefined, instanceDate: number): SSHTarget {
  const { creationDate = instanceDate, ...target } = saved ?? ({} as Partial<SavedTarget>)
  return { ...EMPTY_TARGET, ...(creationDate === instanceDate && target) }
}

const SSH_PORT = 22

export function getSSHOutput({ host, remotePath, username, privateKeyPath }: SSHTarget, password: string): ServerOutput {
  // The colons in an address such as "::1" do not separate a port.
  const [, name = host, port] = /^([^:]+|\[.+\]):(\d+)$/.exec(host.trim()) ?? []
  return {
    type: 'ssh',
    host: name.trim().replace(/^\[(.*)\]$/, '$1'),
    port: port ? Number(port) : SSH_PORT,
    path: remotePath,
    username,
    credentials: privateKeyPath ? { privateKey: privateKeyPath, passphrase: password } : { password },
  }
}
