import { isExceptionOf, LaunchException, type LaunchExceptions } from '#shared/exceptions/Exception'

/** What there is to say about a launch that failed. */
export interface LaunchFailure {
  /** Names a title and a description among the messages of blocked launches. */
  reason: string
  /** What the description names. */
  args?: Record<string, string>
  /** The user can do nothing about it. */
  isUnexpected: boolean
  /** For those who can: what was said when it failed. */
  details: string
}

export function explainLaunchFailure(error: unknown): LaunchFailure {
  if (isExceptionOf(LaunchException, error)) return explainLaunchException(error.exception)
  const { name, stack, message, reason, account } = Object(error) as Partial<Error> & { reason?: string; account?: string }
  if (name === 'DirectLaunchError' && reason) return { reason, args: account ? { name: account } : undefined, isUnexpected: false, details: '' }
  return { reason: 'launchGeneralException', isUnexpected: true, details: stack || message || String(error) }
}

export function explainLaunchException(exception: LaunchExceptions): LaunchFailure {
  const reason = exception.type
  switch (reason) {
    case 'launchInvalidJavaPath':
    case 'launchNoProperJava':
      if (!exception.javaPath) return { reason: 'launchWithoutJava', args: { javaPath: '' }, isUnexpected: false, details: '' }
      return { reason, args: { javaPath: exception.javaPath }, isUnexpected: true, details: '' }
    case 'launchJavaNoPermission':
      return { reason, args: { javaPath: exception.javaPath }, isUnexpected: false, details: '' }
    case 'launchNoVersionInstalled':
      return { reason, args: { version: exception.options?.version ?? '' }, isUnexpected: true, details: '' }
    case 'launchBadVersion':
      return { reason, args: { version: exception.version }, isUnexpected: true, details: '' }
    case 'launchSpawnProcessFailed':
      return { reason, isUnexpected: false, details: '' }
    case 'launchPrependCommandFailed':
      return { reason, args: { program: exception.program }, isUnexpected: false, details: exception.error }
    case 'launchPreExecuteCommandFailed':
      return { reason: 'launchGeneralException', isUnexpected: false, details: `${exception.command}\n${exception.error}` }
  }
}
