import { InternalError } from '../exceptions/AnyError.ts'

/**
 * A server refuses, or something else has answered in its place, such as the sign-in page of a network. By the address and
 * the status, pages tell the user what to do about it.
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

/** The text that an answer holds, unless it is a whole page, such as the one on which a network wants a sign-in. */
export async function readText(response: Response, url: string): Promise<string> {
  const text = await response.text()
  if (response.ok && !/^\s*<(!doctype|html)\b/i.test(text)) return text
  throw new AnswerError(`Failed to load ${url}`, url, response.status)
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
