import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Client, SFTPWrapper } from 'ssh2'
import { AnyError } from '#shared/exceptions/AnyError'
import type { ServerOutput } from '#shared/services/InstanceIOService'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { Inject } from '../../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../../core/registry/keys.ts'
import { requireKnownHost } from './knownHosts.ts'

type SSHTarget = Pick<Extract<ServerOutput, { type: 'ssh' }>, 'host' | 'port' | 'username' | 'credentials'>

/** Levels of errors that mean that the machine does not answer. */
const NO_ANSWER = ['client-socket', 'client-timeout']

/**
 * Interval of keepalive messages, in ms. The connection is closed after three missing answers. During an upload, each message
 * waits behind 2 MB of data: almost a minute on a slow connection.
 */
const KEEPALIVE_INTERVAL = 30_000

interface Connection {
  /** The SSH connection; undefined when it has ended. */
  client?: Promise<Client>
  users: number
}

/** Uploads to the same account on the same machine share one SSH connection. */
export class SSHManager {
  readonly #connections = new Map<string, Connection>()

  constructor(@Inject(LauncherAppKey) private readonly app: LauncherApp) {
    app.registryDisposer(() => {
      for (const { client } of this.#connections.values()) client?.then((open) => open.end()).catch(() => {})
    })
  }

  /** Connects to a machine, or shares the existing connection. Each call needs a call of `close`, even after an error. */
  open(target: SSHTarget): Promise<Client> {
    const key = getKey(target)
    const connection: Connection = this.#connections.get(key) ?? { users: 0 }
    this.#connections.set(key, connection)
    connection.users++
    return this.#getClient(target, connection)
  }

  /** Closes the connection when no upload uses it any more. */
  close(target: SSHTarget) {
    const connection = this.#connections.get(getKey(target))
    if (!connection || --connection.users > 0) return
    this.#connections.delete(getKey(target))
    connection.client?.then((client) => client.end()).catch(() => {})
  }

  /** Opens a channel for file transfers, which the caller has to end. Needs a call of `open` before. */
  async openSFTP(target: SSHTarget): Promise<SFTPWrapper> {
    const client = await this.#getClient(target, this.#connections.get(getKey(target))!)
    return new Promise((resolve, reject) => client.sftp((error, sftp) => (error ? reject(error) : resolve(sftp))))
  }

  /** Connects again if the connection has ended, as most do during a long pause. */
  #getClient(target: SSHTarget, connection: Connection): Promise<Client> {
    if (connection.client) return connection.client
    const forget = () => void (connection.client === client && (connection.client = undefined))
    const client = this.#connect(target, forget)
    client.catch(forget)
    return (connection.client = client)
  }

  async #connect({ host, port, username, credentials }: SSHTarget, onEnd: () => void): Promise<Client> {
    const { password, privateKey, passphrase } = credentials
    const key = privateKey ? await readFile(privateKey) : undefined
    const { default: ssh } = await import('ssh2')
    const parsed = key && ssh.utils.parseKey(key, passphrase)
    // The key's passphrase is wrong, or the file is no key. The user sees this as a failed sign-in.
    if (parsed instanceof Error) throw Object.assign(parsed, { level: 'client-authentication' })
    const client = new ssh.Client()
    const file = join(this.app.appDataPath, 'known_hosts')
    return new Promise((resolve, reject) => {
      let refusal: unknown
      client.on('ready', () => {
        // Small files need several short messages, which Nagle's algorithm would delay.
        client.setNoDelay(true)
        resolve(client)
      })
      // Many machines ask for the password this way only. Questions whose answer is shown while typing are not for the password.
      client.on('keyboard-interactive', (_name, _instructions, _language, questions, answer) =>
        answer(questions.map(({ echo }) => (echo ? '' : (password ?? '')))),
      )
      client.on('error', (error) => {
        // Pages show this address in a translated message.
        if (NO_ANSWER.includes(error.level ?? '')) Object.assign(error, { unreachable: `ssh://${host}` })
        reject(refusal ?? error)
      })
      const end = () => {
        onEnd()
        reject(refusal ?? new AnyError('UploadError', `${host} has closed the connection.`))
      }
      client.on('timeout', end).on('end', end).on('close', end)
      client.connect({
        ...{ host, port, username, password, passphrase },
        privateKey: key,
        tryKeyboard: !!password,
        keepaliveInterval: KEEPALIVE_INTERVAL,
        hostVerifier: (hostKey: Buffer, verify: (isKnown: boolean) => void) => {
          requireKnownHost(file, host, port, hostKey).then(
            () => verify(true),
            (error) => {
              refusal = error
              verify(false)
            },
          )
        },
      })
    })
  }
}

const getKey = ({ host, port, username, credentials }: SSHTarget) => JSON.stringify([host, port, username, credentials])
