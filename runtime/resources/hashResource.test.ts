import { createHash, randomBytes } from 'node:crypto'
import { mkdir, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { checksumAll } from './checksumSync.ts'
import { getFingerprint, hashAndFiletypeResource, hashResource } from './hashResource.ts'

const folder = createTestFolder()

/** Reference implementation of MurmurHash2 with exact numbers. */
function murmurHash2(bytes: Buffer, seed: bigint): number {
  const m = 0x5bd1e995n
  const multiply = (value: bigint) => BigInt.asUintN(32, value * m)
  let hash = seed ^ BigInt(bytes.length)
  const rest = bytes.length % 4
  for (let position = 0; position < bytes.length - rest; position += 4) {
    const block = multiply(BigInt(bytes.readUInt32LE(position)))
    hash = multiply(hash) ^ multiply(block ^ (block >> 24n))
  }
  if (rest > 0) hash = multiply(hash ^ BigInt(bytes.readUIntLE(bytes.length - rest, rest)))
  hash = multiply(hash ^ (hash >> 13n))
  return Number(hash ^ (hash >> 15n))
}

test('digests agree with other ways to compute them', async () => {
  const path = join(folder, 'a.bin')
  for (const size of [0, 1, 2, 3, 5000, 1_310_720, 1_310_721, 3_000_003]) {
    const bytes = randomBytes(size)
    await writeFile(path, bytes)
    expect(hashResource(path)).toBe(createHash('sha1').update(bytes).digest('hex'))
    if (size > 5000) continue
    expect(getFingerprint(path)).toBe(murmurHash2(bytes.filter((byte) => ![9, 10, 13, 32].includes(byte)) as Buffer, 1n))
  }
  await writeFile(path, '123456789')
  const missing = join(folder, 'missing')
  expect(
    await checksumAll([
      [path, 'crc32'],
      [missing, 'crc32'],
      [missing, 'sha1'],
    ]),
  ).toEqual([
    { status: 'fulfilled', value: 0xcbf43926 },
    { status: 'rejected', reason: expect.objectContaining({ code: 'ENOENT' }) },
    { status: 'fulfilled', value: undefined },
  ])
})

test.each([
  ['PK\x03\x04 more', 'zip'],
  ['\x89PNG\r\n\x1a\n\0\0\0\x0dIHDR', 'png'],
  ['a text', ''],
])('%j is of the type "%s"', async (content, type) => {
  const path = join(folder, 'typed.jar')
  await writeFile(path, content, 'latin1')
  expect((await hashAndFiletypeResource(path))[1]).toBe(type)
})

test('the digest of a folder tells what was renamed or written', async () => {
  const world = join(folder, 'world')
  await mkdir(join(world, 'data'), { recursive: true })
  const hash = async (name: string, time: number) => {
    await writeFile(join(world, 'data', name), String(Math.random()))
    for (const path of [join(world, 'data', name), join(world, 'data'), world]) await utimes(path, time, time)
    return (await hashAndFiletypeResource(world, 0, true)).join()
  }
  const first = await hash('a', 1)
  expect(await hash('a', 1)).toBe(first)
  expect(await hash('a', 2)).not.toBe(first)
  expect(await hash('.DS_Store', 2)).toBe(await hash('a', 2))
  expect(await hashAndFiletypeResource(join(folder, 'missing'), 0, true)).toEqual(['da39a3ee5e6b4b0d3255bfef95601890afd80709', 'directory'])
})
