import { createUserId } from '#shared/accounts/normalizeUserId'
import type { GameProfile, GameProfileAndTexture, UserProfile } from '#shared/accounts/UserProfile'
import type { OpenIdConfiguration } from '#shared/accounts/YggdrasilApi'
import { UserException } from '#shared/exceptions/Exception'
import type { AuthorityMetadata, LoginOptions, RefreshUserOptions, UploadSkinOptions } from '#shared/services/UserService'
import { joinSignals } from '#shared/util/joinSignals'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import { fetchPicture } from '../../core/media/fetchPicture.ts'
import type { AccountSystem, Announce, SignIn } from '../AccountSystem.ts'
import type { UserTokenStorage } from '../keys.ts'
import { normalizeSkinData } from '../normalizeSkinData.ts'
import type { OpenIdTokens } from '../openId/OpenIdClient.ts'
import { OtherAccountError } from '../OtherAccountError.ts'
import { SignInEndedError } from '../SignInEndedError.ts'
import { createLoginException } from './createLoginException.ts'
import { normalizeGameProfile, transformGameProfileTexture } from './gameProfiles.ts'
import type { YggdrasilAuthentication } from './YggdrasilClient.ts'
import { YggdrasilError } from './YggdrasilError.ts'
import type { YggdrasilSeriveRegistry } from './YggdrasilSeriveRegistry.ts'
import { readSelectedProfile, type YggdrasilOCIDAuthClient } from './YggdrasilOCIDAuthClient.ts'
import { YggdrasilThirdPartyClient } from './YggdrasilThirdPartyClient.ts'

/** How long an access token counts as valid without asking the authentication server, in ms. */
const TOKEN_LIFETIME = 24 * 60 * 60 * 1000

/** Timeout for loading the player's skin and cape, in ms. Sign-ins and launches wait for them. */
const TEXTURE_TIMEOUT = 10_000

/** Status codes by which authentication servers say that they do not support a request. */
const WRONG_WAY = [404, 405, 501]

type Profiles = Record<string, GameProfileAndTexture>

/** Signs users in at authentication servers of other operators, with a password or by OpenID. */
export class YggdrasilAccountSystem implements AccountSystem {
  constructor(
    private readonly app: LauncherApp,
    private readonly logger: Logger,
    private readonly clientToken: string,
    private readonly tokens: UserTokenStorage,
    private readonly servers: YggdrasilSeriveRegistry,
    private readonly openId: YggdrasilOCIDAuthClient,
  ) {}

  getSupporetedAuthorityMetadata(): AuthorityMetadata[] {
    return this.servers.getYggdrasilServices().map(({ url, authlibInjector, favicon, ocidConfig }) => ({
      authority: url,
      flow: ocidConfig && this.servers.getClientId(ocidConfig.issuer) ? ['device-code', 'password'] : ['password'],
      authlibInjector,
      favicon,
      emailOnly: false,
      kind: 'yggdrasil',
    }))
  }

  async login(options: LoginOptions, signal: AbortSignal, announce: Announce, isKnown = false): Promise<SignIn> {
    const { username, password = '', properties } = options
    // An existing account keeps the URL of its server.
    const authority = isKnown ? options.authority : await this.servers.findSignInAddress(options.authority, signal)
    const server = this.#findOpenIdServer(authority)
    if (server && properties?.mode === 'device') return this.#signInByDevice(server, { authority, username }, signal, announce)
    const client = this.getClient(authority)
    try {
      const answer = await client.login({ username, password, clientToken: this.clientToken, requestUser: true }, signal)
      const { availableProfiles } = answer
      const wanted = availableProfiles.find(({ id }) => id === properties?.uuid) ?? availableProfiles[0]
      const { selectedProfile = wanted } = answer
      const user: UserProfile = {
        id: createUserId(answer.userId ?? username, authority),
        username,
        authority,
        invalidated: false,
        expiredAt: Date.now() + TOKEN_LIFETIME,
        profiles: Object.fromEntries(availableProfiles.map((profile) => [profile.id, normalizeGameProfile(profile)])),
        selectedProfile: selectedProfile?.id ?? '',
      }
      const accessToken = await this.#tieToken(client, answer, selectedProfile, signal)
      const profiles = await this.#loadTextures(client, user, signal)
      return { user: { ...user, profiles }, keep: () => this.tokens.put(user, accessToken) }
    } catch (error) {
      throw createLoginException(error)
    }
  }

