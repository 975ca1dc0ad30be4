import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { isWindows, OTHER_DISK } from './conditions.ts'

const folders: string[] = []
afterAll(() => {
  for (const folder of folders) {
    try {
      // Deletion is retried, as a process that a test has just ended may still write a file.
      rmSync(folder, { recursive: true, force: true, maxRetries: isWindows ? 0 : 3 })
    } catch (error) {
      // On Windows, open files cannot be deleted, and databases stay open until the process ends.
      if (!isWindows) throw error
    }
  }
})

/** Creates an empty folder, which is removed after the tests of the file. */
export function createTestFolder(parent = tmpdir()): string {
  const folder = mkdtempSync(join(parent, 'test-'))
  folders.push(folder)
  return folder
}

export const createFolderOnOtherDisk = () => createTestFolder(OTHER_DISK)
