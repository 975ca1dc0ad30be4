import { InternalError } from '#shared/exceptions/AnyError'
import { maskSecrets } from '../../core/logs/maskSecrets.ts'
import { GAME_ACCOUNTS, XBOX_PROFILES, XBOX_TOKENS, XBOX_USERS } from '../../network/services.ts'
import { isRefusal, SignInEndedError } from '../SignInEndedError.ts'
import { parseRecord } from '../yggdrasil/YggdrasilClient.ts'

/** A token for one of the services that accept Xbox accounts. */
export interface XstsResponse {
  Token: string
  DisplayClaims?: { xui?: { uhs: string; xid?: string }[] }
}

interface MinecraftLogin {
  /** Id of the user's account, not the player's name. */
  username: string
  access_token: string
  /** Lifetime of the game's access token, in seconds. */
  expires_in: number
}

const GAME = 'rp://api.minecraftservices.com/'
const XBOX_LIVE = 'http://xboxlive.com'

/** Exchanges the token of a Microsoft account for one of Xbox, and that for one of the game. */
export class MicrosoftAuthenticator {
  constructor(private readonly send: typeof fetch) {}

  /** Returns one token for the game, and one for Xbox itself. */
  async acquireXBoxToken(oauthAccessToken: string, signal?: AbortSignal) {
    const { Token } = await this.authenticateXboxLive(oauthAccessToken, signal)
    return {
      minecraftXstsResponse: await this.authorizeXboxLive(Token, GAME, signal),
      liveXstsResponse: await this.authorizeXboxLive(Token, XBOX_LIVE, signal),
    }
  }

  async authenticateXboxLive(oauthAccessToken: string, signal?: AbortSignal): Promise<{ Token: string }> {
    const Properties = { AuthMethod: 'RPS', SiteName: new URL(XBOX_USERS).host, RpsTicket: `d=${oauthAccessToken}` }
    const body = { Properties, RelyingParty: 'http://auth.xboxlive.com', TokenType: 'JWT' }
    const failure = 'Failed to authenticate with xbox live'
    const answer = await this.#post(`${XBOX_USERS}/user/authenticate`, body, failure, signal)
    // The next step of the sign-in would refuse a missing token, and the user would have to sign in again.
    if (typeof answer.Token !== 'string') throw new InternalError('XboxError', `${failure}: the answer holds no token`)
    return answer
  }

  authorizeXboxLive(xblResponseToken: string, RelyingParty = GAME, signal?: AbortSignal): Promise<XstsResponse> {
    const body = { Properties: { SandboxId: 'RETAIL', UserTokens: [xblResponseToken] }, RelyingParty, TokenType: 'JWT' }
    return this.#post(`${XBOX_TOKENS}/xsts/authorize`, body, 'Failed to authorize with xbox live', signal)
  }

  loginMinecraftWithXBox(uhs: string, xstsToken: string, signal?: AbortSignal): Promise<MinecraftLogin> {
    const body = { identityToken: `XBL3.0 x=${uhs};${xstsToken}` }
    return this.#post(`${GAME_ACCOUNTS}/authentication/login_with_xbox`, body, 'Failed to login minecraft with xbox', signal)
  }

  async getXboxGameProfile(
    xuid: string,
    uhs: string,
    xstsToken: string,
    signal?: AbortSignal,
  ): Promise<{ profileUsers: { settings: { id: string; value: string }[] }[] }> {
    const headers = {
      'x-xbl-contract-version': '2',
      'content-type': 'application/json',
      authorization: `XBL3.0 x=${uhs};${xstsToken}`,
    }
    const address = `${XBOX_PROFILES}/users/xuid(${encodeURIComponent(xuid)})/profile/settings?settings=PublicGamerpic,Gamertag`
    return this.#read(address, await this.send(address, { headers, signal }), 'Failed to get xbox game profile')
  }

  async #post(address: string, body: object, failure: string, signal?: AbortSignal): Promise<any> {
    const headers = { 'content-type': 'application/json' }
    return this.#read(address, await this.send(address, { method: 'POST', headers, body: JSON.stringify(body), signal }), failure)
  }

  async #read(url: string, response: Response, failure: string): Promise<any> {
    const { status } = response
    const text = await response.text()
    const answer = parseRecord(text)
    if (status === 200 && answer) return answer
    // Xbox refuses many requests with an empty answer.
    const message = `${failure}: ${status}: ${maskSecrets(text)}`
    if (isRefusal(status, !!answer || !text)) throw new SignInEndedError('XboxError', message, undefined, { ...answer, statusCode: status })
    throw new InternalError('XboxError', message, undefined, { ...answer, statusCode: status, url })
  }
}
