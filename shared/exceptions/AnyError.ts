import { Exception } from './Exception.ts'

/**
 * An error that players can meet. Pages tell it by the text that `locales/` has under `errors` and its name; its properties
 * fill that text. The linter asks for one (`scripts/lint/explainedErrors.js`).
 */
export class AnyError extends Error {
  constructor(name: string, message?: string, options?: ErrorOptions, properties?: object) {
    super(message, options)
    this.name = name
    Object.assign(this, properties)
  }

  /** An error kind whose errors always carry the given name. */
  static make(name: string) {
    return class extends AnyError {
      constructor(message?: string, options?: ErrorOptions, properties?: object) {
        super(name, message, options, properties)
      }
    }
  }
}

/**
 * An error whose name says nothing to players. Pages tell what lies behind it, if that is known: how a server has answered,
 * or what has failed before. All else is a bug, or so rare that its message, in English, is enough.
 */
export class InternalError extends AnyError {
  /** What pages may know of the cause. An error of the system can hold a whole command line, with the player's token. */
  readonly origin?: unknown

  constructor(name: string, message?: string, options?: ErrorOptions, properties?: object) {
    super(name, message, options, properties)
    const { cause } = options ?? {}
    const { code } = Object(cause) as { code?: string }
    if (cause instanceof AnyError || cause instanceof Exception) this.origin = cause
    else if (code) this.origin = { code }
  }
}