  async refresh(user: Readonly<UserProfile>, signal: AbortSignal, { force }: RefreshUserOptions): Promise<SignIn> {
    const server = this.#findOpenIdServer(user.authority)
    if (server && user.homeAccountId) {
      if (!force && !user.invalidated && user.expiredAt > Date.now()) return { user }
      return this.#signInByOpenId(server, user, signal, () => {}, true)
    }
    const client = this.getClient(user.authority)
    const token = await this.#getToken(user)
    const isValid = await client.validate(token, this.clientToken, signal)
    this.logger.log(`Validate ${user.authority} user access token: ${isValid ? 'valid' : 'invalid'}`)
    if (force || !isValid) await this.#renewToken(client, user, token)

    const profiles = await this.#loadTextures(client, user, signal)
    return { user: { ...user, profiles, invalidated: false, expiredAt: Date.now() + TOKEN_LIFETIME } }
  }

  async signInAgain(user: Readonly<UserProfile>, signal: AbortSignal, announce: Announce): Promise<SignIn> {
    const server = this.#findOpenIdServer(user.authority)
    if (server && user.homeAccountId) return this.#signInByOpenId(server, user, signal, announce, false)
    throw new SignInEndedError('PasswordNeededError', `${user.authority} wants the password of ${user.username}`)
  }

  async setSkin(user: Readonly<UserProfile>, profile: GameProfileAndTexture, { skin, cape }: UploadSkinOptions): Promise<UserProfile> {
    const client = this.getClient(user.authority)
    this.logger.log(`Upload texture ${profile.name}(${profile.id})`)
    const accessToken = await this.#getToken(user)

    const { id: uuid, uploadable = ['cape', 'skin'] } = profile
    const change = async (type: 'skin' | 'cape', url?: string, model?: 'slim' | 'steve') => {
      if (url === undefined) return client.setTexture({ uuid, accessToken, type })
      const image = await normalizeSkinData(url, this.app.protocol)
      try {
        await client.setTexture({ uuid, accessToken, type, texture: { image, model } })
      } catch (error) {
        // Many authentication servers accept only pictures, not their URLs.
        const isWrongWay = error instanceof YggdrasilError && WRONG_WAY.includes(error.statusCode)
        const picture = isWrongWay && typeof image === 'string' ? await fetchPicture(this.app.protocol, image) : undefined
        if (!picture) throw error
        await client.setTexture({ uuid, accessToken, type, texture: { image: picture, model } })
      }
    }
    if (cape !== undefined && uploadable.includes('cape')) await change('cape', cape || undefined)
    if (skin !== undefined && uploadable.includes('skin')) await change('skin', skin?.url, skin?.slim ? 'slim' : 'steve')

    const changed = transformGameProfileTexture(await client.lookup(uuid)) ?? profile
    return { ...user, profiles: { ...user.profiles, [uuid]: changed } }
  }

  async choosePlayer(user: Readonly<UserProfile>, { id, name }: GameProfile): Promise<void> {
    const token = await this.#getToken(user)
    const request = { accessToken: token, clientToken: this.clientToken, requestUser: true, selectedProfile: { id, name } }
    try {
      const { accessToken, selectedProfile } = await this.getClient(user.authority).refresh(request)
      await this.tokens.replace(user, token, accessToken)
      if (selectedProfile?.id === id) return
    } catch (error) {
      if (!(error instanceof YggdrasilError && error.isRefusal)) throw error
    }
    throw new SignInEndedError('PlayerTiedError', `${user.authority} lets another player play only after another sign-in`)
  }

  async forget({ username, homeAccountId }: Readonly<UserProfile>): Promise<void> {
    if (homeAccountId) await this.openId.forget(username, homeAccountId)
  }

  getClient(authority: string): YggdrasilThirdPartyClient {
    if (!tryParseUrl(authority)) throw new TypeError(`Invalid authority url ${authority}`)
    return new YggdrasilThirdPartyClient(authority, this.app.fetch)
  }

