/*
 * Builds an instance folder with files that belong to it and files that do not, then checks which
 * of them the two manifests of `InstanceManifestService` list. Modrinth is replaced by a function
 * that knows one SHA-1, and the worker by a direct call of `checksumSync`, while the resource
 * index is a real `ResourceManager`. The steps share one folder: files written halfway through
 * matter for the server manifest but come too late for the first one.
 */
import { createHash } from 'node:crypto'
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { createFabricMod } from '#tests/support/createArchive'
import { createInstanceApp, writeFiles } from '#tests/support/createInstanceApp'
import { createResourceContext } from '#tests/support/createResourceContext'
import { checksumSync } from '../../resources/checksumSync.ts'
import { kResourceContext } from '../../resources/ResourceContext.ts'
import { ResourceManager } from '../../resources/ResourceManager.ts'
import { kResourceWorker, type ResourceWorker } from '../../resources/ResourceWorker.ts'
import { InstanceManifestService } from './InstanceManifestService.ts'

test('a manifest lists what belongs to the instance, with where it can be downloaded', async () => {
  const mod = await createFabricMod('a')
  const sha1 = createHash('sha1').update(mod).digest('hex')
  const { app, getPath, path, instances } = await createInstanceApp({
    'mods/a.jar': mod,
    'mods/notes.txt': '',
    'resourcepacks/packed.zip': 'pack',
    'resourcepacks/packed.json': '',
    'resourcepacks/unpacked/assets/stone.png': '',
    'config/assets/a.toml': '',
    ...Object.fromEntries(
      [
        'versions/1/1.jar',
        '.backups/a',
        'instance-lock.json',
        'natives/a.dll',
        'server/world/level.dat',
        'server/libraries/a.jar',
        'server/.fabric/remappedJars/a.jar',
        'saves/world/session.lock',
      ].map((name) => [name, '']),
    ),
  })
  // This link leads back to the instance's own folder. The search has to stop there, or it would
  // list the same files again under `config/up/`.
  symlinkSync(path, join(path, 'config/up'))
  const url = 'https://cdn.modrinth.com/a.jar'
  const version = { id: 'v', project_id: 'p', files: [{ url, hashes: { sha1 } }] }
  const getProjectVersionsByHash = vi.fn(async (hashes: string[]) => (hashes.includes(sha1) ? { [sha1]: version } : {}))
  app.registry
    .register(kResourceContext, await createResourceContext(getPath()))
    .register(kResourceWorker, { checksum: async (file: string, algorithm: string) => checksumSync(file, algorithm) } as unknown as ResourceWorker)
    .register(CurseforgeV1Client, {} as CurseforgeV1Client)
    .register(ModrinthV2Client, { getProjectVersionsByHash } as unknown as ModrinthV2Client)
  const resources = await app.registry.getOrCreate(ResourceManager)
  // A file is looked up online only if the index has metadata for its SHA-1 but no URL. This empty
  // record puts the jar in that state. Without it, `downloads` would stay undefined.
  await resources.updateMetadata([{ hash: sha1, metadata: {} }])
  const service = await app.registry.getOrCreate(InstanceManifestService)

  // These amounts of memory are stored, but not used any more.
  await instances.editInstance({ instancePath: path, assignMemory: 'auto', minMemory: 8192, maxMemory: 8192 })
  const { files, name, minMemory, maxMemory } = await service.getInstanceManifest({ path, hashes: ['sha1', 'md5'] })
  expect([name, minMemory, maxMemory]).toEqual(['Pack', undefined, undefined])
  // Folders are read in parallel, so the order of the files is not fixed and both sides are
  // compared sorted.
  expect(files.map((file) => file.path).sort()).toEqual([
    'config/assets/a.toml',
    'mods/a.jar',
    'mods/notes.txt',
    'resourcepacks/packed.zip',
    'resourcepacks/unpacked/assets/stone.png',
  ])
  expect(files.every(({ hashes }) => hashes.sha1 && hashes.md5)).toBe(true)
  expect(files.find((file) => file.path === 'mods/a.jar')).toMatchObject({ downloads: [url], modrinth: { projectId: 'p', versionId: 'v' } })
  // The service does not wait until the index has stored the found URL, so the test has to poll
  // for it.
  await vi.waitFor(async () => expect(await resources.getUriByHash(sha1)).toEqual([url]))

  writeFiles(path, { 'kubejs/blocks.js': '', 'scripts/a.zs': '', 'server/scripts/b.zs': '' })
  const server = await service.getInstanceServerManifest({ path })
  // `scripts` exists in the server's folder, so `b.zs` is listed and the instance's `a.zs` is not.
  // `config` and `kubejs` are lacking there and come from the instance.
  expect(server.map((file) => file.path).sort()).toEqual(['config/assets/a.toml', 'kubejs/blocks.js', 'scripts/b.zs', 'world/level.dat'])
  await expect(service.getInstanceManifest({ path: '/nowhere' })).rejects.toMatchObject({ exception: { type: 'instanceNotFound' } })
})
