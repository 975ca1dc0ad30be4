import type { Settings } from '#shared/state/Settings'

type AnyFailure = Error & { code?: string; errors?: unknown }

/** Detects from errors that the disk is full, and which other errors only result from that. */
export class ErrorDiagnose {
  sqlDiskIOError = false
  private isDiskFull = false

  constructor(private readonly settings: Pick<Settings, 'diskFullError' | 'diskFullErrorSet'>) {}

  /** Returns whether the error need not be reported to the launcher's makers. */
  processError(error: Error): boolean {
    if (error.message === 'disk I/O error') {
      this.sqlDiskIOError = true
      return this.isDiskFull
    }
    if (!isAboutFullDisk(error)) return false
    const isKnown = this.isDiskFull
    this.isDiskFull = true
    // The warning may be hidden again, if there was free space meanwhile.
    if (!this.settings.diskFullError) this.settings.diskFullErrorSet(true)
    return isKnown
  }
}

/** Whether an error or one of its causes reports a full disk: most services wrap a system error into their own. */
function isAboutFullDisk(error: unknown): boolean {
  if (!(error instanceof Error)) return false
  const { code, cause, errors } = error as AnyFailure
  return code === 'ENOSPC' || isAboutFullDisk(cause) || (Array.isArray(errors) && errors.some(isAboutFullDisk))
}
