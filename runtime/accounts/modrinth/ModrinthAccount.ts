import { joinSignals } from '#shared/util/joinSignals'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { InjectionKey } from '../../core/registry/ObjectFactory.ts'
import { MODRINTH_CLIENT_ID, MODRINTH_SITE } from '../../network/services.ts'
import { BrowserSignIn } from '../BrowserSignIn.ts'
import { exchangeCode, type ModrinthToken } from './exchangeCode.ts'

const SECRET = ['modrinth', 'MODRINTH_USER'] as const

/** Timeout for signing in with the browser, in ms. The launcher does not notice when the user closes the page. */
const CODE_TIMEOUT = 5 * 60_000

export const kModrinthAccount: InjectionKey<ModrinthAccount> = Symbol('ModrinthAccount')

export class ModrinthAccount {
  private readonly browser: BrowserSignIn
  /** The Modrinth token is also kept in memory, because a desktop without a keyring stores nothing. */
  private token?: Promise<ModrinthToken | undefined>

  constructor(private readonly app: LauncherApp) {
    this.browser = new BrowserSignIn(app, '/modrinth-auth')
  }

  /** Returns false if the user's Modrinth token has expired, and undefined if there is none. */
  async getModrinthAccessToken(): Promise<string | false | undefined> {
    const token = await (this.token ??= this.readToken())
    return token && (token.received_at + token.expires_in * 1000 > Date.now() ? token.access_token : false)
  }

  /**
   * Lets the user sign in to Modrinth in the browser. Does nothing if there is a valid token.
   * @param invalidate whether to get a new one anyway
   * @param onOpen gets the URL of the page, for users whose browser does not open
   */
  async loginModrinth(scopes: string[], invalidate = false, signal?: AbortSignal, onOpen?: (address: string) => void) {
    if (!invalidate && (await this.getModrinthAccessToken())) return
    const redirectUri = `http://127.0.0.1:${await this.app.serverPort}/modrinth-auth`
    const token = await exchangeCode(this.app.fetch, await this.askForCode(scopes, redirectUri, signal, onOpen), redirectUri)
    this.token = Promise.resolve(token)
    await this.app.secretStorage.put(...SECRET, JSON.stringify(token))
  }

  private async askForCode(scopes: string[], redirectUri: string, signal?: AbortSignal, onOpen?: (address: string) => void): Promise<string> {
    const page = new URL('/auth/authorize', MODRINTH_SITE)
    const members = { client_id: MODRINTH_CLIENT_ID, redirect_uri: redirectUri, scope: scopes.join(' ') }
    for (const [name, value] of Object.entries(members)) page.searchParams.set(name, value)
    const end = joinSignals(AbortSignal.timeout(CODE_TIMEOUT), signal)
    return this.browser.askForCode(page, end, onOpen)
  }

  private async readToken(): Promise<ModrinthToken | undefined> {
    try {
      const text = await this.app.secretStorage.get(...SECRET)
      return text ? JSON.parse(text) : undefined
    } catch {
      return undefined
    }
  }
}