  #findOpenIdServer(authority: string): OpenIdConfiguration | undefined {
    return this.servers.getYggdrasilServices().find(({ url }) => url === authority)?.ocidConfig
  }

  async #signInByDevice(server: OpenIdConfiguration, { authority, username }: LoginOptions, signal: AbortSignal, announce: Announce) {
    const request = { server, clientId: this.#getClientId(server, authority), username }
    const tokens = await this.openId.authenticate(request, signal, announce)
    const profile = readSelectedProfile(tokens.claims)
    if (!profile) {
      const message = `No user profile@${authority}`
      const details = { errorType: 'NOT_FOUND', error: 'NOT_FOUND', errorMessage: message, developerMessage: message }
      throw new UserException({ type: 'fetchMinecraftProfileFailed', ...details }, message)
    }
    const homeAccountId = tokens.claims!.sub
    return this.#createSignIn(server, tokens, { id: createUserId(homeAccountId, authority), username, authority, homeAccountId }, profile)
  }

  async #signInByOpenId(server: OpenIdConfiguration, user: UserProfile, signal: AbortSignal, announce: Announce, slientOnly: boolean) {
    const { username, homeAccountId, authority, profiles, selectedProfile } = user
    const request = { server, clientId: this.#getClientId(server, authority), username, homeAccountId, slientOnly }
    const tokens = await this.openId.authenticate(request, signal, announce)
    if (tokens.claims && tokens.claims.sub !== homeAccountId) throw new OtherAccountError()
    // After a renewal, the claims may not contain the game profile.
    return this.#createSignIn(server, tokens, user, readSelectedProfile(tokens.claims) ?? profiles[selectedProfile]!)
  }

  #createSignIn(
    server: OpenIdConfiguration,
    tokens: OpenIdTokens,
    user: Pick<UserProfile, 'id' | 'username' | 'authority' | 'homeAccountId'>,
    profile: GameProfileAndTexture,
  ): SignIn {
    const { accessToken, expiredAt = Date.now() + TOKEN_LIFETIME } = tokens
    return {
      user: { ...user, expiredAt, invalidated: false, profiles: { [profile.id]: profile }, selectedProfile: profile.id },
      keep: () => Promise.all([this.tokens.put(user, accessToken), this.openId.keep(user.username, server, tokens)]),
    }
  }

  #getClientId({ issuer }: OpenIdConfiguration, authority: string): string {
    const clientId = this.servers.getClientId(issuer)
    if (clientId) return clientId
    throw new UserException({ type: 'loginServiceNotSupported', authority }, `Service ${authority} is not supported`)
  }

  /**
   * Ties an access token to one of the account's game profiles, if the server has not done so: users can only join games with that
   * one.
   * @returns the token to use from now on
   */
  async #tieToken(
    client: YggdrasilThirdPartyClient,
    { accessToken, selectedProfile: tied }: YggdrasilAuthentication,
    selectedProfile: GameProfile | undefined,
    signal: AbortSignal,
  ): Promise<string> {
    if (tied || !selectedProfile) return accessToken
    try {
      const request = { accessToken, clientToken: this.clientToken, requestUser: true, selectedProfile }
      return (await client.refresh(request, signal)).accessToken
    } catch (error) {
      if (!(error instanceof YggdrasilError)) throw error
      this.logger.warn('The server lets nobody choose a game profile', error)
      return accessToken
    }
  }

  async #getToken(user: UserProfile): Promise<string> {
    const token = await this.tokens.get(user)
    if (token) return token
    throw new SignInEndedError('TokenMissingError', `There is no token for ${user.username}`)
  }

  /** Exchanges an access token for a new one. Cannot be aborted, because the old one becomes invalid. */
  async #renewToken(client: YggdrasilThirdPartyClient, user: UserProfile, accessToken: string) {
    try {
      const renewed = await client.refresh({ accessToken, clientToken: this.clientToken, requestUser: true })
      await this.tokens.replace(user, accessToken, renewed.accessToken)
      this.logger.log(`Refreshed user access token for user: ${user.id}`)
    } catch (error) {
      if (!(error instanceof YggdrasilError && error.isRefusal)) throw error
      throw new SignInEndedError('TokenRefusedError', `${user.authority} does not renew the token`, { cause: error })
    }
  }

  async #loadTextures(client: YggdrasilThirdPartyClient, { profiles }: UserProfile, signal: AbortSignal): Promise<Profiles> {
    const limit = joinSignals(signal, AbortSignal.timeout(TEXTURE_TIMEOUT))
    const load = async ([id, known]: [string, GameProfileAndTexture]) => {
      try {
        return [id, transformGameProfileTexture(await client.lookup(id, true, limit)) ?? known]
      } catch (error) {
        signal.throwIfAborted()
        // The user can also play without a skin.
        this.logger.warn('Fail to update skins', error)
        return [id, known]
      }
    }
    return Object.fromEntries(await Promise.all(Object.entries(profiles).map(load)))
  }
}
