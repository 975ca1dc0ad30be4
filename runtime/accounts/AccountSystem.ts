import type { GameProfile, GameProfileAndTexture, UserProfile } from '#shared/accounts/UserProfile'
import type { AuthorityMetadata, LoginOptions, RefreshUserOptions, UploadSkinOptions, UserServiceEvents } from '#shared/services/UserService'

/** Sends an event about a running sign-in to the windows. */
export type Announce = <Event extends keyof UserServiceEvents>(event: Event, ...args: UserServiceEvents[Event]) => unknown

export interface SignIn {
  user: UserProfile
  /**
   * Stores the account's tokens; absent if they are stored already. Called together with the change of the account's record: with
   * tokens but no record, anybody who types the account's name would be signed in.
   */
  keep?(): Promise<unknown>
}

/** One way of signing in, such as with a Microsoft account. Stores the access tokens in the `UserTokenStorage`. */
export interface AccountSystem {
  /** The services at which users can sign in. */
  getSupporetedAuthorityMetadata(): AuthorityMetadata[]
  /** @param isKnown whether there is an account of this name already, so that a stored sign-in can be used */
  login(options: LoginOptions, signal: AbortSignal, announce: Announce, isKnown: boolean): Promise<SignIn>
  /**
   * Renews the account without the user. Does not change the given record, which pages follow. Rejects with a `SignInEndedError`
   * if the user has to sign in again. After any other error, the account is still valid.
   */
  refresh(user: Readonly<UserProfile>, signal: AbortSignal, options: RefreshUserOptions): Promise<SignIn>
  /** Lets the user sign in to this account again in a browser. Rejects like `refresh`, also if the service wants a password. */
  signInAgain(user: Readonly<UserProfile>, signal: AbortSignal, announce: Announce): Promise<SignIn>
  /** Changes the skin or cape of a game profile. The account has to be refreshed before. */
  setSkin(user: Readonly<UserProfile>, profile: GameProfileAndTexture, options: UploadSkinOptions): Promise<UserProfile>
  /**
   * Lets the account join games with another of its game profiles. Rejects with a `SignInEndedError` if the server wants the
   * password for that; the previous profile can still play. Absent where accounts have only one.
   */
  choosePlayer?(user: Readonly<UserProfile>, player: GameProfile): Promise<void>
  /** Deletes the tokens that could sign the user in again without asking. The caller deletes the access token. */
  forget(user: Readonly<UserProfile>): Promise<void>
}
