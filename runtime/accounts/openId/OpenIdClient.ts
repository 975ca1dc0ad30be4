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
import type { Announce } from '../AccountSystem.ts'
import type { BrowserSignIn } from '../BrowserSignIn.ts'
import { unlessAborted } from '../unlessAborted.ts'
import { RefreshTokens } from './RefreshTokens.ts'

/** Where players sign in, and as what the launcher asks. */
export interface OpenIdProvider {
  server: ServerMetadata
  clientId: string
  scope: string
  /** Whether an error of the server ends the account's sign-in. Any other may pass. */
  isRefusal(error: { error: string; status: number }): boolean
  /** The parameter by which the server's page takes the code that the player would have to type. */
  codeParameter?: string
}

export interface OpenIdTokens {
  accessToken: string
  /** What is to be kept if the player stays signed in. A renewal has kept its own. */
  refreshToken?: string
  /** What the server says of the account. A renewal may leave it out. */
  claims?: IDToken
  /** In milliseconds since 1970. */
  expiredAt?: number
}

interface BrowserRequest {
  browser: BrowserSignIn
  /** Where the server sends the browser with its answer. */
  redirectUri: string
  /** The name that the server's page may offer. */
  username: string
  onOpen(address: string): void
}

/**
 * In seconds. With a clock that is off, a player could not sign in, and a renewal would fail after it has used up its token.
 * The tokens come from the server itself, as its certificate proves, so nobody has to look at how old they are.
 */
const CLOCK_TOLERANCE = 10 * 365 * 24 * 60 * 60

/** Signs players in at any OpenID server, and keeps what renews it. */
export class OpenIdClient {
  readonly tokens: RefreshTokens
  readonly #renewals = new Map<string, Promise<OpenIdTokens | undefined>>()

  constructor(@Inject(LauncherAppKey) private readonly app: LauncherApp) {
    this.tokens = new RefreshTokens(app.secretStorage)
    // Each renewal brings a new token in place of the old one: who lost it would be signed out.
    app.registryDisposer(() => Promise.allSettled(this.#renewals.values()))
  }

  /**
   * Gets new tokens without the player. Fails when the server cannot be asked.
   * @param username the name under which the sign-in is kept
   * @param subject the account's id at the server, if it is known
   * @returns nothing when the player has to sign in again
   */
  async renew(provider: OpenIdProvider, username: string, signal?: AbortSignal, subject?: string): Promise<OpenIdTokens | undefined> {
    signal?.throwIfAborted()
    const key = JSON.stringify([provider.server.issuer, username, subject])
    // A token can be used only once. For the same reason the request goes on when nobody waits for it any more.
    const renewal = this.#renewals.get(key) ?? this.#renew(provider, username, subject).finally(() => this.#renewals.delete(key))
    this.#renewals.set(key, renewal)
    return unlessAborted(renewal, signal)
  }

  /** Waits until the player has entered a code on a web page, on whatever machine. */
  async signInByDevice(provider: OpenIdProvider, announce: Announce, signal?: AbortSignal): Promise<OpenIdTokens> {
    const library = await import('openid-client')
    const configuration = await this.#configure(provider, signal)
    const answer = await library.initiateDeviceAuthorization(configuration, { scope: provider.scope }).catch(reveal)
    const { user_code: userCode, verification_uri: page, verification_uri_complete: filledIn } = answer
    const verificationUri = filledIn ?? fillIn(page, provider.codeParameter, userCode)
    signal?.throwIfAborted()
    announce('device-code', { userCode, verificationUri })
    // Whatever a server names could start a program.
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
        // The player may still be on their way to the page while a request gets lost.
        if (!mayPass(error)) reveal(error)
      }
    }
  }

  /** Waits until the player has signed in on the server's page, in their browser. */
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

  /** Gets the tokens for a code that a browser has brought. */
  async redeem(provider: OpenIdProvider, code: string, redirectUri: string, signal?: AbortSignal, verifier?: string) {
    const library = await import('openid-client')
    const answer = new URL(redirectUri)
    answer.searchParams.set('code', code)
    const grant = library.authorizationCodeGrant(await this.#configure(provider, signal), answer, { pkceCodeVerifier: verifier })
    return readTokens(await unlessAborted(grant.catch(reveal), signal))
  }

  /** Lets a sign-in be renewed from now on, under the name. */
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

  /** Reads the whole answer. The library would take one that breaks off for a mistake of the server. */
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

/** Whether the next request may fare better: the network has failed, or the server has trouble. */
function mayPass(error: any): boolean {
  const { code, status, cause } = error
  // Systems have dozens of codes for a lost network. Those that pages have no text for come as `fetch` fails with them.
  const isLost = cause instanceof NetworkException || (error instanceof TypeError && !!cause && !code)
  return isLost || code === 'OAUTH_TIMEOUT' || (status ?? cause?.status) >= 500
}

/** The library hides a lost network, and what a server says, in errors that only tell that something went wrong. */
function reveal(error: any): never {
  if (error.cause instanceof NetworkException) throw error.cause
  const { status, url } = Object(error.cause) as Partial<Response>
  if (status && url)
    throw new InternalError('SignInServerError', `The sign-in server does not answer as it should: ${status}`, undefined, { url, statusCode: status })
  if (!error.error) throw error
  throw new AnyError('SignInRefusedError', error.error_description || error.error, { cause: error }, { error: error.error })
}

/** The page with the code in it, if it takes one. */
function fillIn(page: string, parameter: string | undefined, code: string): string {
  const url = tryParseUrl(page)
  if (!parameter || !url) return page
  url.searchParams.set(parameter, code)
  return url.href
}
