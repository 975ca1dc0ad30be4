import type { LauncherApp } from '../LauncherApp.ts'

/** Logs uncaught errors, which would otherwise end the launcher. */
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

/** Text by which errors in Node's own code are recognised: Node adds it to their message. */
const RUNTIME_FAULT = 'a bug in Node.js'

const namesBySystemCall: Record<string, string> = { getaddrinfo: 'DNSLookupError' }
const namesByCode: Record<string, string> = {
  ECONNRESET: 'ConnectionResetError',
  ECONNREFUSED: 'ConnectionRefusedError',
  ECONNABORTED: 'ConnectionAbortedError',
  ETIMEDOUT: 'ConnectionTimeoutError',
}

/** Names system errors by their cause, for logs and telemetry. Node calls them all "Error". */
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

/** Whether to log an uncaught error. The one that closing a folder watcher can cause is harmless. */
export function shouldLog(error: unknown): error is Error {
  return error instanceof Error && error.name !== 'WatchCanceledError'
}
