import { AUTHORITY_MICROSOFT } from '#shared/accounts/authorities'
import { UserException } from '#shared/exceptions/Exception'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import { MICROSOFT_CLIENT_ID, MICROSOFT_LOGIN } from '../../network/services.ts'
import type { Announce } from '../AccountSystem.ts'
import { BrowserSignIn } from '../BrowserSignIn.ts'
import type { OpenIdClient, OpenIdProvider, OpenIdTokens } from '../openId/OpenIdClient.ts'
import { SignInEndedError } from '../SignInEndedError.ts'

export interface AuthenticateOptions {
  /** The sign-in code that a browser has already brought. */
  code?: string
  /** Whether the user enters a code on any device, instead of signing in with the browser of this one. */
  useDeviceCode?: boolean
  /** Whether to fail if the user would have to sign in again. */
  slientOnly?: boolean
  /** Whether to ignore the stored sign-in of an account with this name. */
  isNew?: boolean
  signal: AbortSignal
  announce: Announce
}

export interface MicrosoftTokens extends OpenIdTokens {
  /** The account's own name, which the user may have typed differently. */
  username: string
}

const ENDPOINTS = `${MICROSOFT_LOGIN}/consumers/oauth2/v2.0`
const ENDED = ['invalid_grant', 'interaction_required', 'login_required', 'consent_required']

/** Microsoft's sign-in service. All personal accounts use the same endpoints, so these need not be discovered. */
const provider: OpenIdProvider = {
  server: {
    issuer: `${MICROSOFT_LOGIN}/9188040d-6c67-4c5b-b112-36a304b66dad/v2.0`,
    authorization_endpoint: `${ENDPOINTS}/authorize`,
    token_endpoint: `${ENDPOINTS}/token`,
    device_authorization_endpoint: `${ENDPOINTS}/devicecode`,
  },
  clientId: MICROSOFT_CLIENT_ID,
  scope: 'XboxLive.signin XboxLive.offline_access openid profile offline_access',
  // Other errors do not concern the account.
  isRefusal: ({ error }) => ENDED.includes(error),
}

export class MicrosoftOAuthClient {
  readonly #browser: BrowserSignIn

  constructor(
    private readonly app: LauncherApp,
    private readonly logger: Logger,
    private readonly openId: OpenIdClient,
  ) {
    this.#browser = new BrowserSignIn(app, '/auth/code')
  }

  /** Returns the tokens of a Microsoft account. Asks the user only if the last sign-in cannot be renewed. */
  async authenticate(username: string, options: AuthenticateOptions): Promise<MicrosoftTokens> {
    if (!provider.clientId) {
      const message = 'Microsoft accounts need a client id. Set MICROSOFT_CLIENT_ID and start the launcher again.'
      throw new UserException({ type: 'loginServiceNotSupported', authority: AUTHORITY_MICROSOFT }, message)
    }
    const { signal, slientOnly, code, isNew } = options
    if (username && !code && !isNew) {
      const renewed = await this.openId.renew(provider, username, signal).catch((error) => {
        if (slientOnly || signal.aborted) throw error
        this.logger.warn('Fail to acquire microsoft token silently', error)
        return undefined
      })
      if (renewed) return { ...renewed, username }
    }
    if (slientOnly) throw new SignInEndedError('MicrosoftOAuthSlientFailed', 'Fail to acquire Microsoft token silently.')

    const tokens = await this.#signIn(username, options)
    const name = tokens.claims?.preferred_username
    return { ...tokens, username: typeof name === 'string' && name ? name : username }
  }

  /** Stores the token by which the sign-in can be renewed. */
  keep(tokens: MicrosoftTokens): Promise<void> {
    return this.openId.keep(provider.server.issuer, tokens.username, tokens)
  }

  forget(username: string): Promise<void> {
    return this.openId.tokens.put(username, provider.server.issuer)
  }

  async #signIn(username: string, { code, useDeviceCode, signal, announce }: AuthenticateOptions): Promise<OpenIdTokens> {
    if (useDeviceCode && !code) return this.openId.signInByDevice(provider, announce, signal)
    const redirectUri = `http://localhost:${await this.app.serverPort}/auth/code`
    if (code) return this.openId.redeem(provider, code, redirectUri, signal)
    const onOpen = (address: string) => announce('microsoft-authorize-url', address)
    return this.openId.signInByBrowser(provider, { browser: this.#browser, redirectUri, username, onOpen }, signal)
  }
}
