/** A failure of which a page knows more than the error says. */
export class ExplainedFailure extends Error {
  /**
   * @param key of the text that explains it
   * @param page the address of a page where the user gets further
   */
  constructor(
    readonly key: string,
    readonly values: Record<string, unknown>,
    readonly page?: string,
  ) {
    super(key)
  }
}
