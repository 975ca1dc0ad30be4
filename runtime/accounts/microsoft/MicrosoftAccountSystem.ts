import { randomUUID } from 'node:crypto'
import { AUTHORITY_MICROSOFT } from '#shared/accounts/authorities'
import { createUserId } from '#shared/accounts/normalizeUserId'
import type { GameProfileAndTexture, UserProfile } from '#shared/accounts/UserProfile'
import { NetworkException, UserException, type UserExceptions } from '#shared/exceptions/Exception'
import type { AuthorityMetadata, LoginOptions, RefreshUserOptions, UploadSkinOptions } from '#shared/services/UserService'
import { joinSignals } from '#shared/util/joinSignals'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import { GAME_SESSIONS } from '../../network/services.ts'
import type { AccountSystem, Announce, SignIn } from '../AccountSystem.ts'
import { getForeignAnswer } from '../getForeignAnswer.ts'
import type { UserTokenStorage } from '../keys.ts'
import { normalizeSkinData } from '../normalizeSkinData.ts'
import { OtherAccountError } from '../OtherAccountError.ts'
import { isRefusal, SignInEndedError } from '../SignInEndedError.ts'
import { parseRecord } from '../yggdrasil/YggdrasilClient.ts'
import { toGameProfile } from './gameProfile.ts'
import type { MicrosoftAuthenticator, XstsResponse } from './MicrosoftAuthenticator.ts'
import type { AuthenticateOptions, MicrosoftOAuthClient, MicrosoftTokens } from './MicrosoftOAuthClient.ts'
import { MojangError, type MojangClient } from './MojangClient.ts'

interface GameIdentity {
  microsoft: MicrosoftTokens
  userId: string
  accessToken: string
  profile: GameProfileAndTexture
  expiredAt: number
  avatar?: string
}

const XBOX_REASONS: Record<number, 'NO_ACCOUNT' | 'BAD_AGE' | undefined> = {
  2148916233: 'NO_ACCOUNT',
  2148916227: 'BAD_AGE',
  2148916236: 'BAD_AGE',
  2148916238: 'BAD_AGE',
}

/** Timeout for data without which a sign-in also works, such as the user's picture, in ms. A launch may wait for the sign-in. */
const DISPENSABLE_TIMEOUT = 10_000

/** Signs users in at Microsoft, then at Xbox, and then at the game's own services. */
export class MicrosoftAccountSystem implements AccountSystem {
  constructor(
    private readonly app: LauncherApp,
    private readonly logger: Logger,
    private readonly tokens: UserTokenStorage,
    private readonly oauth: MicrosoftOAuthClient,
    private readonly authenticator: MicrosoftAuthenticator,
    private readonly mojang: MojangClient,
  ) {}

  getSupporetedAuthorityMetadata(): AuthorityMetadata[] {
    return [{ authority: AUTHORITY_MICROSOFT, flow: ['device-code', 'grant-code'], emailOnly: true, kind: 'builtin' }]
  }

