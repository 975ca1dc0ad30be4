import { isExceptionOf, UserException } from '../exceptions/Exception.ts'

/** Whether refreshing an account failed because the user has to sign in again. Any other failure is temporary. */
export const isSignInOver = (error: unknown): boolean => isExceptionOf(UserException, error) && error.exception.type === 'userAccessTokenExpired'
