import { UserException, type UserExceptions } from '#shared/exceptions/Exception'
import { getForeignAnswer } from '../getForeignAnswer.ts'
import { YggdrasilError } from './YggdrasilError.ts'

type LoginFailure = 'loginInternetNotConnected' | 'loginTimeout' | 'loginReset'

/** Reasons why a sign-in failed, by the error codes of the system and of the HTTP client. */
const networkFailures: Record<string, LoginFailure> = {
  ENOTFOUND: 'loginInternetNotConnected',
  EAI_AGAIN: 'loginInternetNotConnected',
  ENETUNREACH: 'loginInternetNotConnected',
  EHOSTUNREACH: 'loginInternetNotConnected',
  ECONNREFUSED: 'loginInternetNotConnected',
  UND_ERR_PRX_CONN: 'loginInternetNotConnected',
  // The proxy could not reach the server. A sign-in that the user ends has no such code.
  UND_ERR_ABORTED: 'loginInternetNotConnected',
  ETIMEDOUT: 'loginTimeout',
  UND_ERR_CONNECT_TIMEOUT: 'loginTimeout',
  UND_ERR_HEADERS_TIMEOUT: 'loginTimeout',
  UND_ERR_BODY_TIMEOUT: 'loginTimeout',
  ECONNRESET: 'loginReset',
  UND_ERR_SOCKET: 'loginReset',
}

export function createLoginException(error: unknown): UserException {
  const origin = getOrigin(error)
  const message = (error instanceof YggdrasilError && error.errorMessage) || origin.message
  return new UserException({ type: getType(error, origin), ...getForeignAnswer(error) } as UserExceptions, message, { cause: error })
}

/** Returns the innermost cause of a failed sign-in: the other errors only say that the request has failed. */
function getOrigin(error: unknown): NodeJS.ErrnoException {
  return error instanceof Error && error.cause instanceof Error ? getOrigin(error.cause) : (error as Error)
}

function getType(error: unknown, { code = '' }: NodeJS.ErrnoException): string {
  if (!(error instanceof YggdrasilError)) return networkFailures[code] ?? 'loginGeneral'
  const credentials = ['Invalid credentials. Invalid username or password.', 'Invalid credential information.']
  if (error.error === 'ForbiddenOperationException') {
    return credentials.includes(error.errorMessage ?? '') ? 'loginInvalidCredentials' : 'loginGeneral'
  }
  return error.isRefusal || error.error === 'IllegalArgumentException' ? 'loginInvalidCredentials' : 'loginGeneral'
}
