import type { Configuration, IDToken, ServerMetadata, TokenEndpointResponse, TokenEndpointResponseHelpers } from 'openid-client'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import { NetworkException } from '#shared/exceptions/Exception'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { joinSignals } from '#shared/util/joinSignals'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { getNormalizeException } from '../../core/errors/getNormalizeException.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../core/registry/keys.ts'
import { unlessAborted } from '../../core/tasks/unlessAborted.ts'
import type { Announce } from '../AccountSystem.ts'
import type { BrowserSignIn } from '../BrowserSignIn.ts'
import { RefreshTokens } from './RefreshTokens.ts'

/** An OpenID server, and how the launcher is registered there. */
export interface OpenIdProvider {
  server: ServerMetadata
  clientId: string
  scope: string
  /** Whether the user has to sign in again after this error of the server. Others may be temporary. */
  isRefusal(error: { error: string; status: number }): boolean
  /** URL parameter in which the server's page takes the sign-in code, so that the user need not type it. */
  codeParameter?: string
}

export interface OpenIdTokens {
  accessToken: string
  /** The token for the next renewal of the sign-in. Absent after a renewal, which stores it itself. */
  refreshToken?: string
  /** The server's information about the account. May be absent after a renewal. */
  claims?: IDToken
  /** When the access token expires, in ms since 1970. */
  expiredAt?: number
}

interface BrowserRequest {
  browser: BrowserSignIn
  /** URL to which the server sends the browser with its answer. */
  redirectUri: string
  /** The login name that the server's page may fill in. */
  username: string
  onOpen(address: string): void
}

/**
 * Accepted difference between the clocks of this machine and an OpenID server, in seconds. With a wrong clock, sign-ins would
 * otherwise fail, and renewals would, too, after using up their token. The age need not be checked: the tokens come directly from
 * the server, by HTTPS.
 */
const CLOCK_TOLERANCE = 10 * 365 * 24 * 60 * 60

export class OpenIdClient {
  readonly tokens: RefreshTokens
  readonly #renewals = new Map<string, Promise<OpenIdTokens | undefined>>()

