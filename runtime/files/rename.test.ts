/*
 * Checks when `rename`, `renameSync` and `replaceFile` try again and when they give up. Both mocks
 * lead every rename to one mocked `fs.renameSync`, so refusals queued there reach all three
 * functions. `refuse` also pretends to be on another platform, because only Windows errors are
 * tried again. The cleanup after each test undoes all of this.
 */
import * as fs from 'node:fs'
import * as later from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { rename, renameSync } from './rename.js'
import { replaceFile } from './replaceFile.ts'

vi.mock(import('node:fs'), async (load) => {
  const real = await load()
  return { ...real, renameSync: vi.fn(real.renameSync) }
})
vi.mock(import('node:fs/promises'), async (load) => ({ ...(await load()), rename: async (from, to) => fs.renameSync(from, to) }))

const root = createTestFolder()
const [from, to] = [join(root, 'from'), join(root, 'to')]
const system = vi.mocked(fs.renameSync)
const { platform } = process

/**
 * Creates the source file and queues one refusal for each code; after these, renames work again.
 */
function refuse(on: string, codes: string[]) {
  Object.defineProperty(process, 'platform', { value: on })
  fs.writeFileSync(from, 'new')
  for (const code of codes) {
    system.mockImplementationOnce(() => {
      // `replaceFile` considers overwriting only if the error's `syscall` is `rename`.
      throw Object.assign(new Error(code), { code, syscall: 'rename' })
    })
  }
}

afterEach(async () => {
  Object.defineProperty(process, 'platform', { value: platform })
  // Also drops refusals that were not used up, which would otherwise fail the next test.
  system.mockReset()
  for (const path of [from, to]) await later.rm(path, { recursive: true, force: true })
})

test.each([
  ['moved', () => rename(from, to)],
  ['moved by a thread', () => renameSync(from, to)],
  ['saved', () => replaceFile(to, 'new')],
])('a file that Windows holds for a moment is %s', async (_, put) => {
  refuse('win32', ['EPERM', 'EBUSY', 'EACCES'])
  await put()
  expect(fs.readFileSync(to, 'utf8')).toBe('new')
})

test('a file that stays held is given up, and written over only by whoever allows it', async () => {
  // With pauses of 50 ms, the usual 1500 ms allow about 30 attempts, and the 300 ms before
  // overwriting about 6. So 200 refusals outlast both calls.
  refuse('win32', Array(200).fill('EPERM'))
  fs.writeFileSync(to, 'old')
  // The message is still that of the system, but the code becomes EBUSY, because the target is a
  // writable file.
  await expect(replaceFile(to, 'new')).rejects.toMatchObject({ message: 'EPERM', code: 'EBUSY' })
  expect(fs.readFileSync(to, 'utf8')).toBe('old')
  await replaceFile(to, 'new', { overwrite: true })
  expect(fs.readFileSync(to, 'utf8')).toBe('new')
  // No new file with a random ending may remain beside the target.
  expect(fs.readdirSync(root)).toEqual(['from', 'to'])
})

test.each([
  ['another disk', 'win32', 'EXDEV', false],
  ['a folder in the way', 'win32', 'EPERM', true],
  ['the rights of another system', 'linux', 'EACCES', false],
])('nobody waits because of %s', async (_, on, code, hasFolder) => {
  refuse(on, [code])
  if (hasFolder) fs.mkdirSync(to)
  await expect(rename(from, to)).rejects.toThrow(code)
  expect(system).toHaveBeenCalledOnce()
})
