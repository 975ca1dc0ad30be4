import { createPromiseSignal } from '#shared/util/promiseSignal'
import { unlessAborted } from '../../core/tasks/unlessAborted.ts'

/** End of the last download that is queued for a file, by the file's path. */
const ends = new Map<string, Promise<unknown>>()

/**
 * Runs a download after all earlier ones of the same files, as they would write to the same incomplete file.
 * @param stop ends the wait, but not `work`
 */
export async function takeTurns<Result>(paths: string[], stop: AbortSignal, work: () => Promise<Result>): Promise<Result> {
  const earlier = new Set(paths.flatMap((path) => ends.get(path) ?? []))
  const ownEnd = createPromiseSignal()
  const end = Promise.all([...earlier, ownEnd])
  for (const path of paths) ends.set(path, end)
  try {
    if (earlier.size > 0) await unlessAborted(Promise.all(earlier), stop)
    return await work()
  } finally {
    ownEnd.resolve()
    void end.then(() => {
      for (const path of paths) if (ends.get(path) === end) ends.delete(path)
    })
  }
}
