import type { Socket } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Client } from '@xhayper/discord-rpc'
import { PresenceServiceKey } from '#shared/services/keys'
import type { PresenceServiceMethods } from '#shared/services/PresenceService'
import type { Settings } from '#shared/state/Settings'
import type { SharedState } from '#shared/state/StateClass'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kSettings, LauncherAppKey } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { DISCORD_APPLICATION_ID } from '../../network/services.ts'

/** Key of the launcher's picture in its Discord application. */
const PICTURE = 'dark_512'

/** Maximum length of an activity, in characters. Discord rejects longer ones, and instances may have long names. */
const MAX_LENGTH = 128

/** Timeout for an answer from Discord, in ms. */
const TIMEOUT = 5000

@ExposeServiceKey(PresenceServiceKey)
export class PresenceService extends AbstractService implements PresenceServiceMethods {
  #connection?: Promise<Client>

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kSettings) private readonly settings: SharedState<Settings>,
    // The id is a parameter, so that tests can replace it.
    private readonly applicationId = DISCORD_APPLICATION_ID,
  ) {
    super(app)
    settings.subscribe('discordPresenceSet', (isOn) => {
      if (isOn) this.#connect().catch((error) => this.warn('Fail to connect to discord. %o', error))
      else this.#disconnect()
    })
    app.registryDisposer(() => this.#disconnect())
  }

  async setActivity(activity: string) {
    if (!this.settings.discordPresence || !this.applicationId) return
    const client = await this.#connect().catch(() => undefined)
    if (!client?.user) return
    try {
      const details = { largeImageKey: PICTURE, startTimestamp: Date.now(), details: activity.slice(0, MAX_LENGTH) }
      await withLimit(client.user.setActivity(details))
    } catch (error) {
      this.warn('Fail to set discord presence. %o', error)
      this.#disconnect()
    }
  }

  #connect(): Promise<Client> {
    if (this.#connection) return this.#connection
    // Forgets a connection that has failed or ended. `#connection` may already hold a newer one, which has to stay.
    const forget = () => {
      if (this.#connection === connection) this.#connection = undefined
    }
    const connection = this.#open(forget)
    this.#connection = connection
    connection.catch(forget)
    return connection
  }

  /** Connects to Discord, each time with a new client: a client cannot connect again after a failure. */
  async #open(onEnd: () => void): Promise<Client> {
    if (!this.applicationId) throw new Error('This build of the launcher has no application at Discord.')
    const { Client } = await import('@xhayper/discord-rpc')
    const client = new Client({ clientId: this.applicationId })
    client.on('disconnected', onEnd)
    await withLimit(client.login())
    // The library removes its listener from the socket, but an "error" event without a listener would end the launcher.
    const { socket } = client.transport as unknown as { socket?: Socket }
    socket?.on('error', onEnd)
    return client
  }

  #disconnect() {
    this.#connection?.then((client) => client.destroy()).catch(() => {})
    this.#connection = undefined
  }
}

const withLimit = <Result>(work: Promise<Result>): Promise<Result> =>
  Promise.race([
    work,
    sleep(TIMEOUT, undefined, { ref: false }).then(() => {
      throw new Error('Discord does not answer.')
    }),
  ])
