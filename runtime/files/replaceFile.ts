import { writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import writeFileAtomic from 'write-file-atomic'
import { makeFolder } from './makeFolder.ts'

interface ReplaceOptions {
  /**
   * Whether to write over the old file when the system refuses to replace it, as Windows does while another program has
   * it open.
   */
  overwrite?: boolean
  /** Who may read it; as for the old file when left out. */
  mode?: number
}

/** For files that may hold what others must not read. */
export const OWNER_ONLY = 0o600

/** The last write asked for, by path. */
const writes = new Map<string, Promise<void>>()

/**
 * Replaces a whole file in one step: whoever reads it, even after a crash, finds the old content or the new.
 * Writes to one path happen in the order in which they were asked for.
 */
export function replaceFile(path: string, content: Uint8Array | string, options: ReplaceOptions = {}): Promise<void> {
  const previous = writes.get(path) ?? Promise.resolve()
  const write = previous
    .catch(() => {})
    .then(() => replaceNow(path, content, options))
    .finally(() => {
      if (writes.get(path) === write) writes.delete(path)
    })
  writes.set(path, write)
  return write
}

async function replaceNow(path: string, content: Uint8Array | string, { overwrite, mode }: ReplaceOptions) {
  await makeFolder(dirname(path))
  try {
    await writeFileAtomic(path, '', {
      mode,
      // Given the content itself, the library takes a write that a full disk cut short for a whole one.
      tmpfileCreated: (temporaryFile) => writeFile(temporaryFile, content),
    })
  } catch (error) {
    if (!overwrite || (error as NodeJS.ErrnoException).syscall !== 'rename') throw error
    await writeFile(path, content)
  }
}
