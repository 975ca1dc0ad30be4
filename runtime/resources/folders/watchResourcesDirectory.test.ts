/*
 * Runs folder watchers on real folders and compares the state that pages follow with what is on
 * the disk. Each test changes files, then polls the state, since changes arrive with a delay.
 * Calls of `hashAndFileType` and `parse` are counted to prove that known contents are not read
 * again. Several tests open a second watcher on the same context, which stands for a later start
 * with the same index.
 */
import { createHash } from 'node:crypto'
import { cp, link, mkdir, rename, rm, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ResourceUpdateKind, type ResourceDomain } from '#shared/resources/Resource'
import { isWindows } from '#tests/support/conditions'
import { createArchive, createFabricMod } from '#tests/support/createArchive'
import { createResourceContext } from '#tests/support/createResourceContext'
import { getFile } from '../files.ts'
import { ResourceManager } from '../ResourceManager.ts'
import type { JobRunner } from './ResourceWatcher.ts'

type Context = Awaited<ReturnType<typeof createResourceContext>>

/**
 * Creates the folder before watching it and returns once the known files are in the state. Some
 * tests dispose the watcher themselves, so `dispose` has to bear the second call at the end of the
 * test.
 */
async function watchFolder(context: Context, domain: ResourceDomain = 'mods', runJob: JobRunner = (job) => job()) {
  const folder = join(context.root, domain)
  await mkdir(folder, { recursive: true })
  const manager = new ResourceManager(context)
  const watcher = manager.watch(folder, domain, runJob)
  onTestFinished(() => watcher.dispose())
  await watcher.ready
  /** Returns the id or description from each file's metadata, by file name. */
  const show = () => {
    // `fabric` can be one object or a list of them, and `flat` makes both a list. A file without
    // metadata gives undefined.
    const describe = ({ fabric, resourcepack }: any) => [fabric].flat()[0]?.id ?? resourcepack?.description
    return Object.fromEntries(watcher.state.files.map(({ fileName, metadata }) => [fileName, describe(metadata)]))
  }
  // A string becomes a mod with that id, while a buffer is written as it is, which allows damaged
  // files.
  const write = async (name: string, mod: string | Buffer) => writeFile(join(folder, name), typeof mod === 'string' ? await createFabricMod(mod) : mod)
  return { folder, manager, watcher, show, write }
}

test('what happens in a folder shows, and is read only once', async () => {
  const context = await createResourceContext()
  const { folder, watcher, show, write } = await watchFolder(context)
  for (const id of ['a', 'b', 'c']) await write(`${id}.jar`, id)
  // Not a resource by its name, so it must not show up in any expected state.
  await write('notes.txt', 'd')
  await expect.poll(show).toEqual({ 'a.jar': 'a', 'b.jar': 'b', 'c.jar': 'c' })

  await rename(join(folder, 'a.jar'), join(folder, 'a.jar.disabled'))
  await link(join(folder, 'a.jar.disabled'), join(folder, 'same.jar'))
  // Written under a hidden name and then renamed, `b.jar` is replaced by a whole file in one step.
  await write('.d.jar', 'd')
  await rename(join(folder, '.d.jar'), join(folder, 'b.jar'))
  await rm(join(folder, 'c.jar'))
  const changed = { 'a.jar.disabled': 'a', 'same.jar': 'a', 'b.jar': 'd' }
  await expect.poll(show).toEqual(changed)
  // The four are the contents a, b, c and d. Renaming a file or adding a hard link keeps the
  // inode, so neither costs another hash.
  expect(context.hashAndFileType).toHaveBeenCalledTimes(4)

  await watcher.dispose()
  // Renamed while nobody watches, so the second watcher has to recognize the file by what is
  // stored.
  await rename(join(folder, 'b.jar'), join(folder, 'd.jar'))
  const next = await watchFolder(context)
  // There is no polling here: known files have to be in the state as soon as `ready` resolves.
  expect(next.show()).toEqual({ 'a.jar.disabled': 'a', 'same.jar': 'a', 'd.jar': 'd' })
  expect(context.hashAndFileType).toHaveBeenCalledTimes(4)
  const listStored = async () => (await next.manager.getSnapshotsUnderDomainedPath('mods')).map((snapshot) => snapshot.domainedPath).sort()
  // The stored paths catch up a little later. The row of `b.jar` has to go, and `d.jar` has to be
  // there instead.
  await expect.poll(listStored).toEqual(['mods/a.jar.disabled', 'mods/d.jar', 'mods/same.jar'])
  expect(context.logger.error).not.toHaveBeenCalled()
})

