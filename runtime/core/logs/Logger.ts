import { EventEmitter } from 'node:events'

export interface Logger {
  log(message: unknown, ...args: unknown[]): void
  warn(message: unknown, ...args: unknown[]): void
  /** @param scope source of the error, if it differs from the logger's tag */
  error(error: Error, scope?: string): void
}

/** Log records by kind. `destination` is the name of the log file. */
interface LogRecords {
  info: [destination: string, tag: string, message: unknown, ...args: unknown[]]
  warn: [destination: string, tag: string, message: unknown, ...args: unknown[]]
  failure: [destination: string, tag: string, error: Error]
}

/** Passes on all log records of the main process. Collects them until `release`, if there is no listener yet. */
export class LogEmitter extends EventEmitter<LogRecords> {
  #backlog?: (() => void)[] = []

  record<Kind extends keyof LogRecords>(kind: Kind, ...args: LogRecords[Kind]) {
    const send = (): boolean => (this.emit as (...all: unknown[]) => boolean).call(this, kind, ...args)
    if (!send()) this.#backlog?.push(send)
  }

  release() {
    const backlog = this.#backlog ?? []
    this.#backlog = undefined
    for (const send of backlog) send()
  }
}

export function createLogger(emitter: LogEmitter, tag: string, destination: string): Logger {
  return {
    log: (message, ...args) => emitter.record('info', destination, tag, message, ...args),
    warn: (message, ...args) => emitter.record('warn', destination, tag, message, ...args),
    error: (error, scope) => emitter.record('failure', destination, scope || tag, error),
  }
}
