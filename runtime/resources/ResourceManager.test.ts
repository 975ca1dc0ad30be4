import { mkdir, readdir, rm, stat, utimes, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createResourceContext } from '#tests/support/createResourceContext'
import { getFile } from './files.ts'
import { upsertMetadata } from './metadataStore.ts'
import { ResourceManager } from './ResourceManager.ts'

async function createManager(paths: string[] = []) {
  const context = await createResourceContext()
  const manager = new ResourceManager(context)
  for (const path of paths) {
    const file = join(context.root, path)
    await mkdir(dirname(file), { recursive: true })
    await writeFile(file, path)
    const { sha1 } = await manager.getSnapshot((await getFile(file))!)
    await upsertMetadata(sha1, context, {}, [], ['http://icon'], path.toUpperCase())
  }
  return { context, manager }
}

test('files are found by what is in their names and paths, if they are still as they were', async () => {
  const { context, manager } = await createManager(['mods/a_b.jar', 'mods/axb.jar', 'mods2/a_b.jar', 'packs/a_b.zip'])
  const find = async (keyword: string, prefix: string) => (await manager.getResourcesByKeyword(keyword, prefix)).map(({ name }) => name)
  expect(await find('A_b', 'mods/')).toEqual(['MODS/A_B.JAR'])
  expect(await find('', 'mods/')).toEqual(['MODS/A_B.JAR', 'MODS/AXB.JAR'])
  const [resource] = await manager.getResourcesByKeyword('axb', '')
  expect(resource).toMatchObject({
    version: 3,
    fileName: 'axb.jar',
    icons: ['http://icon'],
    hash: (await manager.getSnapshotByDomainedPath('mods/axb.jar'))!.sha1,
  })

  const under = (await manager.getSnapshotsUnderDomainedPath('mods')).map((snapshot) => snapshot.domainedPath)
  expect(under).toEqual(['mods/a_b.jar', 'mods/axb.jar'])

  // An older file that replaces a newer one also counts as changed.
  const path = join(context.root, 'mods/axb.jar')
  await utimes(path, 1, (await stat(path)).mtimeMs / 1000 - 1000)
  await rm(join(context.root, 'mods/a_b.jar'))
  expect(await find('', 'mods/')).toEqual([])
  await expect.poll(() => manager.getSnapshotByDomainedPath('mods/axb.jar')).toBeUndefined()
  expect(await manager.getSnapshotByDomainedPath('mods/a_b.jar')).toBeDefined()
})

test('a folder can be kept present in the shared one', async () => {
  const { context, manager } = await createManager(['shaderpacks/same.zip', 'shaderpacks/taken.zip'])
  const folder = join(context.root, 'game/shaderpacks')
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, 'renamed.zip'), 'shaderpacks/same.zip')
  await writeFile(join(folder, 'taken.zip'), 'other')
  const { dispose } = manager.watchSecondary(join(context.root, 'game'), 'shaderpacks')
  await writeFile(join(folder, 'new.zip'), 'new')
  const list = () => readdir(join(context.root, 'shaderpacks'))
  await expect.poll(async () => (await list()).sort()).toEqual(['new.zip', 'same.zip', expect.stringMatching(/^taken-\d+\.zip$/), 'taken.zip'])
  dispose()
})

test('what becomes known of a content adds up', async () => {
  const { context, manager } = await createManager()
  const [reported, told] = [vi.fn(), vi.fn()]
  context.eventBus.on('resourceUpdateMetadataError', reported)
  context.eventBus.on('resourceUpdate', told)
  const [curseforge, modrinth] = [
    { projectId: 1, fileId: 2 },
    { projectId: 'p', versionId: 'v' },
  ]
  const updates = [
    { hash: 'a', metadata: { modrinth, name: '[1]' }, uris: ['x', 'x'], icons: ['2', '1'] },
    { hash: '' },
    { hash: 'a', metadata: { curseforge, modrinth: undefined, other: 1 }, uris: ['x', 'y'] },
    { hash: 'b', metadata: {} },
  ]
  expect(await manager.updateMetadata(updates)).toEqual([])
  expect(await manager.getMetadataByHash('a')).toMatchObject({ sha1: 'a', modrinth, curseforge, forge: null })
  expect(await manager.getMetadataByHashes(['b', 'c'])).toHaveLength(1)
  expect(await manager.getUriByHash('a')).toEqual(['x', 'y'])
  expect([await manager.getHashByUri('y'), await manager.getHashByUri('z')]).toEqual(['a', undefined])
  expect(reported).toHaveBeenCalledExactlyOnceWith(updates[1], expect.objectContaining({ name: 'UpdateMetadataError' }))
  expect(told).toHaveBeenCalledExactlyOnceWith(updates)
  await manager.updateMetadata([])
  expect(told).toHaveBeenCalledOnce()
})
