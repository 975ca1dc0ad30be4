import type { Dirent } from 'node:fs'
import { readdir } from 'node:fs/promises'

/** How many files of a folder are worked on at once. */
const CONCURRENCY = 4

/**
 * Does the work for all that lies in a folder: for a few files at once, then for one folder after another. So whoever wants a
 * single file copied or deleted meanwhile waits for those few, and not for thousands. After a failure no more work begins, and
 * the call fails once none goes on.
 */
export async function forEachEntry(folder: string, work: (entry: Dirent) => Promise<unknown>): Promise<void> {
  const entries = await readdir(folder, { withFileTypes: true })
  // All take from one queue, and who fails ends it for the others.
  const files = iterate(entries.filter((entry) => !entry.isDirectory()))
  const workOff = async () => {
    for (const file of files) await work(file)
  }
  const results = await Promise.allSettled(Array.from({ length: CONCURRENCY }, workOff))
  const failure = results.find((result) => result.status === 'rejected')
  if (failure) throw failure.reason
  for (const entry of entries) if (entry.isDirectory()) await work(entry)
}

function* iterate<Item>(items: Item[]) {
  yield* items
}
