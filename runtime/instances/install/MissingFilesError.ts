import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { getNormalizeException } from '../../core/errors/getNormalizeException.ts'
import { getSerializedError } from '../../core/errors/getSerializedError.ts'
import { flattenErrors } from '../../core/errors/joinErrors.ts'
import { getUnreachable } from '../../network/unreachable.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'

/** Names the files that could not be had. The reason stands apart from them: pages tell it in the user's language. */
export class MissingFilesError extends AnyError {
  private constructor(readonly files: string[], readonly reason: unknown, cause: unknown) {
    super('InstallInstanceFilesError', `These files are still missing: ${files.join(', ')}`, { cause })
  }

  /** Explains a failure, if it is about files. */
  static async explain(error: unknown, files: InstanceFile[], workspace: InstallWorkspace): Promise<unknown> {
    const destinations = new Set(flattenErrors([error]).map((failure) => (failure as { destination?: string }).destination))
    const missing = files.map(({ path }) => path).filter((path) => destinations.has(workspace.getStagedPath(path)))
    if (missing.length === 0) return error
    // An exception would not name the server.
    const exception = flattenErrors([error]).some(getUnreachable) ? undefined : await getNormalizeException(error)
    return new MissingFilesError(missing, await getSerializedError(exception ?? error), error)
  }
}
