import { InternalError } from '#shared/exceptions/AnyError'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { getNormalizeException } from '../../core/errors/getNormalizeException.ts'
import { getSerializedError } from '../../core/errors/getSerializedError.ts'
import { flattenErrors, joinErrors } from '../../core/errors/joinErrors.ts'
import { getUnreachable } from '../../network/unreachable.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'

/** Names the files that could not be had. The reason stands apart from them: pages tell it in the user's language. */
export class MissingFilesError extends InternalError {
  private constructor(
    readonly files: string[],
    readonly reason: unknown,
    cause: unknown,
  ) {
    super('InstallInstanceFilesError', `These files are still missing: ${files.join(', ')}`, { cause })
  }

  /** Explains a failure, if it is about files. */
  static async explain(error: unknown, files: InstanceFile[], workspace: InstallWorkspace): Promise<unknown> {
    const failures = flattenErrors([error])
    const destinations = new Set(failures.map((failure) => (failure as { destination?: string }).destination))
    const missing = files.map(({ path }) => path).filter((path) => destinations.has(workspace.getStagedPath(path)))
    if (missing.length === 0) return error
    // An exception would not name a server that cannot be reached.
    const reasons = await Promise.all(failures.map(async (failure) => (!getUnreachable(failure) && (await getNormalizeException(failure))) || failure))
    return new MissingFilesError(missing, await getSerializedError(joinErrors(reasons)), error)
  }
}
