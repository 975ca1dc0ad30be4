import type { GameProfile, GameProfileAndTexture, UserProfile } from '#shared/accounts/UserProfile'
import type { AuthorityMetadata, LoginOptions, RefreshUserOptions, UploadSkinOptions, UserServiceEvents } from '#shared/services/UserService'

/** Tells windows how far a sign-in is. */
export type Announce = <Event extends keyof UserServiceEvents>(event: Event, ...args: UserServiceEvents[Event]) => unknown

/** What a player has signed in to. */
export interface SignIn {
  user: UserProfile
  /**
   * Stores what the account plays with, and what renews it; absent when that is stored already. Called together with the
   * change of the account's record: a sign-in without an account would let in whoever types its name.
   */
  keep?(): Promise<unknown>
}

/** One way of signing in. It keeps the access tokens itself, in the `UserTokenStorage`. */
export interface AccountSystem {
  /** Whom it can sign players in with. */
  getSupporetedAuthorityMetadata(): AuthorityMetadata[]
  /** @param isKnown whether there is an account of this name, whose sign-in may do */
  login(options: LoginOptions, signal: AbortSignal, announce: Announce, isKnown: boolean): Promise<SignIn>
  /**
   * Renews what the account's authority says of it, without the player. The given record is the one that pages follow: it
   * is not changed. Fails with a `SignInEndedError` when the player has to sign in again. After any other failure, the
   * account is as good as before.
   */
  refresh(user: Readonly<UserProfile>, signal: AbortSignal, options: RefreshUserOptions): Promise<SignIn>
  /** Lets the player sign in again in a browser. Fails as `refresh` does, also where that takes a password. */
  signInAgain(user: Readonly<UserProfile>, signal: AbortSignal, announce: Announce): Promise<SignIn>
  /** Changes how a player of the account looks, which has just been refreshed. */
  setSkin(user: Readonly<UserProfile>, profile: GameProfileAndTexture, options: UploadSkinOptions): Promise<UserProfile>
  /**
   * Lets another player of the account join games. Fails with a `SignInEndedError` when the server wants the password for
   * it; the one of before can still play then. Absent where accounts have one player.
   */
  choosePlayer?(user: Readonly<UserProfile>, player: GameProfile): Promise<void>
  /** Throws away what would sign the player in again without asking, beyond the access token. */
  forget(user: Readonly<UserProfile>): Promise<void>
}
