import { Exception } from './Exception.ts'

/**
 * An error that users can see. Pages show the text that `locales/` has under `errors` and the error's name, filled with the error's
 * properties. The linter checks that there is such a text (`scripts/lint/explainedErrors.js`).
 */
export class AnyError extends Error {
  constructor(name: string, message?: string, options?: ErrorOptions, properties?: object) {
    super(message, options)
    this.name = name
    Object.assign(this, properties)
  }

  /** Makes a class whose errors all have the given name. */
  static make(name: string) {
    return class extends AnyError {
      constructor(message?: string, options?: ErrorOptions, properties?: object) {
        super(name, message, options, properties)
      }
    }
  }
}

/**
 * An error whose name means nothing to users. Pages explain its origin in place of it, such as a server's answer or an earlier error.
 * Without a known origin, they show the message in English.
 */
export class InternalError extends AnyError {
  /** The part of the cause that pages may see. A system error as a whole can hold a command line with the player's token. */
  readonly origin?: unknown

  constructor(name: string, message?: string, options?: ErrorOptions, properties?: object) {
    super(name, message, options, properties)
    const { cause } = options ?? {}
    const { code } = Object(cause) as { code?: string }
    if (cause instanceof AnyError || cause instanceof Exception) this.origin = cause
    else if (code) this.origin = { code }
  }
}
