import { mkdir, readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { createTestFolder } from '#tests/support/folders'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { linkAssets } from './linkAssets.ts'

test('old versions find their assets under plain names, and no name leads out of the folder', async () => {
  const folder = new MinecraftFolder(createTestFolder())
  const writeIndex = (objects: object) => writeFile(folder.getAssetsIndex('f00d'), JSON.stringify({ objects }))
  const version = { assets: 'legacy', assetIndex: { sha1: 'f00d' } } as ResolvedVersion
  await mkdir(join(folder.assets, 'objects/ab'), { recursive: true })
  await mkdir(join(folder.assets, 'indexes'))
  await writeFile(folder.getAsset('ab12'), 'moo')
  await writeIndex({ 'sound/cow.ogg': { hash: 'ab12' }, 'sound/calf.ogg': { hash: 'ab12' } })
  await linkAssets(folder, version)
  await linkAssets(folder, version)
  const calf = join(folder.assets, 'virtual/legacy/sound/calf.ogg')
  expect(await readFile(calf, 'utf-8')).toBe('moo')

  await rm(folder.getAsset('ab12'))
  await writeFile(folder.getAsset('ab12'), 'mended')
  await utimes(calf, 1, 1)
  await linkAssets(folder, version)
  expect(await readFile(calf, 'utf-8')).toBe('mended')

  await writeIndex({ '../../../evil': { hash: 'ab12' } })
  await expect(linkAssets(folder, version)).rejects.toThrow('outside')
  await linkAssets(folder, { assets: '1.20' } as ResolvedVersion)
})
