/** A failure that the page can explain better than the original error. */
export class ExplainedFailure extends Error {
  /**
   * @param key key of the translated explanation
   * @param values values for the placeholders of the translation
   * @param page URL of a website where the user can go on
   */
  constructor(
    readonly key: string,
    readonly values: Record<string, unknown>,
    readonly page?: string,
  ) {
    super(key)
  }
}
