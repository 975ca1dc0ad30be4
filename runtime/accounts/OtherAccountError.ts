import { AnyError } from '#shared/exceptions/AnyError'

/** The user has signed in with another account than the one that had to be renewed. */
export const OtherAccountError = AnyError.make('OtherAccountError')
