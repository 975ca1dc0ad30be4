import { EventEmitter } from 'node:events'

export interface Logger {
  log(message: unknown, ...args: unknown[]): void
  warn(message: unknown, ...args: unknown[]): void
  /** @param scope names the source of the error when it is not the logger's own tag */
  error(error: Error, scope?: string): void
}

/** Log records by kind, each with its destination file and tag. */
interface LogRecords {
  info: [destination: string, tag: string, message: unknown, ...args: unknown[]]
  warn: [destination: string, tag: string, message: unknown, ...args: unknown[]]
  failure: [destination: string, tag: string, error: Error]
}

/** Carries the log records of the whole program. Those that nobody listens to yet are kept for the log files. */
export class LogEmitter extends EventEmitter<LogRecords> {
  #backlog?: (() => void)[] = []

  record<Kind extends keyof LogRecords>(kind: Kind, ...args: LogRecords[Kind]) {
    const send = (): boolean => (this.emit as (...all: unknown[]) => boolean).call(this, kind, ...args)
    if (!send()) this.#backlog?.push(send)
  }

  /** Sends what was kept, and keeps nothing from now on. */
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
