import { AnyError } from '#shared/exceptions/AnyError'

/** The player chose another account in the browser than the one that was to be renewed. */
export const OtherAccountError = AnyError.make('OtherAccountError')