  constructor(@Inject(LauncherAppKey) private readonly app: LauncherApp) {
    this.tokens = new RefreshTokens(app.secretStorage)
    // Each renewal replaces the stored token. If the new one got lost, the user would be signed out.
    app.registryDisposer(() => Promise.allSettled(this.#renewals.values()))
  }

  /**
   * Renews a sign-in without asking the user. Rejects if the server cannot be reached.
   * @param username the name under which the sign-in is stored
   * @param subject the account's id at the server, if it is known
   * @returns undefined if the user has to sign in again
   */
  async renew(provider: OpenIdProvider, username: string, signal?: AbortSignal, subject?: string): Promise<OpenIdTokens | undefined> {
    signal?.throwIfAborted()
    const key = JSON.stringify([provider.server.issuer, username, subject])
    // A token can be used only once, so all callers share one request, which continues even if none waits for it any more.
    const renewal = this.#renewals.get(key) ?? this.#renew(provider, username, subject).finally(() => this.#renewals.delete(key))
    this.#renewals.set(key, renewal)
    return unlessAborted(renewal, signal)
  }

  /** Signs the user in by a code, which can be entered on a web page on any device. Waits until that has happened. */
  async signInByDevice(provider: OpenIdProvider, announce: Announce, signal?: AbortSignal): Promise<OpenIdTokens> {
    const library = await import('openid-client')
    const configuration = await this.#configure(provider, signal)
    const answer = await library.initiateDeviceAuthorization(configuration, { scope: provider.scope }).catch(reveal)
    const { user_code: userCode, verification_uri: page, verification_uri_complete: filledIn } = answer
    const verificationUri = filledIn ?? fillIn(page, provider.codeParameter, userCode)
    signal?.throwIfAborted()
    announce('device-code', { userCode, verificationUri })
    // Only web pages are opened: a URL of another kind could start a program.
    if (isHttpUrl(verificationUri)) void this.app.shell.openInBrowser(verificationUri)

    const expiry = AbortSignal.timeout(answer.expires_in * 1000)
    const end = joinSignals(expiry, signal)
    while (true) {
      try {
        const poll = library.pollDeviceAuthorizationGrant(configuration, answer, undefined, { signal: end })
        return readTokens(await unlessAborted(poll, end))
      } catch (error) {
        signal?.throwIfAborted()
        if (expiry.aborted) throw new AnyError('DeviceCodeExpiredError', `Nobody has entered the code ${userCode} in time. Please try again.`)
        // The user may still enter the code after a request has failed.
        if (!mayPass(error)) reveal(error)
      }
    }
  }

  /** Waits until the user has signed in on the server's page, in the browser. */
  async signInByBrowser(provider: OpenIdProvider, request: BrowserRequest, signal?: AbortSignal): Promise<OpenIdTokens> {
    const library = await import('openid-client')
    const verifier = library.randomPKCECodeVerifier()
    const page = library.buildAuthorizationUrl(await this.#configure(provider), {
      redirect_uri: request.redirectUri,
      scope: provider.scope,
      login_hint: request.username,
      code_challenge: await library.calculatePKCECodeChallenge(verifier),
      code_challenge_method: 'S256',
    })
    const code = await request.browser.askForCode(page, signal, request.onOpen)
    return this.redeem(provider, code, request.redirectUri, signal, verifier)
  }

  async redeem(provider: OpenIdProvider, code: string, redirectUri: string, signal?: AbortSignal, verifier?: string) {
    const library = await import('openid-client')
    const answer = new URL(redirectUri)
    answer.searchParams.set('code', code)
    const grant = library.authorizationCodeGrant(await this.#configure(provider, signal), answer, { pkceCodeVerifier: verifier })
    return readTokens(await unlessAborted(grant.catch(reveal), signal))
  }

  async keep(issuer: string, username: string, { refreshToken, claims }: OpenIdTokens): Promise<void> {
    if (refreshToken) await this.tokens.put(username, issuer, { refreshToken, subject: claims?.sub })
  }

  async #renew(provider: OpenIdProvider, username: string, subject?: string): Promise<OpenIdTokens | undefined> {
    const { issuer } = provider.server
    const stored = await this.tokens.get(username, issuer)
    if (!stored || (subject && stored.subject && stored.subject !== subject)) return undefined
    const library = await import('openid-client')
    try {
      const answer = await library.refreshTokenGrant(await this.#configure(provider), stored.refreshToken, { scope: provider.scope })
      const { refreshToken, ...tokens } = readTokens(answer)
      if (refreshToken) await this.tokens.replace(username, issuer, stored, { ...stored, refreshToken })
      return tokens
    } catch (error) {
      if (!(error instanceof library.ResponseBodyError && provider.isRefusal(error))) return reveal(error)
      await this.tokens.replace(username, issuer, stored)
      return undefined
    }
  }

  async #configure({ server, clientId }: OpenIdProvider, signal?: AbortSignal): Promise<Configuration> {
    const library = await import('openid-client')
    const metadata = { [library.clockTolerance]: CLOCK_TOLERANCE }
    const configuration = new library.Configuration(server, clientId, metadata, library.None())
    configuration[library.customFetch] = (address, { signal: timeout, ...options }) =>
      this.#send(address, { ...options, signal: joinSignals(timeout, signal) } as RequestInit)
    return configuration
  }

  /** Reads the whole answer before the OpenID library, which would report a broken connection as an error of the server. */
  async #send(address: string, options: RequestInit): Promise<Response> {
    const answer = await this.app.fetch(address, options)
    const text = await answer.text().catch(async (error) => Promise.reject((await getNormalizeException(error.cause)) ?? error))
    return Object.defineProperty(new Response(text || null, answer), 'url', { value: answer.url })
  }
}

function readTokens(answer: TokenEndpointResponse & TokenEndpointResponseHelpers): OpenIdTokens {
  const lifetime = answer.expiresIn()
  return {
    accessToken: answer.access_token,
    refreshToken: answer.refresh_token,
    claims: answer.claims(),
    expiredAt: lifetime && Date.now() + lifetime * 1000,
  }
}

/** Whether an error may be temporary: the network or the server has failed. */
function mayPass(error: any): boolean {
  const { code, status, cause } = error
  // Only some of the many network errors become a `NetworkException`. `fetch` throws the others as a `TypeError`.
  const isLost = cause instanceof NetworkException || (error instanceof TypeError && !!cause && !code)
  return isLost || code === 'OAUTH_TIMEOUT' || (status ?? cause?.status) >= 500
}

/** Throws the real reason of a failed sign-in, which the OpenID library hides in the cause of general errors. */
function reveal(error: any): never {
  if (error.cause instanceof NetworkException) throw error.cause
  const { status, url } = Object(error.cause) as Partial<Response>
  if (status && url)
    throw new InternalError('SignInServerError', `The sign-in server does not answer as it should: ${status}`, undefined, { url, statusCode: status })
  if (!error.error) throw error
  throw new AnyError('SignInRefusedError', error.error_description || error.error, { cause: error }, { error: error.error })
}

/** Adds the sign-in code to the URL of the page on which users enter it, if the page accepts that. */
function fillIn(page: string, parameter: string | undefined, code: string): string {
  const url = tryParseUrl(page)
  if (!parameter || !url) return page
  url.searchParams.set(parameter, code)
  return url.href
}
