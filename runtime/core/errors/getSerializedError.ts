/** An error as it crosses to a page or out of a worker thread: its own fields and what every error has. */
export interface SerializedError {
  name?: string
  message?: string
  stack?: string
  [field: string]: unknown
}

type ErrorLike = Error & { errors?: unknown }

/** Makes a plain record of whatever was thrown; a group of several errors becomes a list of records. */
export async function getSerializedError(value: unknown): Promise<SerializedError | SerializedError[]> {
  if (value === undefined || value === null) return {}
  if (!isErrorLike(value)) return { message: String(value) }
  if (value.name === 'AggregateError' && Array.isArray(value.errors)) {
    const records = await Promise.all(value.errors.map(getSerializedError))
    return records.length === 1 ? records[0] : records.flat()
  }
  return { ...getOwnFields(value), message: value.message, stack: value.stack, name: value.name }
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
