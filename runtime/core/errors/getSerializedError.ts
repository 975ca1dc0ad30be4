import { maskSecrets } from '../logs/maskSecrets.ts'

/** An error as a plain record, for pages and other threads. */
export interface SerializedError {
  name?: string
  message?: string
  stack?: string
  [field: string]: unknown
}

type ErrorLike = Error & { errors?: unknown; exception?: unknown }

/**
 * Converts any thrown value to a plain record, and a group of errors to a list of records. Masks secrets, since pages show the
 * messages: errors of the system can contain a command line with the user's token, or a URL with a password. Messages of an
 * `Exception` are written for users and stay as they are.
 */
export async function getSerializedError(value: unknown): Promise<SerializedError | SerializedError[]> {
  if (value === undefined || value === null) return {}
  if (!isErrorLike(value)) return { message: maskSecrets(String(value)) }
  if (value.name === 'AggregateError' && Array.isArray(value.errors)) {
    const records = await Promise.all(value.errors.map(getSerializedError))
    return records.length === 1 ? records[0] : records.flat()
  }
  const { name, message, stack, exception } = value
  return { ...getOwnFields(value), message: exception ? message : maskSecrets(message), stack: stack && maskSecrets(stack), name }
}

/** Whether a value is an error. Errors from worker threads are plain records. */
function isErrorLike(value: unknown): value is ErrorLike {
  return value instanceof Error || (typeof value === 'object' && typeof (value as ErrorLike).message === 'string')
}

/** The error's own fields, as far as JSON can represent them. */
function getOwnFields(error: Error): Record<string, unknown> {
  try {
    return JSON.parse(JSON.stringify(error))
  } catch {
    return {}
  }
}
