import { randomBytes } from 'node:crypto'
import { AnyError } from '#shared/exceptions/AnyError'
import type { UserServiceEvents } from '#shared/services/UserService'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { InjectionKey } from '../../core/registry/ObjectFactory.ts'
import { MODRINTH_CLIENT_ID, MODRINTH_SITE } from '../../network/services.ts'
import { exchangeCode, type ModrinthToken } from './exchangeCode.ts'

const SECRET = ['modrinth', 'MODRINTH_USER'] as const

/** A user who closes the browser's page tells nobody. */
const CODE_TIMEOUT = 5 * 60_000

/** Tells windows how far the sign-in is. */
type Announce = <Event extends keyof UserServiceEvents>(event: Event, ...args: UserServiceEvents[Event]) => unknown

interface PendingSignIn {
  /** Comes back with the browser's answer, and so tells it from a page that only pretends to be Modrinth's. */
  state: string
  code: PromiseSignal<string>
  announce: Announce
}

export const kModrinthAccount: InjectionKey<ModrinthAccount> = Symbol('ModrinthAccount')

/** Signs the user in at Modrinth, in the browser, and keeps the token for it. */
export class ModrinthAccount {
  private pending?: PendingSignIn
  /** Kept here too, since a desktop without a keyring stores nothing. */
  private token?: Promise<ModrinthToken | undefined>

  constructor(private readonly app: LauncherApp) {}

  /** False when the token is there but no longer holds. */
  async getModrinthAccessToken(): Promise<string | false | undefined> {
    const token = await (this.token ??= this.readToken())
    return token && (token.received_at + token.expires_in * 1000 > Date.now() ? token.access_token : false)
  }

  /**
   * Does nothing while there is a token that holds.
   * @param invalidate whether to get a new one all the same
   */
  async loginModrinth(announce: Announce, scopes: string[], invalidate = false, signal?: AbortSignal) {
    if (!invalidate && (await this.getModrinthAccessToken())) return
    const redirectUri = `http://127.0.0.1:${await this.app.serverPort}/modrinth-auth`
    const token = await exchangeCode(this.app.fetch, await this.askForCode(announce, scopes, redirectUri, signal), redirectUri)
    this.token = Promise.resolve(token)
    await this.app.secretStorage.put(...SECRET, JSON.stringify(token))
  }

  /** Takes the answer that the browser brings. Answers whether somebody waits for it. */
  receiveRedirect({ searchParams }: URL): boolean {
    const signIn = this.pending
    if (!signIn || searchParams.get('state') !== signIn.state) return false
    this.pending = undefined
    const code = searchParams.get('code') ?? ''
    const problem = searchParams.get('error')
    const description = searchParams.get('error_description') ?? problem ?? ''
    const error = problem ? new AnyError('ModrinthAuthError', description, undefined, { error: problem }) : undefined
    signIn.announce('modrinth-authorize-code', error, code)
    if (error) signIn.code.reject(error)
    else signIn.code.resolve(code)
    void this.app.controller.requireFocus()
    return true
  }

  private async askForCode(announce: Announce, scopes: string[], redirectUri: string, signal?: AbortSignal): Promise<string> {
    const signIn: PendingSignIn = { state: randomBytes(16).toString('hex'), code: createPromiseSignal(), announce }
    const giveUp = () =>
      signIn.code.reject(new AnyError('AuthCodeTimeoutError', 'Timeout to wait the auth code! Please try again later!'))
    // A user who starts once more has lost the first page.
    this.pending?.code.reject(new AnyError('AuthCodeTimeoutError', 'Another sign-in has taken the place of this one.'))
    this.pending = signIn

    const url = new URL('/auth/authorize', MODRINTH_SITE)
    const members = { client_id: MODRINTH_CLIENT_ID, redirect_uri: redirectUri, scope: scopes.join(' '), state: signIn.state }
    for (const [name, value] of Object.entries(members)) url.searchParams.set(name, value)
    const timer = setTimeout(giveUp, CODE_TIMEOUT)
    signal?.addEventListener('abort', giveUp)
    try {
      announce('modrinth-authorize-url', url.href)
      void this.app.shell.openInBrowser(url.href)
      return await signIn.code.promise
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', giveUp)
      if (this.pending === signIn) this.pending = undefined
    }
  }

  private async readToken(): Promise<ModrinthToken | undefined> {
    const text = await this.app.secretStorage.get(...SECRET)
    try {
      return text ? JSON.parse(text) : undefined
    } catch {
      return undefined
    }
  }
}
