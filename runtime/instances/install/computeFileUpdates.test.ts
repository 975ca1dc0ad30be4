import { statSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { writeFiles } from '#tests/support/createInstanceApp'
import { createTestFolder } from '#tests/support/folders'
import { computeFileUpdates } from './computeFileUpdates.ts'
import { isInstallable } from './isInstallable.ts'

const INSTALL_TIME = 1_700_000_000_000

type Facts = Partial<InstanceFile>
const sha1 = (hash: string): Facts => ({ hashes: { sha1: hash } })
const crc32 = (hash: string, size?: number): Facts => ({ hashes: { crc32: hash }, size })

// The present file has 4 bytes, the SHA-1 "now" and the CRC-32 7. With a time, it was written so many seconds after the last install.
test.each<[oldFile: Facts | undefined, newFile: Facts | undefined, written: number | undefined, operation: string]>([
  [undefined, sha1('now'), undefined, 'keep'],
  [undefined, sha1('new'), undefined, 'backup-add'],
  [sha1('now'), sha1('new'), undefined, 'add'],
  [sha1('old'), sha1('now'), undefined, 'backup-add'],
  [crc32('7'), crc32('7', 4), undefined, 'keep'],
  [crc32('7'), crc32('7', 5), undefined, 'add'],
  [crc32('8'), undefined, undefined, 'backup-remove'],
  [{ size: 4 }, undefined, undefined, 'remove'],
  [{ size: 4 }, { size: 4 }, undefined, 'keep'],
  [{ size: 4 }, {}, undefined, 'add'],
  [{}, undefined, undefined, 'remove'],
  [sha1('old'), sha1('new'), -1, 'add'],
  [sha1('old'), sha1('now'), -1, 'keep'],
  [sha1('old'), sha1('new'), 1, 'backup-add'],
  [undefined, sha1('new'), 1, 'backup-add'],
  [sha1('old'), undefined, -1, 'remove'],
  [sha1('old'), undefined, 1, 'backup-remove'],
])('with %j before, %j now and a file written at %j, the operation is "%s"', async (oldFile, newFile, written, operation) => {
  const root = createTestFolder()
  writeFiles(root, { 'mods/a.jar': 'file' })
  const time = (INSTALL_TIME + (written ?? 0) * 1000) / 1000
  utimesSync(join(root, 'mods/a.jar'), time, time)
  const getSha1 = vi.fn(async () => 'now')
  const list = (facts?: Facts): InstanceFile[] => (facts ? [{ path: 'mods/a.jar', hashes: {}, ...facts }] : [])
  const installTime = written === undefined ? undefined : INSTALL_TIME
  const updates = await computeFileUpdates(root, list(oldFile), list(newFile), installTime, { getSha1, getCrc32: async () => 7 })
  expect(updates).toEqual([{ file: list(newFile ?? oldFile)[0], operation }])
  expect(getSha1.mock.calls.length).toBeLessThanOrEqual(1)
  expect(statSync(join(root, 'mods/a.jar')).size).toBe(4)
})

test('what the player has changed or removed is theirs, as long as the new version leaves it as it was', async () => {
  const root = createTestFolder()
  writeFiles(root, { 'options.txt': 'mine', 'config/a.txt': 'mine' })
  const list = (digest: string) => ['options.txt', 'config/a.txt', 'mods/off.jar'].map((path) => ({ path, hashes: { sha1: path === 'config/a.txt' ? digest : 'same' } }))
  const compare = (untouched?: string[]) =>
    computeFileUpdates(root, list('old'), list('new'), untouched ? Date.now() + 10_000 : 0, { getSha1: async () => 'mine', getCrc32: async () => 7 }, untouched)
  const expected = [
    { file: list('new')[0], operation: 'backup-add', isPlayersChoice: true },
    { file: list('new')[1], operation: 'backup-add' },
    { file: list('new')[2], operation: 'add', isPlayersChoice: true },
  ]
  expect(await compare()).toEqual(expected)
  // Left alone by the last update, they are older than it.
  expect(await compare(['options.txt', 'config/a.txt'])).toEqual(expected)
})

test('a missing file is added when it should be there', async () => {
  const [a, b] = ['a', 'b'].map((path): InstanceFile => ({ path, hashes: {} }))
  const probes = { getSha1: vi.fn(), getCrc32: vi.fn() }
  expect(await computeFileUpdates(createTestFolder(), [a!], [b!], 0, probes)).toEqual([{ file: b, operation: 'add' }])
})

test.each([
  ['mods/a.jar', true],
  ['config/instance.json', true],
  ['..a/b', true],
  ['../a', false],
  ['mods/../../a', false],
  ['/etc/passwd', false],
  ['.', false],
  ['mods/../Instance.JSON', false],
  ['instance-lock.json. ', false],
  ['.install-profile', false],
])('%s may be installed: %s', (path, isAllowed) => expect(isInstallable('/games/pack', path)).toBe(isAllowed))
