import type { Settings } from '#shared/state/Settings'

type AnyFailure = Error & { code?: string; errors?: unknown }

/** Learns from errors that the disk is full, and knows which errors only follow from that. */
export class ErrorDiagnose {
  sqlDiskIOError = false
  private isDiskFull = false

  constructor(private readonly settings: Pick<Settings, 'diskFullError' | 'diskFullErrorSet'>) {}

  /** Whether the error tells the launcher's makers nothing new. */
  processError(error: Error): boolean {
    if (error.name === 'SQLite3Error' && error.message === 'disk I/O error') {
      this.sqlDiskIOError = true
      return this.isDiskFull
    }
    if (!isAboutFullDisk(error)) return false
    const isKnown = this.isDiskFull
    this.isDiskFull = true
    // It may have had room meanwhile.
    if (!this.settings.diskFullError) this.settings.diskFullErrorSet(true)
    return isKnown
  }
}

/** Most parts of the launcher wrap what the system says into an error that tells more. */
function isAboutFullDisk(error: unknown): boolean {
  if (!(error instanceof Error)) return false
  const { code, cause, errors } = error as AnyFailure
  return code === 'ENOSPC' || isAboutFullDisk(cause) || (Array.isArray(errors) && errors.some(isAboutFullDisk))
}
