/*
 * Moves folders to another disk and simulates there what a test machine may not have: a disk
 * without links, and one that ignores the case of names. The mocks call the real functions until a
 * test replaces them, so links that a test needs must be created before `symlink` is made to fail.
 */
import { copyFile, mkdir, readdir, symlink, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { canLink, hasOtherDisk, ignoresCase } from '#tests/support/conditions'
import { createFolderOnOtherDisk, createTestFolder } from '#tests/support/folders'
import { listEntries } from '#tests/support/listFiles'
import { move } from './move.ts'

vi.mock(import('node:fs/promises'), async (load) => {
  const real = await load()
  // On the disk that one of these tests simulates, `utimes` would not find a copy under its own name.
  return { ...real, copyFile: vi.fn(real.copyFile), symlink: vi.fn(real.symlink), utimes: async () => {} }
})

test.runIf(canLink && hasOtherDisk)('on a disk without links, a game has the worlds and packs themselves', async () => {
  const games = createTestFolder()
  for (const file of ['versions/1.0/1.0.jar', 'saves/shared/level.dat', 'saves/Pack.zip', 'instances/one/options.txt']) {
    await mkdir(dirname(join(games, file)), { recursive: true })
    await writeFile(join(games, file), '')
  }
  // `around` leads to a folder that contains the link itself, and `dead` leads nowhere. The
  // expected list has neither of them, nor `versions`; only the worlds and packs arrive as real
  // files.
  const links = { versions: 'versions', saves: 'saves', 'Pack.zip': 'saves/Pack.zip', around: '.', dead: 'nowhere' }
  for (const [name, target] of Object.entries(links)) await symlink(join(games, target), join(games, 'instances/one', name))

  vi.mocked(symlink).mockRejectedValue(Object.assign(new Error(), { code: 'ENOSYS' }))
  const place = join(createFolderOnOtherDisk(), 'instances')
  await move(join(games, 'instances'), place)
  const files = ['Pack.zip', 'options.txt', 'saves', 'saves/Pack.zip', 'saves/shared', 'saves/shared/level.dat']
  expect(listEntries(join(place, 'one'))).toEqual(files)
})

test.runIf(!ignoresCase && hasOtherDisk)('a disk that does not know the case of names cannot mix the files of two games', async () => {
  const [games, place] = [createTestFolder(), createFolderOnOtherDisk()]
  for (const name of ['Island', 'island']) await writeFile(join(games, name), name)
  const { copyFile: copyHere } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  // Writes "Island" and "island" both to "island". The real function has to be loaded separately,
  // since the imported one is this mock and would call itself.
  vi.mocked(copyFile).mockImplementation((from, to, mode) => copyHere(from, join(dirname(`${to}`), basename(`${to}`).toLowerCase()), mode))
  // Either file may be the one that fails, so both spellings are accepted.
  await expect(move(games, join(place, 'games'))).rejects.toMatchObject({ file: expect.stringMatching(/island$/i) })
  expect(await readdir(place)).toEqual([])
})
