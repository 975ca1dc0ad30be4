import type { ChecksumOutcomes, FileToRead } from './checksumSync.ts'
import type { ResourceWorker } from './ResourceWorker.ts'

/**
 * Makes one message of all files that are asked about within one turn. With the thousands of small files that the game
 * has, a message for each would take longer than reading them.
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
