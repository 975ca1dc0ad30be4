import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'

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

/** Linux keeps a file system in memory there, which makes it another disk than that of the temporary files. */
const MEMORY = '/dev/shm'

/** Whether this machine has a second disk that tests may write on. */
export const hasOtherDisk = existsSync(MEMORY) && statSync(MEMORY).dev !== statSync(tmpdir()).dev

/** An empty folder on another disk than `createTestFolder()`. */
export const createFolderOnOtherDisk = () => createTestFolder(MEMORY)
