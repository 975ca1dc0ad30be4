import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { isWindows, OTHER_DISK } from './conditions.ts'

const folders: string[] = []
afterAll(() => {
  for (const folder of folders) {
    try {
      // The last process that a test has ended may still have something written down.
      rmSync(folder, { recursive: true, force: true, maxRetries: isWindows ? 0 : 3 })
    } catch (error) {
      // Windows deletes nothing that is open, and databases stay so until their process ends.
      if (!isWindows) throw error
    }
  }
})

/** An empty folder that is removed after the tests of the file. */
export function createTestFolder(parent = tmpdir()): string {
  const folder = mkdtempSync(join(parent, 'test-'))
  folders.push(folder)
  return folder
}

/** An empty folder on another disk than `createTestFolder()`. */
export const createFolderOnOtherDisk = () => createTestFolder(OTHER_DISK)
