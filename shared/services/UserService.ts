import type { UserProfile } from '../accounts/UserProfile.ts'
import type { AuthlibInjectorApiProfile } from '../accounts/YggdrasilApi.ts'
import type { SharedState } from '../state/StateClass.ts'
import type { UserState } from '../state/UserState.ts'

type LoginFlow = 'device-code' | 'grant-code' | 'password'

/** An authority that players can sign in with. */
export interface AuthorityMetadata {
  authority: string
  flow: LoginFlow[]
  /** Whether the login name must be an e-mail address. */
  emailOnly?: boolean
  kind: 'builtin' | 'yggdrasil'
  /** What an authentication server says of itself. */
  authlibInjector?: AuthlibInjectorApiProfile
  favicon?: string
}

export interface LoginOptions {
  username: string
  password?: string
  authority: string
  /** `mode` "device" asks for a code to enter elsewhere; `code` is one that the browser has brought already; `uuid` is the player of the account who is to play. */
  properties?: { mode?: string; code?: string; uuid?: string }
}

export interface RefreshUserOptions {
  /** Never ask the player to sign in again. */
  silent?: boolean
  /** Ask the server about the token first. */
  validate?: boolean
  /** Renew the token even if it looks valid. */
  force?: boolean
}

export interface UploadSkinOptions {
  userId: string
  /** The selected game profile when left out. */
  gameProfileId?: string
  /** Null takes the skin away; left out, it stays. */
  skin?: { url: string; slim: boolean } | null
  /** "" hides the cape; left out, it stays. */
  cape?: string
}

/** Keeps the accounts of the players and signs them in. */
export interface UserServiceMethods {
  getUserState(): Promise<SharedState<UserState>>
  login(options: LoginOptions): Promise<UserProfile>
  abortLogin(): Promise<void>
  /** Fails with a `UserException` when the player has to sign in again. */
  refreshUser(userId: string, options?: RefreshUserOptions): Promise<void>
  abortRefresh(): Promise<void>
  removeUser(user: UserProfile): Promise<void>
  removeUserGameProfile(user: UserProfile, gameProfileId: string): Promise<void>
  /** Lets another player of the account play. Fails as `refreshUser` does when that takes another sign-in. */
  selectUserGameProfile(user: UserProfile, gameProfileId: string): Promise<void>

  uploadSkin(options: UploadSkinOptions): Promise<void>
  /** Downloads a skin to a file. */
  saveSkin(options: { url: string; path: string }): Promise<void>

  /** Whom players can sign in with, in the order to offer. */
  getSupportedAuthorityMetadata(): Promise<AuthorityMetadata[]>
  /** @param url the address of an authentication server, or of its site */
  addYggdrasilService(url: string): Promise<void>
  removeYggdrasilService(url: string): Promise<void>

  hasModrinthToken(): Promise<boolean>
  /** @param invalidate whether to sign in again although there is a token */
  loginModrinth(invalidate?: boolean): Promise<void>
}

/** What a player must enter elsewhere to sign in. */
interface DeviceCode {
  userCode: string
  verificationUri: string
  [field: string]: unknown
}

export interface UserServiceEvents {
  /** An authentication server was added; tells its name. */
  'auth-profile-added': [name: string]
  /** A sign-in begins. */
  'user-login': [authority: string]
  /** The player must enter a code in a browser. */
  'device-code': [code: DeviceCode]
  /** The browser was opened for a Microsoft sign-in. */
  'microsoft-authorize-url': [url: string]
  /** The same for Modrinth. */
  'modrinth-authorize-url': [url: string]
}
