import { InternalError } from '#shared/exceptions/AnyError'

/** The user has to sign in to the account again. After any other error, the account is still valid. */
export class SignInEndedError extends InternalError {}

/**
 * Whether a sign-in service's answer refuses the user.
 * @param isOwn whether the service itself has answered: some networks block requests with pages of their own
 */
export const isRefusal = (status: number, isOwn: boolean) => isOwn && [400, 401, 403].includes(status)
