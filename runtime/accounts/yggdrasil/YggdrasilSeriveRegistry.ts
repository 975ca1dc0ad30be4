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

/** The content of `yggdrasil.json`: the authentication servers that the user has added. */
interface ServerList {
  yggdrasilServices: YggdrasilApi[]
}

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

  /** Reads the list of authentication servers. Has to be called once, before all other methods. */
  async load(): Promise<void> {
    const { yggdrasilServices } = await this.#file.read()
    this.#servers = yggdrasilServices.filter((server) => URL.canParse(server?.url))
    // The websites of authentication servers have links of this kind, which users drag into the launcher.
    this.app.protocol.registerHandler('authlib-injector', ({ request }) => {
      this.addYggdrasilService(request.url.pathname).catch(this.#logger.error)
    })
  }

  /** The launcher's client id at an OpenID issuer; undefined if it is not registered there. */
  getClientId(issuer: string): string | undefined {
    const host = tryParseUrl(issuer)?.host ?? ''
    const known = this.#flights.yggdrasilClients?.[host]
    return typeof known === 'string' ? known : CLIENT_IDS.get(host)
  }

  getYggdrasilServices(): YggdrasilApi[] {
    return this.#servers
  }

  /**
   * Adds an authentication server.
   * @param address URL of the server or of its website, or the content of a link to it
   */
  async addYggdrasilService(address: string): Promise<void> {
    const url = decodeURIComponent(address.replace(/^authlib-injector:/, '').replace(/^yggdrasil-server:/, ''))
    const { host, protocol } = new URL(url)
    if (!/^https?:$/.test(protocol)) throw new TypeError(`${url} is not the address of an authentication server`)
    this.#logger.log(`Add ${url} as yggdrasil (authlib-injector) api service ${host}`)
    await this.#add(await loadYggdrasilApiProfile(url, this.app.fetch, this.#servers))
  }

  /**
   * Returns the URL for signing in at an authentication server. If the server has not described itself, it is asked again:
   * something else may have answered in its place, such as the sign-in page of a hotel's network.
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
    // The server's earlier description is better than none.
    if (!server.authlibInjector && neighbours.some((other) => other.authlibInjector)) return
    // Accounts refer to their server by the URL with which it was first added.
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

/** The client ids with which this build of the launcher is registered, by the host of the OpenID issuer. */
const CLIENT_IDS = new Map(OPENID_CLIENT_IDS.split(',').map((entry) => entry.trim().split('=') as [string, string]))

const getHost = ({ url }: YggdrasilApi) => tryParseUrl(url)?.host
