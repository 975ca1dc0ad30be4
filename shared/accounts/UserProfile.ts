export interface YggdrasilTexture {
  url: string
  metadata?: { model?: 'slim' | 'steve'; [key: string]: unknown }
}

export interface GameProfileTextures {
  SKIN: YggdrasilTexture
  CAPE?: YggdrasilTexture
  ELYTRA?: YggdrasilTexture
}

export interface MicrosoftSkin {
  id: string
  state: 'ACTIVE' | 'INACTIVE'
  url: string
  variant: 'CLASSIC' | 'SLIM'
}

export interface MicrosoftCape {
  id: string
  state: 'ACTIVE' | 'INACTIVE'
  url: string
  alias: string
}

export interface GameProfile {
  id: string
  name: string
}

export interface GameProfileAndTexture extends GameProfile {
  textures: GameProfileTextures
  /** Textures that the authentication server lets the player upload. Absent: both. */
  uploadable?: ('cape' | 'skin')[]
  /** Skins of a Microsoft account, including those not in use. */
  skins?: MicrosoftSkin[]
  /** Capes of a Microsoft account, including those not in use. */
  capes?: MicrosoftCape[]
  properties?: Record<string, string>
  /** Id of the account that owns this game profile. */
  userId?: string
  createdAt?: number
  legacyProfile?: boolean
  suspended?: boolean
  paid?: boolean
  migrated?: boolean
  legacy?: boolean
}

/** An account without its tokens, which are in the system's secret storage. */
export interface UserProfile {
  /** Id of the account: a URL that contains the authority, so that equal ids of two authorities cannot clash. See `normalizeUserId`. */
  id: string
  /** Name with which the user signs in, usually an e-mail address. */
  username: string
  /**
   * Service at which the account is registered: one of `authorities.ts`, or the URL of an authentication server. The oldest files
   * have `authService` instead.
   */
  authority: string
  authService?: string
  /** Whether the user has to sign in again. */
  invalidated: boolean
  /** Time at which the access token expires, in ms since 1970. */
  expiredAt: number
  profiles: Record<string, GameProfileAndTexture>
  /** Id of the game profile in use, a key of `profiles`. */
  selectedProfile: string
  avatar?: string
  /** Id of the account at its OpenID provider. */
  homeAccountId?: string
}

/** Stands for the game profile of an account that has none. */
export const EMPTY_GAME_PROFILE: Readonly<GameProfileAndTexture> = Object.freeze({
  id: '',
  name: '',
  textures: { SKIN: { url: '' } },
})

/** Stands for the selected account while the user is not signed in. */
export const EMPTY_USER: Readonly<UserProfile & { profileService: string }> = Object.freeze({
  selectedProfile: '',
  invalidated: true,
  authority: '',
  profileService: '',
  expiredAt: -1,
  profiles: {},
  id: '',
  username: '',
})
