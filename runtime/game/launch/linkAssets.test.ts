/*
 * Runs `linkAssets` on real temporary folders in one long scenario. Every step works on the files
 * that the steps before it left behind, so their order matters.
 */
import { mkdir, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { createTestFolder } from '#tests/support/folders'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { linkAssets } from './linkAssets.ts'

test('old versions find their assets under plain names, and no name leads out of the folder', async () => {
  const folder = new MinecraftFolder(createTestFolder())
  const writeIndex = (objects: object, rest = {}) => writeFile(folder.getAssetsIndex('f00d'), JSON.stringify({ objects, ...rest }))
  const game = { gamePath: createTestFolder() }
  const version = { assets: 'legacy', assetIndex: { sha1: 'f00d' } } as ResolvedVersion
  await mkdir(join(folder.assets, 'objects/ab'), { recursive: true })
  await mkdir(join(folder.assets, 'indexes'))
  await writeFile(folder.getAsset('ab12'), 'moo')
  await writeIndex({ 'sound/cow.ogg': { hash: 'ab12' }, 'sound/calf.ogg': { hash: 'ab12' } })
  await linkAssets(folder, version, game)
  await linkAssets(folder, version, game)
  const calf = join(folder.assets, 'virtual/legacy/sound/calf.ogg')
  expect(await readFile(calf, 'utf-8')).toBe('moo')

  // The asset is removed first because writing in place could also change `calf`, if the two are
  // one hard-linked file.
  await rm(folder.getAsset('ab12'))
  await writeFile(folder.getAsset('ab12'), 'mended')
  // Dates the linked file to 1970, so it is older than the mended asset and gets replaced.
  await utimes(calf, 1, 1)
  await linkAssets(folder, version, game)
  expect(await readFile(calf, 'utf-8')).toBe('mended')
  expect(await readdir(game.gamePath)).toEqual([])

  await writeIndex({ 'sound/cow.ogg': { hash: 'ab12' } }, { map_to_resources: true })
  await linkAssets(folder, version, game)
  // If this file were a hard link, the write would reach the shared asset too.
  await writeFile(join(game.gamePath, 'resources/sound/cow.ogg'), 'a louder one')
  await linkAssets(folder, version, game)
  expect(await readFile(join(game.gamePath, 'resources/sound/cow.ogg'), 'utf-8')).toBe('a louder one')
  expect(await readFile(folder.getAsset('ab12'), 'utf-8')).toBe('mended')

  // From `virtual/legacy`, three steps up lead out of the assets folder.
  await writeIndex({ '../../../evil': { hash: 'ab12' } })
  await expect(linkAssets(folder, version, game)).rejects.toThrow('outside')
  // This version has no `assetIndex`, so it must return before any index is read.
  await linkAssets(folder, { assets: '1.20' } as ResolvedVersion, game)
})
