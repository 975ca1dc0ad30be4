import { Exception } from './Exception.ts'

/**
 * An error that users can see. Pages show the text under `errors` in `locales/` that has the error's name, filled with the
 * error's properties. `scripts/lint/explainedErrors.js` checks that there is such a text.
 */
export class AnyError extends Error {
  constructor(name: string, message?: string, options?: ErrorOptions, properties?: object) {
    super(message, options)
    this.name = name
    Object.assign(this, properties)
  }

  static make(name: string) {
    return class extends AnyError {
      constructor(message?: string, options?: ErrorOptions, properties?: object) {
        super(name, message, options, properties)
      }
    }
  }
}

/**
 * An error whose name means nothing to users. Pages explain its origin instead, such as a server's answer or an earlier error.
 * Without a known origin, they show the message in English.
 */
export class InternalError extends AnyError {
  /** The part of the error's cause that pages may see. A system error as a whole can hold a command line with the player's token. */
  readonly origin?: unknown

  constructor(name: string, message?: string, options?: ErrorOptions, properties?: object) {
    super(name, message, options, properties)
    const { cause } = options ?? {}
    const { code } = Object(cause) as { code?: string }
    if (cause instanceof AnyError || cause instanceof Exception) this.origin = cause
    else if (code) this.origin = { code }
  }
}
