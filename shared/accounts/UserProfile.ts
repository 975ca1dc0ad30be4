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
  /** The player's name in the game. */
  name: string
}

/** A player as the game knows them, with skin and cape. */
export interface GameProfileAndTexture extends GameProfile {
  textures: GameProfileTextures
  /** What the server lets the player upload; both when absent. */
  uploadable?: ('cape' | 'skin')[]
  /** Of Microsoft accounts. */
  skins?: MicrosoftSkin[]
  /** Of Microsoft accounts. */
  capes?: MicrosoftCape[]
  properties?: Record<string, string>
  /** The account that owns the profile. */
  userId?: string
  createdAt?: number
  legacyProfile?: boolean
  suspended?: boolean
  paid?: boolean
  migrated?: boolean
  legacy?: boolean
}

/** An account that a player signed in with. Its tokens are kept elsewhere. */
export interface UserProfile {
  /** Always an address, so that ids of different authorities cannot meet; see `normalizeUserId`. */
  id: string
  /** The login name, usually an e-mail address. */
  username: string
  /** See `authorities.ts`; absent in the oldest files, which have `authService`. */
  authority: string
  authService?: string
  /** The player must sign in again. */
  invalidated: boolean
  /** When the access token ends, in milliseconds since 1970. */
  expiredAt: number
  profiles: Record<string, GameProfileAndTexture>
  /** The id of the game profile in use. */
  selectedProfile: string
  avatar?: string
  /** The account id of an OpenID login. */
  homeAccountId?: string
}

/** Stands in for the game profile of an account that has none. */
export const EMPTY_GAME_PROFILE: Readonly<GameProfileAndTexture> = Object.freeze({
  id: '',
  name: '',
  textures: { SKIN: { url: '' } },
})

/** Stands for "nobody is signed in". */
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
