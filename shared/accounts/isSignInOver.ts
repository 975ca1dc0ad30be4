import { isExceptionOf, UserException } from '../exceptions/Exception.ts'

/** Whether a refresh of an account failed since the player has to sign in again. Any other failure passes. */
export const isSignInOver = (error: unknown): boolean => isExceptionOf(UserException, error) && error.exception.type === 'userAccessTokenExpired'
