import type { GameProfile, GameProfileAndTexture, UserProfile } from '#shared/accounts/UserProfile'
import type {
  AuthorityMetadata,
  LoginOptions,
  RefreshUserOptions,
  UploadSkinOptions,
  UserServiceEvents,
} from '#shared/services/UserService'

/** Tells windows how far a sign-in is. */
export type Announce = <Event extends keyof UserServiceEvents>(event: Event, ...args: UserServiceEvents[Event]) => unknown

/** One way of signing in. It keeps the access tokens itself, in the `UserTokenStorage`. */
export interface AccountSystem {
  /** Whom it can sign players in with. */
  getSupporetedAuthorityMetadata(): AuthorityMetadata[]
  login(options: LoginOptions, signal: AbortSignal, announce: Announce): Promise<UserProfile>
  /**
   * Renews what the account's authority says of it. The given record is the one that pages follow: it is not changed.
   * Fails with a `SignInEndedError` when the player has to sign in again. After any other failure, the account is as good
   * as before.
   */
  refresh(user: Readonly<UserProfile>, signal: AbortSignal, options: RefreshUserOptions, announce: Announce): Promise<UserProfile>
  /** Changes how a player of the account looks. Fails as `refresh` does. */
  setSkin(user: Readonly<UserProfile>, profile: GameProfileAndTexture, options: UploadSkinOptions): Promise<UserProfile>
  /**
   * Lets another player of the account join games. Fails with a `SignInEndedError` when the server wants the password for
   * it; the one of before can still play then. Absent where accounts have one player.
   */
  choosePlayer?(user: Readonly<UserProfile>, player: GameProfile): Promise<void>
  /** Throws away what would sign the player in again without asking, beyond the access token. */
  forget(user: Readonly<UserProfile>): Promise<void>
}
