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

/** The levels of the errors that say that nobody answers. */
const NO_ANSWER = ['client-socket', 'client-timeout']

/**
 * How often a machine is asked whether it is still there, in milliseconds. Once it has missed three answers, it is not. Each
 * question waits behind two megabytes of an upload, which takes a slow line most of a minute.
 */
const KEEPALIVE_INTERVAL = 30_000

interface Connection {
  /** Missing once it has ended. */
  client?: Promise<Client>
  users: number
}

/** Keeps the connections to other machines. Those who want the same account of the same machine share one. */
export class SSHManager {
  readonly #connections = new Map<string, Connection>()

  constructor(@Inject(LauncherAppKey) private readonly app: LauncherApp) {
    app.registryDisposer(() => {
      for (const { client } of this.#connections.values()) client?.then((open) => open.end()).catch(() => {})
    })
  }

  /** Whoever opened a connection closes it, also after a failure. */
  open(target: SSHTarget): Promise<Client> {
    const key = getKey(target)
    const connection: Connection = this.#connections.get(key) ?? { users: 0 }
    this.#connections.set(key, connection)
    connection.users++
    return this.#getClient(target, connection)
  }

  /** Ends the connection once nobody uses it any more. */
  close(target: SSHTarget) {
    const connection = this.#connections.get(getKey(target))
    if (!connection || --connection.users > 0) return
    this.#connections.delete(getKey(target))
    connection.client?.then((client) => client.end()).catch(() => {})
  }

  /** A channel for files, for those who have opened the connection. They end it. */
  async openSFTP(target: SSHTarget): Promise<SFTPWrapper> {
    const client = await this.#getClient(target, this.#connections.get(getKey(target))!)
    return new Promise((resolve, reject) => client.sftp((error, sftp) => (error ? reject(error) : resolve(sftp))))
  }

  /** Connects anew when the connection has ended, as most do while an upload is paused for long. */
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
    // The key wants another passphrase, or is none. To the user, that is a refusal.
    if (parsed instanceof Error) throw Object.assign(parsed, { level: 'client-authentication' })
    const client = new ssh.Client()
    const file = join(this.app.appDataPath, 'known_hosts')
    return new Promise((resolve, reject) => {
      let refusal: unknown
      client.on('ready', () => {
        // Every small file takes several short messages, and each would wait for the answer to the last.
        client.setNoDelay(true)
        resolve(client)
      })
      // Many machines ask for the password in this way alone. What is shown as it is typed is something else.
      client.on('keyboard-interactive', (_name, _instructions, _language, questions, answer) =>
        answer(questions.map(({ echo }) => (echo ? '' : (password ?? '')))),
      )
      client.on('error', (error) => {
        // Pages say it in the user's language.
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
