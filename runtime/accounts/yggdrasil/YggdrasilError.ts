import { InternalError } from '#shared/exceptions/AnyError'
import { isRefusal } from '../SignInEndedError.ts'

/** An authentication server refused a request, or answered with something else than it should. */
export class YggdrasilError extends InternalError {
  /** The server's name for the failure, such as "ForbiddenOperationException". */
  readonly error?: string
  /** What the server says to the player. */
  readonly errorMessage?: string
  /** Whether the server says no to this player. Otherwise it is in trouble, or is none. */
  readonly isRefusal: boolean

  /**
   * @param answer the server's record, if it is one that answered
   * @param url who was asked, when something else has answered
   */
  constructor(
    readonly statusCode: number,
    message: string,
    answer?: { error?: string; errorMessage?: string },
    readonly url?: string,
  ) {
    super('YggdrasilError', message)
    this.error = answer?.error
    this.errorMessage = answer?.errorMessage
    this.isRefusal = isRefusal(statusCode, !!answer)
  }
}
