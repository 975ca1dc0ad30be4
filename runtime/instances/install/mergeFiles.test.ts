import { linkSync, readFileSync, utimesSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { writeFiles } from '#tests/support/createInstanceApp'
import { createTestFolder } from '#tests/support/folders'
import { createComparison } from './compareContent.ts'
import { mergeFiles } from './mergeFiles.ts'
import { pairFiles } from './pairFiles.ts'

const computeFileUpdates = async (root: string, before: InstalledFile[], now: InstanceFile[], getDigest: Parameters<typeof createComparison>[0]) =>
  (await mergeFiles(root, 'update', pairFiles(before, now), createComparison(getDigest))).flat()

vi.mock(import('node:fs/promises'), async (load) => {
  const original = await load()
  return { ...original, readdir: vi.fn(original.readdir) as never }
})

type Facts = Partial<InstanceFile>
const sha1 = (hash: string): Facts => ({ hashes: { sha1: hash } })
const crc32 = (hash: string, size?: number): Facts => ({ hashes: { crc32: hash }, size })
const DIGESTS: Record<string, string> = { sha1: 'now', crc32: '7', md5: 'now' }

// The present file has 4 bytes, the SHA-1 "now" and the CRC-32 7. It is older than any installation.
test.each<[oldFile: Facts | undefined, newFile: Facts | undefined, operation: string]>([
  [undefined, sha1('now'), 'keep'],
  [undefined, sha1('new'), 'backup-add'],
  [sha1('now'), sha1('new'), 'add'],
  [sha1('old'), sha1('new'), 'backup-add'],
  [sha1('old'), sha1('now'), 'keep'],
  [sha1('now'), undefined, 'remove'],
  [sha1('old'), undefined, 'backup-remove'],
  [crc32('7'), crc32('7', 4), 'keep'],
  [crc32('7'), crc32('7', 5), 'add'],
  [crc32('8'), undefined, 'backup-remove'],
  [{ hashes: { md5: 'now' } }, undefined, 'remove'],
  // Without a digest, the file may be the player's own.
  [{ size: 4 }, undefined, 'backup-remove'],
  [{ size: 4 }, { size: 4 }, 'keep'],
  [{ size: 4 }, {}, 'backup-add'],
])('with %j before and %j now, the operation is "%s"', async (oldFile, newFile, operation) => {
  const root = createTestFolder()
  writeFiles(root, { 'mods/a.jar': 'file' })
  utimesSync(join(root, 'mods/a.jar'), 0, 0)
  const getDigest = vi.fn(async (_file, algorithm: string) => DIGESTS[algorithm])
  const list = (facts?: Facts): InstanceFile[] => (facts ? [{ path: 'mods/a.jar', hashes: {}, ...facts }] : [])
  expect(await computeFileUpdates(root, list(oldFile), list(newFile), getDigest)).toEqual([{ file: list(newFile ?? oldFile)[0], operation }])
  expect(getDigest.mock.calls.length).toBeLessThanOrEqual(1)
})

test('what the player has changed or removed is theirs, as long as the new version leaves it as it was', async () => {
  const root = createTestFolder()
  writeFiles(root, { 'options.txt': 'mine', 'config/a.txt': 'mine' })
  const list = (digest: string) =>
    ['options.txt', 'config/a.txt', 'mods/off.jar'].map((path) => ({ path, hashes: { sha1: path === 'config/a.txt' ? digest : 'same' } }))
  expect(await computeFileUpdates(root, list('old'), list('new'), async () => 'mine')).toEqual([
    { file: list('new')[0], operation: 'backup-add', isPlayersChoice: true },
    { file: list('new')[1], operation: 'backup-add' },
    { file: list('new')[2], operation: 'add', isPlayersChoice: true },
  ])
})

test('what the player has set up in the game stays, whatever the new version has for it', async () => {
  const root = createTestFolder()
  const names = ['options.txt', 'servers.dat', 'config/a.txt']
  writeFiles(root, Object.fromEntries(names.map((name) => [name, 'mine'])))
  const [before, now] = ['old', 'new'].map((sha1) => names.map((path): InstanceFile => ({ path, hashes: { sha1 } })))
  for (const [files, operation] of [
    [now!, 'backup-add'],
    [[], 'backup-remove'],
  ] as const) {
    const updates = await computeFileUpdates(root, before!, [...files], async () => 'mine')
    expect(updates.map((update) => [update.operation, update.isPlayersChoice])).toEqual([
      [operation, true],
      [operation, true],
      [operation, undefined],
    ])
  }
  const untouched = await computeFileUpdates(root, before!, [], async () => 'old')
  expect(untouched.map((update) => [update.operation, update.isPlayersChoice])).toEqual(names.map(() => ['remove', undefined]))
  // The player shares the list of servers with other games, through a hard link.
  linkSync(join(root, 'servers.dat'), join(root, 'shared.dat'))
  const [, shared] = await computeFileUpdates(root, before!, [], async () => 'old')
  expect(shared).toMatchObject({ operation: 'backup-remove', isPlayersChoice: true })
})

test.each([
  ['a pack of their own', 'shaderPack=Own.zip\nenableShaders=true', true],
  ['none', 'enableShaders=true', true],
  ['none for now', 'shaderPack=Shine.zip\nenableShaders=false', true],
  ['the one of the modpack', 'shaderPack=Shine.zip\nenableShaders=true', undefined],
  ['an unpacked one of the modpack', 'shaderPack=Glow\nenableShaders=true', undefined],
])('a modpack changes the shaders only of whoever uses its own: %s', async (_, settings, isPlayersChoice) => {
  const root = createTestFolder()
  const names = ['config/iris.properties', 'config/oculus.properties']
  writeFiles(root, Object.fromEntries(names.map((name) => [name, settings])))
  const list = (sha1: string) => [...names, 'shaderpacks/Shine.zip', 'shaderpacks/Glow/shaders/final.fsh'].map((path) => ({ path, hashes: { sha1 } }))
  const updates = await computeFileUpdates(root, list('old'), list('new'), async () => 'mine')
  expect(updates.slice(0, 2).map((update) => update.isPlayersChoice)).toEqual([isPlayersChoice, isPlayersChoice])
})

test('what the player has taken in place of a file of the modpack goes with it, and stays as long as the modpack has the same', async () => {
  const root = createTestFolder()
  writeFiles(root, { 'mods/a-2.jar': '2' })
  const [first, second, third] = ['1', '2', '3'].map((sha1): InstanceFile => ({ path: `mods/a-${sha1}.jar`, hashes: { sha1 } })) as [
    InstanceFile,
    InstanceFile,
    InstanceFile,
  ]
  const installed = [{ ...second, original: first }]
  const update = (file: InstanceFile) => computeFileUpdates(root, installed, [file], async () => '2')
  expect(await update(third)).toEqual([
    { file: installed[0], operation: 'remove' },
    { file: third, operation: 'add' },
  ])
  expect(await update(second)).toEqual([{ file: second, operation: 'keep' }])
  expect(await update(first)).toEqual([
    { file: installed[0], operation: 'remove', isPlayersChoice: true },
    { file: first, operation: 'add', isPlayersChoice: true },
  ])
  const renewed = { ...first, path: second.path }
  const sameName = await computeFileUpdates(root, [{ ...second, original: renewed }], [renewed], async () => '2')
  expect(sameName).toEqual([{ file: renewed, operation: 'add', isPlayersChoice: true }])
})

test('a world of the modpack is left to whoever has played in it, and as a whole', async () => {
  const root = createTestFolder()
  const list = (digest: string, ...names: string[]) => names.map((name) => ({ path: `saves/${name}`, hashes: { sha1: digest } }))
  const [played, other] = [
    ['Sky/level.dat', 'Sky/region/0', 'Sky/region/1'],
    ['Sea/level.dat', 'Sea/region/0'],
  ]
  writeFiles(root, Object.fromEntries([...played, ...other].map((name) => [`saves/${name}`, name === 'Sky/level.dat' ? 'played' : 'old'])))
  const getDigest = async (file: { path: string }) => readFileSync(file.path, 'utf8')
  const updates = await computeFileUpdates(root, list('old', ...played, ...other), list('new', ...played.slice(0, 2), 'Sky/icon.png', ...other), getDigest)
  const getOperations = (isTheirs: boolean) => updates.filter(({ isPlayersChoice = false }) => isPlayersChoice === isTheirs).map(({ operation }) => operation)
  expect(getOperations(true)).toEqual(['backup-add', 'backup-add', 'backup-remove', 'backup-add'])
  expect(getOperations(false)).toEqual(['add', 'add'])
})

test('a world of the modpack that holds anything of the player does not go without them', async () => {
  const root = createTestFolder()
  const names = ['saves/Sky/level.dat', 'saves/Sea/level.dat']
  writeFiles(root, Object.fromEntries([...names, 'saves/Sky/datapacks/mine.zip'].map((name) => [name, 'old'])))
  const files = names.map((path) => ({ path, hashes: { sha1: 'old' } }))
  expect(await computeFileUpdates(root, files, [], async () => 'old')).toEqual([
    { file: files[0], operation: 'backup-remove', isPlayersChoice: true },
    { file: files[1], operation: 'remove' },
  ])
})

test('a world of the modpack that the player has deleted comes back as a whole, or not at all', async () => {
  const list = (digest: string) =>
    ['level.dat', 'region/0'].map((name) => ({ path: `saves/Sky/${name}`, hashes: { sha1: name === 'level.dat' ? digest : 'same' } }))
  const updates = await computeFileUpdates(createTestFolder(), list('old'), [...list('new'), { path: 'saves/Sea/level.dat', hashes: {} }], vi.fn())
  expect(updates.map(({ operation, isPlayersChoice }) => [operation, isPlayersChoice])).toEqual([
    ['add', true],
    ['add', true],
    ['add', undefined],
  ])
})

test.each(['mods/Bees.jar', 'config/Bees.txt'])(
  'a file whose name is only spelled in another way stays, where the disk makes no difference: %s',
  async (path) => {
    const root = createTestFolder()
    // A disk that ignores the case finds the file by both names, but lists only one. On memory sticks, each name has its own inode
    // number.
    writeFiles(root, { [path]: 'bees', [path.toLowerCase()]: 'bees' })
    vi.mocked(readdir).mockResolvedValueOnce([basename(path)] as never)
    const [before, now] = [path, path.toLowerCase()].map((path): InstanceFile => ({ path, hashes: { sha1: 'bees' } }))
    expect(await computeFileUpdates(root, [before!], [now!], async () => 'bees')).toEqual([{ file: now, operation: 'keep' }])
  },
)

test('a missing file is added when it should be there', async () => {
  const [a, b] = ['a', 'b'].map((path): InstanceFile => ({ path, hashes: {} }))
  expect(await computeFileUpdates(createTestFolder(), [a!], [b!], vi.fn())).toEqual([{ file: b, operation: 'add' }])
})
