import { InternalError } from '#shared/exceptions/AnyError'

/** The player has to sign in again: whoever vouches for them says no. Every other failure is trouble, which passes. */
export class SignInEndedError extends InternalError {}

/**
 * Whether an answer says no to the player.
 * @param isOwn whether the service wrote it: networks refuse, too, with pages of their own
 */
export const isRefusal = (status: number, isOwn: boolean) => isOwn && [400, 401, 403].includes(status)
