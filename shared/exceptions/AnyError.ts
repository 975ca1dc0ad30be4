/** A plain error that is told apart by its name and may carry further fields. */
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
