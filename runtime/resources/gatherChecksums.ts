import type { ResourceWorker } from './ResourceWorker.ts'

/** The path of a file and the kind of its digest. */
export type FileToRead = Parameters<ResourceWorker['checksum']>

/**
 * Makes one message of all files that are asked about within one turn. With the thousands of small files that the game
 * has, a message for each would take longer than reading them.
 */
export function gatherChecksums(
  computeAll: (files: FileToRead[]) => Promise<(string | undefined)[]>,
): ResourceWorker['checksum'] {
  let next: { files: FileToRead[]; digests: Promise<(string | undefined)[]> } | undefined

  function begin() {
    const files: FileToRead[] = []
    const digests = Promise.resolve().then(() => {
      next = undefined
      return computeAll(files)
    })
    return { files, digests }
  }

  return async (...file) => {
    const { files, digests } = (next ??= begin())
    const position = files.push(file) - 1
    return (await digests)[position]
  }
}
