import { format, inspect } from 'node:util'
import { Exception } from '#shared/exceptions/Exception'
import { getPublicFields } from '../errors/getPublicFields.ts'
import { maskSecrets } from './maskSecrets.ts'

/** Formats a message: its arguments replace "%o" and similar placeholders, or are appended. */
export function formatLogMessage(message: unknown, args: unknown[]): string {
  return maskSecrets(format(...[message, ...args].map(toPrintable)))
}

/** Text of an error and its causes; for a group of errors, the texts of its members. */
export function getMessageFromError(error: unknown): string {
  return maskSecrets(describe(error))
}

/** Node would print an error with all its fields, some of which may be secret. */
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
  // `stack` contains the message from when it was first read. The message may have changed since.
  const text = stack.includes(error.message) ? stack : `${error.name}: ${error.message}\n${stack}`
  return fields === '{}' || text.includes(fields) ? text : `${text}\n    ${fields}`
}
