import { AnyError } from '#shared/exceptions/AnyError'

/** Makes an error again of the record that a worker thread sent in its place, with all of its fields. */
export function toError(failure: unknown): Error {
  if (failure instanceof Error) return failure
  const { name = 'Error', message = String(failure), stack, ...fields } = { ...(failure as Partial<Error>) }
  return Object.assign(new AnyError(name, message), fields, stack ? { stack } : {})
}