test('what an installation has read before it lets the folder have its turn is not read again', async () => {
  const context = await createResourceContext()
  // The runner plays the installation: it takes the snapshot itself and waits until that is stored
  // before it starts the job. The job then has to find the snapshot in the index, so the only hash
  // is the one taken here.
  const { folder, manager, show, write } = await watchFolder(context, 'mods', async (job) => {
    const { sha1 } = await manager.getSnapshot((await getFile(join(folder, 'a.jar')))!)
    await vi.waitFor(async () => expect(await manager.getSnapshotByHash(sha1)).toBeDefined())
    await job()
  })
  await write('.a.jar', 'a')
  await rename(join(folder, '.a.jar'), join(folder, 'a.jar'))
  await expect.poll(show).toEqual({ 'a.jar': 'a' })
  expect(context.hashAndFileType).toHaveBeenCalledTimes(1)
})

test('many mods that are switched at once are never missed', async () => {
  const { folder, watcher, show, write } = await watchFolder(await createResourceContext())
  const names = Array.from({ length: 30 }, (_, index) => `${index}.jar`)
  for (const name of names) await write(name, name)
  await expect.poll(() => Object.keys(show())).toHaveLength(30)

  const counts = new Set<number>()
  // Wraps the update of the state to record the number of files after every batch, including
  // states that polling would miss.
  const update = watcher.state.filesUpdates.bind(watcher.state)
  watcher.state.filesUpdates = (operations) => {
    update(operations)
    counts.add(watcher.state.files.length)
  }
  await Promise.all(names.map((name) => rename(join(folder, name), join(folder, `${name}.disabled`))))
  await expect.poll(() => Object.keys(show()).every((name) => name.endsWith('.disabled'))).toBe(true)
  // A rename has to remove the old path and add the new one in the same batch. Split up, it would
  // leave a count such as 29 or 31 in between.
  expect([...counts]).toEqual([30])
})

test('files out of an archive are told apart, though they all have one time', async () => {
  const context = await createResourceContext()
  const { folder, show, write } = await watchFolder(context)
  for (const mods of [
    ['a', 'b'],
    ['c', 'd'],
  ]) {
    for (const [index, id] of mods.entries()) {
      // In the second round, new files take the names of the old ones. `force` is for the first
      // round, when there is nothing to remove yet.
      await rm(join(folder, `${index}.jar`), { force: true })
      await write(`${index}.jar`, id)
      // The same whole second for all files, so the time cannot tell the `0.jar` of the second
      // round from that of the first.
      await utimes(join(folder, `${index}.jar`), 1e9, 1e9)
    }
    await expect.poll(show).toEqual({ '0.jar': mods[0], '1.jar': mods[1] })
  }
})

test('a file that one call has written is read again once it is whole, though it got no other time', async () => {
  const context = await createResourceContext()
  const { folder, manager, watcher, show } = await watchFolder(context)
  const path = join(folder, 'a.jar')
  const mod = await createFabricMod('a')
  const time = new Date(1_700_000_000_123)
  const writeAt = async (content: Buffer) => {
    // Writing over the file keeps its inode, and `utimes` puts the same time back, so only the
    // size and the content differ between the two calls.
    await writeFile(path, content)
    await utimes(path, time, time)
  }
  await writeAt(mod.subarray(0, 100))
  // Waits until the cut file has been read and has failed. Otherwise the whole one could arrive
  // before the first reading, and nothing would have to be read again.
  await expect.poll(() => context.logger.error).toHaveBeenCalled()
  await writeAt(mod)
  await expect.poll(show).toEqual({ 'a.jar': 'a' })
  // The hash of the whole content is in the index only if the second reading took a new snapshot
  // instead of using that of the first 100 bytes.
  const sha1 = createHash('sha1').update(mod).digest('hex')
  const findStored = () => manager.getSnapshotByHash(sha1)
  await expect.poll(findStored).toMatchObject({ size: mod.length })

  // Older versions of the launcher stored no size, and could store the hash of half a file.
  await watcher.dispose()
  // Path, inode and time in the row still fit the file. As its hash is now wrong, `findStored`
  // finds nothing until the file has been hashed again.
  await context.db.updateTable('snapshots').set({ size: null, sha1: 'half' }).execute()
  await watchFolder(context)
  await expect.poll(findStored).toMatchObject({ size: mod.length })
})

