import { maskSecrets } from '../logs/maskSecrets.ts'

/** An error as it crosses to a page or out of a worker thread: its own fields and what every error has. */
export interface SerializedError {
  name?: string
  message?: string
  stack?: string
  [field: string]: unknown
}

type ErrorLike = Error & { errors?: unknown; exception?: unknown }

/**
 * Makes a plain record of whatever was thrown; a group of several errors becomes a list of records. Pages show messages, and
 * those of the system can hold a command line with the player's token, or an address with a password. The message of an
 * exception is written for pages, such as by a server that refuses a sign-in, and stays as it is.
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

/** Errors that come from a worker thread are records already. */
function isErrorLike(value: unknown): value is ErrorLike {
  return value instanceof Error || (typeof value === 'object' && typeof (value as ErrorLike).message === 'string')
}

/** What the error carries beyond the usual, as far as it is plain data. */
function getOwnFields(error: Error): Record<string, unknown> {
  try {
    return JSON.parse(JSON.stringify(error))
  } catch {
    return {}
  }
}
