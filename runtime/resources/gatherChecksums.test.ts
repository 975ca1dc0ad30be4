import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { checksumAll } from './checksumSync.ts'
import { gatherChecksums } from './gatherChecksums.ts'

test('files that are asked about together go in one message, and one that fails takes nothing from the others', async () => {
  const file = join(createTestFolder(), 'a.txt')
  await writeFile(file, 'a')
  const compute = vi.fn(async (...args: Parameters<typeof checksumAll>) => structuredClone(await checksumAll(...args)))
  const checksum = gatherChecksums(compute)
  const asked = [checksum(file, 'md5'), checksum(file, 'unheard-of'), checksum(`${file}.missing`, 'md5')]
  expect(await Promise.allSettled(asked)).toMatchObject([
    { value: '0cc175b9c0f1b6a831c399e269772661' },
    { reason: { message: expect.any(String), stack: expect.any(String) } },
    { value: undefined },
  ])
  expect(compute).toHaveBeenCalledTimes(1)
})
