import type { ChecksumOutcomes, FileToRead } from './checksumSync.ts'
import type { ResourceWorker } from './ResourceWorker.ts'

/**
 * Combines all requests for checksums in one turn of the event loop into a single message to the thread. For the game's thousands
 * of small files, separate ones would take longer than the reading.
 */
export function gatherChecksums(computeAll: (files: FileToRead[]) => Promise<ChecksumOutcomes>): ResourceWorker['checksum'] {
  let next: { files: FileToRead[]; outcomes: Promise<ChecksumOutcomes> } | undefined

  function begin() {
    const files: FileToRead[] = []
    const outcomes = Promise.resolve().then(() => {
      next = undefined
      return computeAll(files)
    })
    return { files, outcomes }
  }

  const checksum = async (...file: FileToRead) => {
    const { files, outcomes } = (next ??= begin())
    const position = files.push(file) - 1
    const outcome = (await outcomes)[position]
    if (outcome.status === 'rejected') throw outcome.reason
    return outcome.value
  }
  return checksum as ResourceWorker['checksum']
}
