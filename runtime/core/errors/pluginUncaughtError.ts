import type { LauncherApp } from '../LauncherApp.ts'

/** Keeps the program running when something fails that nobody waits for, and logs it under a telling name. */
export function pluginUncaughtError(app: LauncherApp) {
  const logger = app.getLogger('App')
  const report = (kind: string) => (error: unknown) => {
    logger.warn(`Uncaught ${kind}`)
    decorateError(error)
    if (shouldLog(error)) logger.error(error)
  }
  process.on('uncaughtException', report('Exception'))
  process.on('unhandledRejection', report('Rejection'))
}

/** Part of the message of every error that the runtime itself is to blame for, or a wrong use of its internals. */
const RUNTIME_FAULT = 'a bug in Node.js'

const namesBySystemCall: Record<string, string> = { getaddrinfo: 'DNSLookupError' }
const namesByCode: Record<string, string> = {
  ECONNRESET: 'ConnectionResetError',
  ECONNREFUSED: 'ConnectionRefusedError',
  ECONNABORTED: 'ConnectionAbortedError',
  ETIMEDOUT: 'ConnectionTimeoutError',
}

/** Gives system errors, which are all just named "Error", a name that tells them apart. */
export function decorateError<Value>(error: Value): Value {
  if (!(error instanceof Error)) return error
  if (error instanceof AggregateError) error.errors.forEach(decorateError)
  const { code, errno, syscall } = error as NodeJS.ErrnoException
  if (error.name === 'Error' && typeof errno === 'number' && typeof code === 'string') {
    const isClosedWatcher = syscall === 'watch' && code === 'ECANCELED'
    error.name = namesBySystemCall[syscall ?? ''] ?? namesByCode[code] ?? (isClosedWatcher ? 'WatchCanceledError' : error.name)
  }
  if (error.message.includes(RUNTIME_FAULT)) error.name = 'NodeInternalError'
  return error
}

/** A folder watcher that is closed while it looks at something fails for no reason that matters. */
export function shouldLog(error: unknown): error is Error {
  return error instanceof Error && error.name !== 'WatchCanceledError'
}
