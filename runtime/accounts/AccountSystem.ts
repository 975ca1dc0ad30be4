import type { GameProfileAndTexture, UserProfile } from '#shared/accounts/UserProfile'
import type { AuthorityMetadata, LoginOptions, RefreshUserOptions, UploadSkinOptions } from '#shared/services/UserService'

/** One way of signing in. It keeps the access tokens itself, in the `UserTokenStorage`. */
export interface AccountSystem {
  /** Whom it can sign players in with. */
  getSupporetedAuthorityMetadata(): AuthorityMetadata[]
  login(options: LoginOptions, signal: AbortSignal): Promise<UserProfile>
  /**
   * Renews what the account's authority says of it. The given record is the one that pages follow: it is not changed.
   * @returns the new record, `invalidated` when the player has to sign in again
   */
  refresh(user: Readonly<UserProfile>, signal: AbortSignal, options: RefreshUserOptions): Promise<UserProfile>
  /**
   * Changes how a player of the account looks.
   * @returns the new record, `invalidated` when the player has to sign in again before anything can be changed
   */
  setSkin(user: Readonly<UserProfile>, profile: GameProfileAndTexture, options: UploadSkinOptions): Promise<UserProfile>
}
