import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import type { YggdrasilApi } from '#shared/accounts/YggdrasilApi'
import { YggdrasilSchema } from '#shared/schemas/yggdrasil'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { BUILTIN_FLIGHTS, kFlights } from '../../core/registry/flights.ts'
import { createSafeFile, type SafeFile } from '../../files/safeFile.ts'
import { OPENID_CLIENT_IDS } from '../../network/services.ts'
import { isSameServer, loadYggdrasilApiProfile } from './loadYggdrasilApiProfile.ts'

/** `yggdrasil.json`. */
interface ServerList {
  yggdrasilServices: YggdrasilApi[]
}

/** The authentication servers that the player added. */
export class YggdrasilSeriveRegistry extends EventEmitter<{ added: [server: YggdrasilApi] }> {
  readonly #logger
  readonly #file: SafeFile<ServerList>
  #servers: YggdrasilApi[] = []
  #flights = BUILTIN_FLIGHTS

  constructor(private readonly app: LauncherApp) {
    super()
    this.#logger = app.getLogger('YggdrasilService')
    void app.registry.get(kFlights).then((flights) => (this.#flights = flights))
    this.#file = createSafeFile(join(app.appDataPath, 'yggdrasil.json'), YggdrasilSchema, this.#logger)
  }

  /** Called once, before anything else. */
  async load(): Promise<void> {
    const { yggdrasilServices } = await this.#file.read()
    this.#servers = yggdrasilServices.filter((server) => URL.canParse(server?.url))
    // The sites of these servers have links to drag into launchers.
    this.app.protocol.registerHandler('authlib-injector', ({ request }) => {
      this.addYggdrasilService(request.url.pathname).catch(this.#logger.error)
    })
  }

  /** As what the launcher is registered at an OpenID issuer; nothing where nobody can sign in that way. */
  getClientId(issuer: string): string | undefined {
    const host = tryParseUrl(issuer)?.host ?? ''
    const known = this.#flights.yggdrasilClients?.[host]
    return typeof known === 'string' ? known : CLIENT_IDS.get(host)
  }

  getYggdrasilServices(): YggdrasilApi[] {
    return this.#servers
  }

  /** @param address of the server or of its site, or what a link to it holds */
  async addYggdrasilService(address: string): Promise<void> {
    const url = decodeURIComponent(address.replace(/^authlib-injector:/, '').replace(/^yggdrasil-server:/, ''))
    const { host, protocol } = new URL(url)
    if (!/^https?:$/.test(protocol)) throw new TypeError(`${url} is not the address of an authentication server`)
    this.#logger.log(`Add ${url} as yggdrasil (authlib-injector) api service ${host}`)
    await this.#add(await loadYggdrasilApiProfile(url, this.app.fetch, this.#servers))
  }

  /**
   * Where to sign in at the server of an address. One that has said nothing of itself is asked again: something else may
   * have answered in its place, such as the sign-in page of a hotel's network.
   */
  async findSignInAddress(address: string, signal: AbortSignal): Promise<string> {
    const known = this.#servers.find(({ url }) => url === address)
    if (!known || known.authlibInjector) return address
    const server = await loadYggdrasilApiProfile(address, (url, options) => this.app.fetch(url, { ...options, signal }), this.#servers)
    signal.throwIfAborted()
    if (!server.authlibInjector) return address
    await this.#add(server)
    return server.url
  }

  async removeYggdrasilService(url: string): Promise<void> {
    await this.#save(this.#servers.filter((server) => server.url !== url))
  }

  async #add(server: YggdrasilApi) {
    const neighbours = this.#servers.filter((other) => getHost(other) === getHost(server))
    // What is known of the server is better than its silence now.
    if (!server.authlibInjector && neighbours.some((other) => other.authlibInjector)) return
    // The accounts name their server by the address that it was first added with.
    server.url = neighbours.find((other) => isSameServer(other.url, server.url))?.url ?? server.url
    const replaced = neighbours.filter((other) => other.url === server.url || (server.authlibInjector && !other.authlibInjector))
    await this.#save([...this.#servers.filter((other) => !replaced.includes(other)), server])
    this.emit('added', server)
  }

  async #save(servers: YggdrasilApi[]) {
    this.#servers = servers
    await this.#file.write({ yggdrasilServices: servers })
  }
}

/** Of this build, by the hosts of the issuers. */
const CLIENT_IDS = new Map(OPENID_CLIENT_IDS.split(',').map((entry) => entry.trim().split('=') as [string, string]))

const getHost = ({ url }: YggdrasilApi) => tryParseUrl(url)?.host
