import { InternalError } from '#shared/exceptions/AnyError'
import { isRefusal } from '../SignInEndedError.ts'

/** An authentication server has refused a request, or sent an invalid answer. */
export class YggdrasilError extends InternalError {
  /** The authentication server's name for the error, such as "ForbiddenOperationException". */
  readonly error?: string
  /** The authentication server's message for the user. */
  readonly errorMessage?: string
  /** Whether the authentication server refuses the user. Otherwise, it is failing, or something else has answered. */
  readonly isRefusal: boolean

  /**
   * @param answer JSON of the answer, if the authentication server itself has sent it
   * @param url URL of the server, if something else has answered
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
