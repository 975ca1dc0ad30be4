import { InternalError } from '#shared/exceptions/AnyError'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { getNormalizeException } from '../../core/errors/getNormalizeException.ts'
import { getSerializedError } from '../../core/errors/getSerializedError.ts'
import { flattenErrors, joinErrors } from '../../core/errors/joinErrors.ts'
import { getUnreachable } from '../../network/unreachable.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'

/** Lists the files that could not be downloaded. The reason is a separate field, so that pages can show it in the user's language. */
export class MissingFilesError extends InternalError {
  private constructor(
    readonly files: string[],
    readonly reason: unknown,
    cause: unknown,
  ) {
    super('InstallInstanceFilesError', `These files are still missing: ${files.join(', ')}`, { cause })
  }

  /** Converts an error of the download into a `MissingFilesError`. Other errors are returned unchanged. */
  static async explain(error: unknown, files: InstanceFile[], workspace: InstallWorkspace): Promise<unknown> {
    const failures = flattenErrors([error])
    const destinations = new Set(failures.map((failure) => (failure as { destination?: string }).destination))
    const missing = files.map(({ path }) => path).filter((path) => destinations.has(workspace.getStagedPath(path)))
    if (missing.length === 0) return error
    // For unreachable servers, the original error is kept, since the exception would not contain the server's name.
    const reasons = await Promise.all(failures.map(async (failure) => (!getUnreachable(failure) && (await getNormalizeException(failure))) || failure))
    return new MissingFilesError(missing, await getSerializedError(joinErrors(reasons)), error)
  }
}
