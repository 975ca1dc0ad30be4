/*
 * Checks that copying a folder leaves room for a single urgent copy, and that limited work on many
 * items stops early after a failure but waits for what is already running.
 */
import { mkdir, readdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { copyFile } from './copyFile.ts'
import { copyPassively } from './copyPassively.ts'
import { runWithLimit } from './runWithLimit.ts'

const root = createTestFolder()
const FILES = 200

test('who wants a single file copied need not wait for a whole folder', async () => {
  const [from, to] = [join(root, 'from'), join(root, 'to')]
  await mkdir(from)
  for (let number = 0; number < FILES; number++) await writeFile(join(from, `${number}`), '')
  const copying = copyPassively(from, to)
  await copyFile(join(from, '0'), join(root, 'single'))
  // The folder copy may not have created its target yet, which counts as no files copied.
  expect((await readdir(to).catch(() => [])).length).toBeLessThan(FILES / 2)
  await copying
  expect(await readdir(to)).toHaveLength(FILES)
})

test('work on a folder ends with its first failure, and not before all that has begun', async () => {
  let [begun, ended] = [0, 0]
  const work = async () => {
    begun++
    await new Promise(setImmediate)
    ended++
    if (ended === 1) throw new Error('The disk is full')
  }
  await expect(runWithLimit(Array(FILES).fill(0), work)).rejects.toThrow('full')
  // Few of the 200 items were begun, and each of those had ended before the rejection arrived.
  expect([begun < 10, ended]).toEqual([true, begun])
})
