/**
 * A server refuses, or something else has answered in its place, such as the sign-in page of a network. By the address and
 * the status, pages tell the user what to do about it.
 */
export class AnswerError extends Error {
  override name = 'AnswerError'

  constructor(message: string, readonly url: string, readonly statusCode: number) {
    super(message)
  }
}

/**
 * The record that an answer holds.
 * @param url what was asked: the answer may come from another address
 */
export async function readJson<Answer>(response: Response, url: string, message = `Failed to load ${url}`): Promise<Answer> {
  const text = await response.text()
  try {
    if (response.ok) return JSON.parse(text)
  } catch {
    // It is no record.
  }
  throw new AnswerError(message, url, response.status)
}
