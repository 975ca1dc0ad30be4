/*
 * Tests the check functions for libraries, assets, jar and asset index on real files in a test
 * folder. Each test writes some files intact, some damaged and some not at all, and then expects
 * issues for exactly the wrong ones. The expected digests are computed from short strings, so a
 * file is damaged simply by writing another string.
 */
import { createHash } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { createTestFolder } from '#tests/support/folders'
import { checksum } from '../../files/checksum.ts'
import { LibraryInfo } from '../versions/libraries.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { diagnoseAssetIndex, diagnoseAssets, diagnoseJar, diagnoseLibraries } from './diagnoseVersion.ts'

const digest = (content: string) => createHash('sha1').update(content).digest('hex')

let folder: MinecraftFolder

// Each test gets its own folder, so files written by one cannot hide an issue in another.
beforeEach(async () => {
  folder = new MinecraftFolder(createTestFolder())
})

async function write(path: string, content: string) {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, content)
}

test('exactly the missing and damaged libraries are named', async () => {
  const library = (name: string, sha1: string) => {
    const info = LibraryInfo.resolve(name)
    return { ...info, isNative: false, download: { path: info.path, sha1, size: -1, url: '' } }
  }
  // Each library stands for one case. The digest in capitals must still match, as the check lowers
  // its case. The last two have no digest, so only their size counts: "unknown" holds one byte and
  // passes, "empty" holds none and is reported.
  const libraries = [
    library('a:good:1', digest('good').toUpperCase()),
    library('a:cut:1', digest('whole')),
    library('a:missing:1', digest('x')),
    library('a:unknown:1', ''),
    library('a:empty:1', ''),
  ]
  // There is no entry for "missing", so its file is never written.
  const contents = { good: 'good', cut: 'who', unknown: 'x', empty: '' }
  for (const [name, content] of Object.entries(contents)) await write(folder.getLibraryByPath(`a/${name}/1/${name}-1.jar`), content)

  const issues = await diagnoseLibraries({ libraries } as ResolvedVersion, folder)
  expect(issues.map(({ type, library }) => [library.artifactId, type])).toEqual([
    ['cut', 'corrupted'],
    ['missing', 'missing'],
    ['empty', 'corrupted'],
  ])
  expect(issues[0]).toMatchObject({ role: 'library', expectedChecksum: digest('whole'), receivedChecksum: digest('who') })
  // The same damaged files give no issue when the signal is already aborted, so an empty list does
  // not prove that all is well.
  expect(await diagnoseLibraries({ libraries } as ResolvedVersion, folder, { signal: AbortSignal.abort() })).toEqual([])
})

test('assets of the right size are only read when asked to', async () => {
  // "swapped" is the case that matters: "wrong" has the 5 bytes of "other" but another digest.
  // "cut" has 3 bytes instead of 5, so its size already gives it away.
  const objects = {
    'sound/good.ogg': { hash: digest('good'), size: 4 },
    'sound/swapped.ogg': { hash: digest('other'), size: 5 },
    'sound/cut.ogg': { hash: digest('whole'), size: 5 },
    'sound/missing.ogg': { hash: digest('x'), size: 1 },
  }
  await write(folder.getAsset(digest('good')), 'good')
  await write(folder.getAsset(digest('other')), 'wrong')
  await write(folder.getAsset(digest('whole')), 'who')
  // The real checksum runs inside a spy, which shows the files that were read.
  const read = vi.fn(checksum)
  const find = async (strict: boolean) => (await diagnoseAssets(objects, folder, { strict, checksum: read })).map(({ asset }) => asset.name)
  expect(await find(false)).toEqual(['sound/cut.ogg', 'sound/missing.ogg'])
  expect(read).not.toHaveBeenCalledWith(folder.getAsset(digest('other')), 'sha1')
  expect(await find(true)).toEqual(['sound/swapped.ogg', 'sound/cut.ogg', 'sound/missing.ogg'])
})

test('jar and asset index are looked for where the game has them', async () => {
  const version = {
    id: 'loader',
    inheritances: ['loader', '1.20.1'],
    minecraftVersion: '1.20.1',
    assets: '5',
    assetIndex: { id: '5', sha1: digest('{}'), size: 2, totalSize: 0, url: '' },
    downloads: {},
  } as unknown as ResolvedVersion
  // The jar is expected with the game, not in the folder of the loader that inherits from it.
  expect(await diagnoseJar(version, folder)).toMatchObject({
    type: 'missing',
    version: '1.20.1',
    file: folder.getVersionJar('1.20.1'),
  })
  expect(await diagnoseJar({ ...version, inheritances: ['loader'] }, folder, { side: 'server' })).toMatchObject({
    file: folder.getVersionJar('1.20.1', 'server'),
  })
  expect(await diagnoseAssetIndex(version, folder, true)).toMatchObject({ file: folder.getAssetsIndex(digest('{}')) })
  // Without the hash flag, the index is looked up by its id "5". Its content "{}" has the expected
  // digest, so there is no issue.
  await write(folder.getAssetsIndex('5'), '{}')
  expect(await diagnoseAssetIndex(version, folder)).toBeUndefined()
})