test('an unpacked pack shows once it is there, and again when something in it has changed', async () => {
  const context = await createResourceContext()
  const { folder, show } = await watchFolder(context, 'resourcepacks')
  const write = (description: string) => writeFile(join(folder, 'pack/pack.mcmeta'), JSON.stringify({ pack: { pack_format: 8, description } }))
  // The pack starts without its `pack.mcmeta`, as while it is still being unpacked, so there is no
  // description yet.
  await mkdir(join(folder, 'pack/assets'), { recursive: true })
  await expect.poll(show).toEqual({ pack: undefined })
  await write('first')
  await expect.poll(show).toEqual({ pack: 'first' })
  // Writing to an existing file does not change the time of the folder around it, so the pack has
  // to be read again because of the change inside.
  await write('other')
  await expect.poll(show).toEqual({ pack: 'other' })
  await cp(join(folder, 'pack'), join(folder, 'copy'), { recursive: true })
  await rm(join(folder, 'pack'), { recursive: true })
  await expect.poll(show).toEqual({ copy: 'other' })
})

test('a bad file costs itself alone, until it is mended', async () => {
  const context = await createResourceContext()
  const { watcher, show, write } = await watchFolder(context)
  const mod = await createFabricMod('good')
  // In an object literal, `__proto__` sets the prototype, which `JSON.stringify` leaves out. The
  // archive therefore gets that key by a replacement in the finished text. The icon lies outside
  // the archive, and the list of jars has a missing file and a number.
  const hostile = { id: 'x', version: '1', __proto__: { id: 'y' }, icon: '../secret.png', jars: [{ file: 'none' }, 7] }
  await write('good.jar', mod)
  // The last 30 bytes include the end record of the zip, without which the archive cannot be
  // opened.
  await write('cut.jar', mod.subarray(0, -30))
  await write('text.jar', Buffer.from('hello'))
  await write('hostile.jar', await createArchive({ 'fabric.mod.json': JSON.stringify(hostile).replace('{', '{"__proto__":{"id":"z"},') }))
  // A damaged mod has to be shown, so that the user can delete it.
  await expect.poll(show).toEqual({ 'good.jar': 'good', 'hostile.jar': 'x', 'cut.jar': undefined, 'text.jar': undefined })
  const error = { exception: { type: 'parseResourceException', code: 'InvalidZipFileError' } }
  // Exactly two errors, for `cut.jar` and `text.jar`. The odd values in `hostile.jar` must not
  // cause one.
  await expect.poll(() => context.logger.error.mock.calls.flat()).toEqual([expect.objectContaining(error), expect.objectContaining(error)])
  expect(watcher.state.files.every(({ metadata }) => !JSON.stringify(metadata).includes('__proto__'))).toBe(true)

  // The two files swap roles: the cut one is mended and the good one is cut, so metadata has to
  // appear for one and vanish for the other.
  await write('cut.jar', mod)
  await write('good.jar', mod.subarray(0, -30))
  await expect.poll(show).toEqual({ 'cut.jar': 'good', 'hostile.jar': 'x', 'good.jar': undefined, 'text.jar': undefined })
})

