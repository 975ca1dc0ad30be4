import type { UserProfile } from '../accounts/UserProfile.ts'
import type { AuthlibInjectorApiProfile } from '../accounts/YggdrasilApi.ts'
import type { SharedState } from '../state/StateClass.ts'
import type { UserState } from '../state/UserState.ts'

type LoginFlow = 'device-code' | 'grant-code' | 'password'

export interface AuthorityMetadata {
  authority: string
  flow: LoginFlow[]
  /** Whether the user name has to be an e-mail address. */
  emailOnly?: boolean
  kind: 'builtin' | 'yggdrasil'
  /** The authentication server's description of itself. */
  authlibInjector?: AuthlibInjectorApiProfile
  favicon?: string
}

export interface LoginOptions {
  username: string
  password?: string
  authority: string
  /** `mode` "device": sign in on another device. `code`: from a sign-in in the browser. `uuid`: id of the account's player. */
  properties?: { mode?: string; code?: string; uuid?: string }
}

export interface RefreshUserOptions {
  /** Whether to fail instead of asking the user to sign in again. */
  silent?: boolean
  /** Whether to ask the server first if the access token is still valid. */
  validate?: boolean
  /** Whether to renew the access token even if it seems valid. */
  force?: boolean
}

export interface UploadSkinOptions {
  userId: string
  /** Id of the game profile to change. By default the selected one. */
  gameProfileId?: string
  /** New skin of the player. Null removes the skin, undefined keeps it. */
  skin?: { url: string; slim: boolean } | null
  /** Id of the player's new cape. "" hides the cape, undefined keeps it. */
  cape?: string
}

export interface UserServiceMethods {
  getUserState(): Promise<SharedState<UserState>>
  login(options: LoginOptions): Promise<UserProfile>
  abortLogin(): Promise<void>
  /** Renews the access token of an account if it is no longer valid. Fails with a `UserException` if the user has to sign in again. */
  refreshUser(userId: string, options?: RefreshUserOptions): Promise<void>
  abortRefresh(): Promise<void>
  removeUser(user: UserProfile): Promise<void>
  removeUserGameProfile(user: UserProfile, gameProfileId: string): Promise<void>
  /** Selects another player of the account. Like `refreshUser`, fails if the user has to sign in again. */
  selectUserGameProfile(user: UserProfile, gameProfileId: string): Promise<void>

  uploadSkin(options: UploadSkinOptions): Promise<void>
  saveSkin(options: { url: string; path: string }): Promise<void>

  /** Returns the services for signing in, in the order in which pages list them. */
  getSupportedAuthorityMetadata(): Promise<AuthorityMetadata[]>
  /**
   * Adds an authentication server.
   * @param url URL of the server, or of its website
   */
  addYggdrasilService(url: string): Promise<void>
  removeYggdrasilService(url: string): Promise<void>

  hasModrinthToken(): Promise<boolean>
  /**
   * Signs the user in to Modrinth.
   * @param invalidate whether to sign in again even if there is a token
   */
  loginModrinth(invalidate?: boolean): Promise<void>
}

/** A code that the user enters on another device to sign in. */
interface DeviceCode {
  userCode: string
  verificationUri: string
  [field: string]: unknown
}

export interface UserServiceEvents {
  /** An authentication server was added. The value is its name. */
  'auth-profile-added': [name: string]
  /** The user started to sign in at this service. */
  'user-login': [authority: string]
  /** The user has to enter a code on a website to sign in. */
  'device-code': [code: DeviceCode]
  /** The browser was opened for a sign-in to Microsoft. */
  'microsoft-authorize-url': [url: string]
  /** The browser was opened for a sign-in to Modrinth. */
  'modrinth-authorize-url': [url: string]
}
