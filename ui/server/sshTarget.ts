import type { ServerOutput } from '#shared/services/InstanceIOService'

/** Another machine, as the user describes it. Its password is never stored. */
export interface SSHTarget {
  /** May end with a port, such as "play.example.com:2022". */
  host: string
  remotePath: string
  username: string
  /** Empty when a password is used. */
  privateKeyPath: string
}

export const EMPTY_TARGET: SSHTarget = { host: '', remotePath: '', username: '', privateKeyPath: '' }

/** The target of an instance, as it is stored. */
export interface SavedTarget extends SSHTarget {
  /** Of the instance: tells it from an earlier one in the same folder, whose server must not be replaced. Old targets have none. */
  creationDate?: number
}

export function readSavedTarget(saved: SavedTarget | undefined, instanceDate: number): SSHTarget {
  const { creationDate = instanceDate, ...target } = saved ?? ({} as Partial<SavedTarget>)
  return { ...EMPTY_TARGET, ...(creationDate === instanceDate && target) }
}

const SSH_PORT = 22

export function getSSHOutput({ host, remotePath, username, privateKeyPath }: SSHTarget, password: string): ServerOutput {
  // An address such as "::1" is no name with a port.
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
