import { setImmediate } from 'node:timers/promises'
import type { checksumAll } from './checksumSync.ts'
import { gatherChecksums } from './gatherChecksums.ts'
import type { ResourceWorker } from './ResourceWorker.ts'

export interface ResourceThread extends Omit<ResourceWorker, 'checksum'> {
  checksumAll: typeof checksumAll
}

/** Distributes the reading of files over threads. Each thread starts only when all before it are busy. */
export function spreadOverThreads(threads: ResourceThread[]): ResourceWorker {
  // Threads are started in separate turns of the event loop. Starting all at once would block the windows.
  let turn: Promise<unknown> = Promise.resolve()
  const loads = threads.map((thread) => ({ thread, size: 0, turn }))

  const spread =
    <Name extends keyof ResourceThread>(name: Name) =>
    async (...args: Parameters<ResourceThread[Name]>): Promise<any> => {
      const load = loads.reduce((least, other) => (other.size < least.size ? other : least))
      if (load.size++ === 0) load.turn = turn = turn.then(() => setImmediate())
      try {
        await load.turn
        return await (load.thread[name] as (...args: unknown[]) => unknown)(...args)
      } finally {
        load.size--
      }
    }

  return {
    checksum: gatherChecksums(spread('checksumAll')),
    hash: spread('hash'),
    hashAndFileType: spread('hashAndFileType'),
    parse: spread('parse'),
    fingerprint: spread('fingerprint'),
  }
}
