import type { EventEmitter } from 'node:events'

export interface Logger {
  log(message: unknown, ...args: unknown[]): void
  warn(message: unknown, ...args: unknown[]): void
  /** @param scope names the source of the error when it is not the logger's own tag */
  error(error: Error, scope?: string): void
}

/** The log records of the whole program, each with its destination file and tag. */
export type LogEmitter = EventEmitter<{
  info: [destination: string, tag: string, message: unknown, ...args: unknown[]]
  warn: [destination: string, tag: string, message: unknown, ...args: unknown[]]
  failure: [destination: string, tag: string, error: Error]
}>

export function createLogger(emitter: LogEmitter, tag: string, destination: string): Logger {
  return {
    log: (message, ...args) => void emitter.emit('info', destination, tag, message, ...args),
    warn: (message, ...args) => void emitter.emit('warn', destination, tag, message, ...args),
    error: (error, scope) => void emitter.emit('failure', destination, scope || tag, error),
  }
}
