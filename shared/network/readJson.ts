import { InternalError } from '../exceptions/AnyError.ts'

/**
 * A server answered with an error, or something else answered in its place, such as a network's sign-in page. Pages choose their
 * advice to the user by `url` and `statusCode`.
 */
export class AnswerError extends InternalError {
  constructor(
    message: string,
    readonly url: string,
    readonly statusCode: number,
  ) {
    super('AnswerError', message)
  }
}

/** Returns the text of an answer. Fails if the answer is an HTML page, such as a network's sign-in page. */
export async function readText(response: Response, url: string): Promise<string> {
  const text = await response.text()
  if (response.ok && !/^\s*<(!doctype|html)\b/i.test(text)) return text
  throw new AnswerError(`Failed to load ${url}`, url, response.status)
}

/**
 * Parses the JSON of an answer.
 * @param url URL of the request, for the error. After a redirect, `response.url` is another one
 */
export async function readJson<Answer>(response: Response, url: string, message = `Failed to load ${url}`): Promise<Answer> {
  const text = await response.text()
  try {
    if (response.ok) return JSON.parse(text)
  } catch {
    // The answer is not JSON. The error below reports it.
  }
  throw new AnswerError(message, url, response.status)
}
