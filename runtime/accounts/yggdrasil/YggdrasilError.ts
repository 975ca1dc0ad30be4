/** An authentication server refused a request, or answered with something else than it should. */
export class YggdrasilError extends Error {
  override name = 'YggdrasilError'
  /** The server's name for the failure, such as "ForbiddenOperationException". */
  readonly error?: string
  /** What the server says to the player. */
  readonly errorMessage?: string

  constructor(
    readonly statusCode: number,
    message: string,
    { error, errorMessage, cause }: { error?: string; errorMessage?: string; cause?: unknown } = {},
  ) {
    super(message, { cause })
    this.error = error
    this.errorMessage = errorMessage
  }

  /** Whether the server says no to this player. Otherwise it is in trouble, or is none. */
  get isRefusal(): boolean {
    return isRefusal(this.statusCode)
  }
}

/** Whether an answer with this status says no to the player. */
export const isRefusal = (status?: number) => status === 400 || status === 401 || status === 403