  async login({ username, properties }: LoginOptions, signal: AbortSignal, announce: Announce, isKnown: boolean): Promise<SignIn> {
    const { mode, code } = properties ?? {}
    const identity = await this.loginMicrosoft(username, { code, useDeviceCode: mode === 'device', signal, announce, isNew: !isKnown })
    return this.#createSignIn(identity, {
      id: createUserId(identity.userId, AUTHORITY_MICROSOFT),
      authority: AUTHORITY_MICROSOFT,
    })
  }

  async refresh(user: Readonly<UserProfile>, signal: AbortSignal, { force, validate }: RefreshUserOptions): Promise<SignIn> {
    const isOver = user.invalidated || !user.expiredAt || user.expiredAt < Date.now()
    if (!force && !isOver) {
      if (!validate) return { user }
      const [isRejected, profiles] = await Promise.all([this.#isRejected(user, signal), this.#findChanges(user, signal)])
      if (!isRejected) return { user: { ...user, profiles } }
    }
    try {
      return await this.#signInAs(user, { signal, announce: () => {}, slientOnly: true })
    } catch (error) {
      signal.throwIfAborted()
      if (error instanceof SignInEndedError) await this.tokens.put(user, '')
      throw error
    }
  }

  signInAgain(user: Readonly<UserProfile>, signal: AbortSignal, announce: Announce): Promise<SignIn> {
    return this.#signInAs(user, { signal, announce })
  }

  async setSkin(user: Readonly<UserProfile>, profile: GameProfileAndTexture, { skin, cape }: UploadSkinOptions): Promise<UserProfile> {
    const token = await this.tokens.get(user)
    if (!token) throw new SignInEndedError('TokenMissingError', `There is no token for ${user.username}`)
    if (cape) {
      const owned = profile.capes?.find(({ url }) => url === cape)
      if (!owned) throw new Error(`Cannot upload new cape for Microsoft account: ${profile.name}(${user.username})`)
      await this.mojang.showCape(owned.id, token)
    } else if (cape === '') {
      await this.mojang.hideCape(token)
    }
    if (skin) {
      const picture = await normalizeSkinData(skin.url, this.app.protocol)
      await this.mojang.setSkin(`${profile.name}.png`, picture, skin.slim ? 'slim' : 'classic', token)
    } else if (skin === null) {
      await this.mojang.resetSkin(token)
    }
    const changed = toGameProfile(await this.mojang.getProfile(token))
    return { ...user, profiles: { ...user.profiles, [profile.id]: changed } }
  }

  forget({ username }: Readonly<UserProfile>): Promise<void> {
    return this.oauth.forget(username)
  }

  /** Goes through all steps of signing in with a Microsoft account. Rejects with a `UserException` that names the failed step. */
  async loginMicrosoft(username: string, options: AuthenticateOptions): Promise<GameIdentity> {
    const { signal } = options
    /** Adds the failed step to an error, unless the user has ended the sign-in or the service could not be reached. */
    const explain = (exception: UserExceptions, message: string) => (cause: unknown) => {
      const answer = getForeignAnswer(cause)
      if (signal.aborted || cause instanceof UserException || (cause instanceof NetworkException && !answer)) throw cause
      throw new UserException({ ...exception, ...answer }, message, { cause })
    }

    const microsoft = await this.oauth
      .authenticate(username, options)
      .catch(explain({ type: 'userAcquireMicrosoftTokenFailed' }, 'Failed to acquire Microsoft access token'))
    this.logger.log('Successfully get Microsoft access token')
    const xbox = await this.authenticator
      .acquireXBoxToken(microsoft.accessToken, signal)
      .catch((error) => explain({ type: 'userExchangeXboxTokenFailed', reason: XBOX_REASONS[error.XErr] }, 'Failed to exchange Xbox token')(error))
    const avatar = this.#findAvatar(xbox.liveXstsResponse, signal)

    const { Token, DisplayClaims } = xbox.minecraftXstsResponse
    const [gamer] = DisplayClaims?.xui ?? []
    if (!gamer) {
      throw new UserException({ type: 'userExchangeXboxTokenFailed', reason: 'BAD_XSTS' }, 'Invalid XSTS response')
    }
    const game = await this.authenticator
      .loginMinecraftWithXBox(gamer.uhs, Token, signal)
      .catch(explain({ type: 'userLoginMinecraftByXboxFailed' }, 'Failed to login Minecraft with Xbox'))
    await this.#checkOwnership(game.access_token, signal)
    const profile = await this.mojang.getProfile(game.access_token, signal).catch((error) => {
      const cause = error.isRefusal ? new SignInEndedError(error.name, error.message, { cause: error }) : error
      return explain(describeMissingProfile(error), 'Failed to get Microsoft account game profile')(cause)
    })
    return {
      microsoft,
      userId: game.username,
      accessToken: game.access_token,
      profile: toGameProfile(profile),
      expiredAt: Date.now() + game.expires_in * 1000,
      avatar: await avatar,
    }
  }

  async #signInAs(user: Readonly<UserProfile>, options: AuthenticateOptions): Promise<SignIn> {
    const identity = await this.loginMicrosoft(user.username, options).catch(throwReason)
    if (Object.keys(user.profiles).length && !user.profiles[identity.profile.id]) throw new OtherAccountError()
    return this.#createSignIn(identity, user)
  }

  #createSignIn(identity: GameIdentity, user: Pick<UserProfile, 'id' | 'authority' | 'avatar'>): SignIn {
    const { microsoft, expiredAt, profile, avatar = user.avatar, accessToken } = identity
    const players = { profiles: { [profile.id]: profile }, selectedProfile: profile.id }
    return {
      user: { ...user, username: microsoft.username, expiredAt, avatar, invalidated: false, ...players },
      keep: () => Promise.all([this.tokens.put(user, accessToken), this.oauth.keep(microsoft)]),
    }
  }

  /** Whether game servers would refuse the user's access token. */
  async #isRejected(user: UserProfile, signal: AbortSignal): Promise<boolean> {
    const body = { accessToken: await this.tokens.get(user), selectedProfile: user.selectedProfile, serverId: randomUUID() }
    const request = { method: 'POST', headers: { 'content-type': 'application/json' }, body: JSON.stringify(body), signal }
    const response = await this.app.fetch(`${GAME_SESSIONS}/session/minecraft/join`, request)
    const text = await response.text()
    return isRefusal(response.status, !text || !!parseRecord(text))
  }

  /** Loads the player's current name and textures. Users can also change their name on the web, and servers refuse the old one. */
  async #findChanges({ id, authority, profiles }: UserProfile, signal: AbortSignal): Promise<UserProfile['profiles']> {
    try {
      const profile = toGameProfile(await this.mojang.getProfile((await this.tokens.get({ id, authority })) ?? '', signal))
      return profile.id in profiles ? { ...profiles, [profile.id]: profile } : profiles
    } catch {
      return profiles
    }
  }

  /** Only logs whether the user owns the game: with a subscription, users can play without. */
  async #checkOwnership(token: string, signal: AbortSignal) {
    try {
      const { items } = await this.mojang.checkGameOwnership(token, withLimit(signal))
      this.logger.log(items.length ? 'The account owns the game' : 'The account owns no game')
    } catch (cause) {
      this.logger.warn(new UserException({ type: 'userCheckGameOwnershipFailed' }, 'Failed to check game ownership', { cause }))
    }
  }

  /** The user's picture at Xbox. Sign-ins also work without one. */
  async #findAvatar({ Token, DisplayClaims }: XstsResponse, signal: AbortSignal): Promise<string | undefined> {
    try {
      const [{ xid = '', uhs }] = DisplayClaims!.xui!
      const { profileUsers } = await this.authenticator.getXboxGameProfile(xid, uhs, Token, withLimit(signal))
      return profileUsers[0]!.settings.find(({ id }) => id === 'PublicGamerpic')?.value
    } catch (error) {
      this.logger.warn('There is no picture of the player at Xbox', error)
      return undefined
    }
  }
}

const withLimit = (signal: AbortSignal) => joinSignals(signal, AbortSignal.timeout(DISPENSABLE_TIMEOUT))

/** Throws the error that has caused a `UserException`. The failed step does not matter here. */
function throwReason(error: unknown): never {
  throw error instanceof UserException ? (error.cause ?? error) : error
}

function describeMissingProfile(cause: unknown): UserExceptions {
  const type = 'fetchMinecraftProfileFailed'
  if (!(cause instanceof MojangError)) return { type, errorType: 'Unknown', error: 'Unknown', errorMessage: '', developerMessage: '' }
  const { name, message, error = '', developerMessage = '' } = cause
  return { type, errorType: name, error, errorMessage: message, developerMessage }
}
