/*
 * Takes one asset index through the states missing, damaged and intact, and checks what
 * DiagnoseService reports for each. The steps build on each other, as they rewrite the same file
 * in one test folder. Assets may only be judged once the index itself has passed.
 */
import { createHash } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kGameDataPath } from '../../core/registry/keys.ts'
import { checksumSync } from '../../resources/checksumSync.ts'
import { kResourceWorker, type ResourceWorker } from '../../resources/ResourceWorker.ts'
import { DiagnoseService } from './DiagnoseService.ts'

test('assets are judged by a sound index alone', async () => {
  const root = createTestFolder()
  const { app } = createTestApp()
  app.registry
    .register(kGameDataPath, (...parts) => join(root, ...parts))
    .register(kResourceWorker, {
      checksum: async (path: string, algorithm: string) => checksumSync(path, algorithm),
    } as ResourceWorker)
  const service = await app.registry.getOrCreate(DiagnoseService)

  const index = JSON.stringify({ objects: { 'sound/cow.ogg': { hash: 'ab12', size: 3 } } })
  const sha1 = createHash('sha1').update(index).digest('hex')
  // The id differs from the game version, so the expected "loader" proves that the service puts
  // the id into the issue.
  const version = { id: 'loader', minecraftVersion: '1.20.1', assets: '5', assetIndex: { sha1 } } as ResolvedVersion
  const file = join(root, 'assets/indexes', `${sha1}.json`)
  const diagnose = () => service.diagnoseAssets(version)

  expect(await diagnose()).toMatchObject({ index: { type: 'missing', file, version: 'loader' }, assets: [] })
  await mkdir(join(root, 'assets/indexes'), { recursive: true })
  // Without its first five characters, the index no longer has the expected digest.
  await writeFile(file, index.slice(5))
  expect(await diagnose()).toMatchObject({ index: { type: 'corrupted', expectedChecksum: sha1 }, assets: [] })
  await writeFile(file, index)
  expect(await diagnose()).toMatchObject({ assets: [{ type: 'missing', asset: { name: 'sound/cow.ogg' } }] })

  // Without a digest, any index that is not empty passes the first check. This one only fails when
  // it is parsed, and the report then gives the name "5" in place of a checksum.
  await writeFile(join(root, 'assets/indexes/5.json'), 'no index')
  expect(await service.diagnoseAssets({ ...version, assetIndex: undefined })).toMatchObject({
    index: { type: 'missing', expectedChecksum: '5', hint: 'The asset index file is missing' },
  })
})
