import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceInstallProblem } from '#shared/services/InstanceInstallService'
import { flattenErrors } from '../../core/errors/joinErrors.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'
import { MissingFilesError } from './MissingFilesError.ts'

/** The fields of errors from downloads and archives. */
type InstallError = Error & { path: string; destination: string; expect: string; actual: string }

/** Returns the problems that the user can solve, if the installation has failed for no other reason. */
export function getInstallProblems(error: unknown, files: InstanceFile[], workspace: InstallWorkspace): InstanceInstallProblem[] | undefined {
  const errors = flattenErrors([error instanceof MissingFilesError ? error.cause : error]) as InstallError[]
  if (errors[0]!.name === 'UnzipFileNotFoundError') return [{ name: 'UnpackZipFileNotFoundError', file: errors[0]!.path }]

  // Recognised by its name: an error that comes from a worker thread is no longer an instance of its class.
  const mismatches = new Map(errors.filter(({ name }) => name === 'ChecksumNotMatchError').map((mismatch) => [mismatch.destination, mismatch]))
  // A file with a wrong digest may also have URLs that failed for other reasons.
  if (!errors.every(({ destination }) => mismatches.has(destination))) return undefined
  return [...mismatches].map(([destination, { expect, actual }]) => {
    const file = files.find(({ path }) => workspace.getStagedPath(path) === destination)
    return { name: 'ChecksumNotMatchError', file, expect, actual }
  })
}
