import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import { InternalError } from '#shared/exceptions/AnyError'
import { LaunchException } from '#shared/exceptions/Exception'
import { isSystemError } from '../../files/presence.ts'
import { launch, launchServer } from './launch.ts'
import type { LaunchPayload } from './LaunchMiddleware.ts'

/** Timeout for the "error" event of a process that did not start, in ms. */
const ERROR_TIMEOUT = 1000

/** Starts a game or a server. If that fails, throws an error that a page can explain to the user. */
export async function startProcess(payload: LaunchPayload): Promise<ChildProcess> {
  const { javaPath } = payload.options
  let error: unknown
  try {
    const process = await (payload.side === 'client' ? launch(payload.options) : launchServer(payload.options))
    if (process.pid !== undefined) return process
    ;[error] = await Promise.race([once(process, 'error'), sleep(ERROR_TIMEOUT, [], { ref: false })])
  } catch (thrown) {
    error = thrown
  }

  if (!error) throw new LaunchException({ type: 'launchSpawnProcessFailed' })
  const [program] = payload.options.prependCommand ?? []
  if (program && error instanceof Error && (error as NodeJS.ErrnoException).syscall?.startsWith('spawn')) {
    throw new LaunchException({ type: 'launchPrependCommandFailed', program, error: error.message }, undefined, { cause: error })
  }
  if (isSystemError(error, 'EPERM', 'EACCES')) {
    throw new LaunchException({ type: 'launchJavaNoPermission', javaPath }, 'Fail to spawn process', { cause: error })
  }
  if (isSystemError(error, 'ENOENT') && error.syscall?.startsWith('spawn')) {
    throw new LaunchException({ type: 'launchInvalidJavaPath', javaPath }, `${javaPath}; ${error.path}`, { cause: error })
  }
  if (!(error instanceof Error) || error.name !== 'Error') throw error
  // The system's own error is not passed on: it contains the whole command line, with the access token.
  throw new InternalError('LaunchSpawnProcessError', error.message, { cause: error })
}
