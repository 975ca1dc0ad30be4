import { createPromiseSignal } from '#shared/util/promiseSignal'
import { errors } from '../undici.ts'

/** When the last download ends that wants a file, by the file's path. */
const ends = new Map<string, Promise<unknown>>()

/**
 * Runs a download as soon as no earlier one is busy with any of its files. Both would write into the same place beside a
 * file. Whoever comes second finds it there.
 * @param stop ends the wait; the work has to follow it by itself
 */
export async function takeTurns<Result>(paths: string[], stop: AbortSignal, work: () => Promise<Result>): Promise<Result> {
  const earlier = new Set(paths.flatMap((path) => ends.get(path) ?? []))
  const ownEnd = createPromiseSignal()
  const end = Promise.all([...earlier, ownEnd])
  for (const path of paths) ends.set(path, end)
  try {
    if (earlier.size > 0) await waitUnlessStopped(Promise.all(earlier), stop)
    return await work()
  } finally {
    ownEnd.resolve()
    void end.then(() => {
      for (const path of paths) if (ends.get(path) === end) ends.delete(path)
    })
  }
}

async function waitUnlessStopped(event: Promise<unknown>, stop: AbortSignal) {
  const stopped = createPromiseSignal<never>()
  const fail = () => stopped.reject(new errors.RequestAbortedError())
  stop.addEventListener('abort', fail)
  try {
    await Promise.race([event, stopped])
  } finally {
    stop.removeEventListener('abort', fail)
  }
}
