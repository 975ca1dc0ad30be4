import { AnyError } from '#shared/exceptions/AnyError'

/** Converts the record of an error from a worker thread back to an `Error`, with all its fields. A list becomes one error. */
export function toError(failure: unknown): Error {
  if (failure instanceof Error) return failure
  if (Array.isArray(failure)) return new AggregateError(failure.map(toError))
  const { name = 'Error', message = String(failure), stack, ...fields } = { ...(failure as Partial<Error>) }
  return Object.assign(new AnyError(name, message), fields, stack ? { stack } : {})
}
