import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'
import { OTHER_DISK } from './conditions.ts'

const folders: string[] = []
afterAll(() => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true })
})

/** An empty folder that is removed after the tests of the file. */
export function createTestFolder(parent = tmpdir()): string {
  const folder = mkdtempSync(join(parent, 'test-'))
  folders.push(folder)
  return folder
}

/** An empty folder on another disk than `createTestFolder()`. */
export const createFolderOnOtherDisk = () => createTestFolder(OTHER_DISK)
