import { AnyError } from '#shared/exceptions/AnyError'

/** The player chose another account in the browser than the one that was to be renewed. */
export class OtherAccountError extends AnyError {
  constructor(username: string) {
    super('OtherAccountError', `You have signed in with another account than ${username}. To use both, add it as a new account.`)
  }
}
