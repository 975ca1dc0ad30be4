import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceInstallProblem } from '#shared/services/InstanceInstallService'
import { flattenErrors } from '../../core/errors/joinErrors.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'
import { MissingFilesError } from './MissingFilesError.ts'

/** What the errors of downloads and archives tell of themselves. */
type InstallError = Error & { path: string; destination: string; expect: string; actual: string }

/** What the user can do something about, if that is all that keeps an installation from going on. */
export function getInstallProblems(error: unknown, files: InstanceFile[], workspace: InstallWorkspace): InstanceInstallProblem[] | undefined {
  const errors = flattenErrors([error instanceof MissingFilesError ? error.cause : error]) as InstallError[]
  if (errors[0]!.name === 'UnzipFileNotFoundError') return [{ name: 'UnpackZipFileNotFoundError', file: errors[0]!.path }]

  // Recognised by its name: an error that comes from a worker thread is no longer an instance of its class.
  const mismatches = new Map(errors.filter(({ name }) => name === 'ChecksumNotMatchError').map((mismatch) => [mismatch.destination, mismatch]))
  // Of several addresses of a file, some may fail in other ways.
  if (!errors.every(({ destination }) => mismatches.has(destination))) return undefined
  return [...mismatches].map(([destination, { expect, actual }]) => {
    const file = files.find(({ path }) => workspace.getStagedPath(path) === destination)
    return { name: 'ChecksumNotMatchError', file, expect, actual }
  })
}
