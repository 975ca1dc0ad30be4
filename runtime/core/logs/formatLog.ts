import { format, inspect } from 'node:util'
import { Exception } from '#shared/exceptions/Exception'
import { filterSensitiveData } from './filterSensitiveData.ts'
import { maskSecrets } from './maskSecrets.ts'

/** The text of a message with its arguments in place of "%o" and the like, or after it. */
export function formatLogMessage(message: unknown, args: unknown[]): string {
  return maskSecrets(format(message, ...args.map(filterSensitiveData)))
}

/** The text of an error with the errors that caused it; for a group of errors, the texts of its members. */
export function getMessageFromError(error: unknown): string {
  return maskSecrets(describe(error))
}

function describe(error: unknown): string {
  if (!(error instanceof Error)) return inspect(error)
  const text = error instanceof AggregateError ? error.errors.map(describe).join('\n') : describeOne(error)
  return error.cause instanceof Error ? `${text}\nCaused by: ${describe(error.cause)}` : text
}

function describeOne(error: Error): string {
  if (error instanceof Exception && !error.message) error.message = JSON.stringify(error.exception)
  const text = error.stack ?? error.message
  // The stack keeps the message that the error had when it was first printed.
  return text.includes(error.message) ? text : `${error.name}: ${error.message}\n${text}`
}
