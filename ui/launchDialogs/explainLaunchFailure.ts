/*
 * Turns whatever a failed launch has thrown into the texts and details that a dialog can show.
 * `explainLaunchFailure` takes any value and passes known launch exceptions on to
 * `explainLaunchException`, which picks the result by the exception's type. Everything else
 * becomes either the reason that a `DirectLaunchError` names or a general failure with technical
 * details.
 */
import { isExceptionOf, LaunchException, type LaunchExceptions } from '#shared/exceptions/Exception'

export interface LaunchFailure {
  /** Name of the translations with the title and the description of the failure, under `launchBlocked`. */
  reason: string
  /** Values of the placeholders in the description. */
  args?: Record<string, string>
  /** Whether the user can do nothing about the failed launch. */
  isUnexpected: boolean
  /** Technical details of the failure, for support. */
  details: string
}

export function explainLaunchFailure(error: unknown): LaunchFailure {
  if (isExceptionOf(LaunchException, error)) return explainLaunchException(error.exception)
  // `Object` turns null and undefined into an empty object, so that destructuring cannot throw. A
  // thrown string 'offline' has none of these fields and ends up in `details` through
  // `String(error)`.
  const { name, stack, message, reason, account } = Object(error) as Partial<Error> & { reason?: string; account?: string }
  if (name === 'DirectLaunchError' && reason) return { reason, args: account ? { name: account } : undefined, isUnexpected: false, details: '' }
  return { reason: 'launchGeneralException', isUnexpected: true, details: stack || message || String(error) }
}

/**
 * There is no default case, so under strict null checks the compiler reports an exception type
 * that is not handled here.
 */
export function explainLaunchException(exception: LaunchExceptions): LaunchFailure {
  const reason = exception.type
  switch (reason) {
    case 'launchInvalidJavaPath':
    case 'launchNoProperJava':
      // A missing or empty path means that there is no Java to name, so another text is used.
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
      // Shares the general text, but does not count as unexpected. The details hold the command on
      // the first line and its error below.
      return { reason: 'launchGeneralException', isUnexpected: false, details: `${exception.command}\n${exception.error}` }
  }
}
