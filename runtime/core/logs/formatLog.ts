import { format, inspect } from 'node:util'
import { Exception } from '#shared/exceptions/Exception'
import { getPublicFields } from '../errors/getPublicFields.ts'
import { maskSecrets } from './maskSecrets.ts'

/** The text of a message with its arguments in place of "%o" and the like, or after it. */
export function formatLogMessage(message: unknown, args: unknown[]): string {
  return maskSecrets(format(...[message, ...args].map(toPrintable)))
}

/** The text of an error with the errors that caused it; for a group of errors, the texts of its members. */
export function getMessageFromError(error: unknown): string {
  return maskSecrets(describe(error))
}

/** An error that is printed like any other object would show all that it carries. */
const toPrintable = (value: unknown) => (value instanceof Error ? { [inspect.custom]: () => describe(value) } : value)

function describe(error: unknown): string {
  if (!(error instanceof Error)) return inspect(error)
  const text = error instanceof AggregateError ? error.errors.map(describe).join('\n') : describeOne(error)
  return error.cause instanceof Error ? `${text}\nCaused by: ${describe(error.cause)}` : text
}

function describeOne(error: Error): string {
  const fields = JSON.stringify(getPublicFields(error))
  if (error instanceof Exception && !error.message) error.message = fields
  const stack = error.stack ?? error.message
  // The stack keeps the message that the error had when it was first printed.
  const text = stack.includes(error.message) ? stack : `${error.name}: ${error.message}\n${stack}`
  return fields === '{}' || text.includes(fields) ? text : `${text}\n    ${fields}`
}