test('news about a content reaches its files, also those that are being read', async () => {
  const context = await createResourceContext()
  const { manager, watcher, write } = await watchFolder(context)
  // Keeps the original function, since the replacement below calls it and would otherwise call
  // itself.
  const { parse } = context
  const modrinth = { projectId: 'p', versionId: 'v' }
  context.parse = vi.fn(async (request) => {
    const result = await parse(request)
    const hash = (await context.hashAndFileType(request.path))[0]
    // The update comes after the file was parsed but before the result is returned, so the file is
    // not in the state yet and could miss it.
    await manager.updateMetadata([{ hash, metadata: { modrinth }, uris: ['modrinth:p:v:a.jar'] }])
    return result
  })
  await write('a.jar', 'a')
  await expect.poll(() => watcher.state.files).toMatchObject([{ metadata: { modrinth, fabric: { id: 'a' } } }])
  // The index needs both parts as well: storing the parsed metadata must not overwrite the update
  // that came first.
  expect(await manager.getMetadataByHashes([(await manager.getHashByUri('modrinth:p:v:a.jar'))!])).toMatchObject([{ modrinth, fabric: { id: 'a' } }])
})

test('what is new about the thousands of files of a modpack reaches only the folder that has one of them', async () => {
  const context = await createResourceContext()
  const { manager, watcher, write } = await watchFolder(context)
  const { state: packs } = await watchFolder(context, 'resourcepacks').then(({ watcher }) => watcher)
  await write('a.jar', 'a')
  await expect.poll(() => watcher.state.files).toHaveLength(1)
  // The spies start only after `a.jar` is shown, so they record nothing but the effect of the
  // update below.
  const changes = [watcher.state, packs].map((state) => vi.spyOn(state, 'filesUpdates'))
  const { hash } = watcher.state.files[0]!
  const news = { hash, metadata: { modrinth: { projectId: 'p', versionId: 'v' } } }
  // The 3000 hashes from `0` to `2999` belong to no file here. Only the last entry fits `a.jar`.
  await manager.updateMetadata([...Array.from({ length: 3000 }, (_, index) => ({ ...news, hash: `${index}` })), news])
  await expect.poll(() => watcher.state.files).toMatchObject([news])
  // Flattening the calls, their arguments and the operations leaves a single operation with a
  // single update. The folder of packs gets no call at all.
  expect(changes.map(({ mock }) => mock.calls.flat(3))).toEqual([[[news], ResourceUpdateKind.Update], []])
})

test('a folder that is away and comes back is not read again', async () => {
  const context = await createResourceContext()
  const { folder, show, write, watcher } = await watchFolder(context)
  await write('a.jar', 'a')
  await expect.poll(show).toEqual({ 'a.jar': 'a' })
  await rename(folder, `${folder}-away`)
  // Windows reports changes inside a folder, but not that the folder itself was moved.
  if (isWindows) await watcher.revalidate()
  await expect.poll(show).toEqual({})
  await rename(`${folder}-away`, folder)
  await expect.poll(show).toEqual({ 'a.jar': 'a' })
  // Moving the folder keeps the inodes and times of its files, so the stored snapshots still fit
  // when it is back.
  expect(context.hashAndFileType).toHaveBeenCalledOnce()
  // A new file proves that the folder is being watched again, and not just listed once.
  await write('b.jar', 'b')
  await expect.poll(show).toEqual({ 'a.jar': 'a', 'b.jar': 'b' })
})

test('mods of which an earlier version has left out something are read again, and all once the index is damaged', async () => {
  const context = await createResourceContext()
  // The id `addon` is not in the archive, which says `main`. Whenever `main` shows later, it was
  // read from the file and not from this stored metadata.
  const forge = { modid: 'addon', modsToml: [], modContainers: [], carriedMods: [] } as any
  const first = await watchFolder(context)
  await first.write('a.jar', await createArchive({ 'mcmod.info': [{ modid: 'main' }] }))
  const list = ({ watcher }: typeof first) => watcher.state.files.map(({ metadata }) => metadata.forge?.modid)
  await expect.poll(() => list(first)).toEqual(['main'])
  await first.watcher.dispose()
  // Done after `dispose`, so that the first watcher cannot interfere.
  await context.db.updateTable('resources').set({ forge }).execute()
  const second = await watchFolder({ ...context, contentsReadAgain: new Set() })
  await expect.poll(() => list(second)).toEqual(['main'])
  await second.watcher.dispose()
  // One parse for the first watcher and one more for the second.
  expect(context.parse).toHaveBeenCalledTimes(2)

  // Without the table there is no stored metadata left, so the file itself has to supply it.
  await context.db.schema.dropTable('resources').execute()
  const third = await watchFolder(context)
  await expect.poll(() => list(third)).toEqual(['main'])
})
