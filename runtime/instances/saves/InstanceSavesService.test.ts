/*
 * Tests the service for worlds on real folders, links and archives, while games, launch events and
 * the market are faked. `start` writes the files of an instance and of the shared folder, adds
 * links, and only then initializes the service, because its start already moves worlds. Each world
 * has the name of its folder as the content of its region file, so a test can tell which world is
 * found at a path after renames and links. The list of games is shared with the fake launch
 * service, so a test starts a game by pushing to that list. Tests that need links run only where
 * the disk supports them.
 */
import { EventEmitter } from 'node:events'
import { existsSync, lstatSync, mkdirSync, readdirSync, readFileSync, symlinkSync, utimesSync } from 'node:fs'
import { rmdir, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { MarketType } from '#shared/market/MarketType'
import { canLink, canLinkFolders, keepsTimeOfReading } from '#tests/support/conditions'
import { createArchive } from '#tests/support/createArchive'
import { createInstanceApp, writeFiles } from '#tests/support/createInstanceApp'
import { createResourceContext } from '#tests/support/createResourceContext'
import { kTasks } from '../../core/tasks/keys.ts'
import { openFileSystem } from '../../formats/fileSystem/openFileSystem.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { kMarketProvider, type MarketProvider } from '../../market/MarketProvider.ts'
import { getFile } from '../../resources/files.ts'
import { ResourceManager } from '../../resources/ResourceManager.ts'
import { InstanceSavesService } from './InstanceSavesService.ts'
import { readInstanceSaveMetadata } from './readSave.ts'

// Both functions still do their real work, but as mocks they can be made to fail in single tests:
// `symlink` for a disk without links, `rmdir` for a folder that is not empty.
vi.mock(import('node:fs/promises'), async (load) => {
  const original = await load()
  return { ...original, symlink: vi.fn(original.symlink), rmdir: vi.fn(original.rmdir) }
})

/**
 * Content of a real `level.dat`, read once for all tests. Worlds need it because the service
 * parses this file, and skips worlds where that fails.
 */
let level: Buffer
beforeAll(async () => {
  const worlds = await openFileSystem(join(import.meta.dirname, '../../formats/testData/worlds.zip'))
  level = Buffer.from(await worlds.readFile('Java/level.dat'))
  worlds.close()
})

/** Paths and contents of a test's worlds, one in each of the given folders. */
const worlds = (...folders: string[]) =>
  Object.fromEntries(
    folders.flatMap((folder) => [
      [`${folder}/level.dat`, level],
      [`${folder}/region/r.0.0.mca`, folder],
      [`${folder}/session.lock`, ''],
    ]),
  )

/**
 * Starts the service for worlds in a test.
 * @param links paths in the data folder of the games, by the name of the instance's link to them
 */
async function start(files: Record<string, string | Buffer> = {}, shared: typeof files = {}, links: Record<string, string> = {}) {
  // The order matters: files and links must be there before the service is initialized, since that
  // moves worlds out of `shared-saves` and changes the links to them.
  const testApp = await createInstanceApp(files)
  const { app, path, getPath } = testApp
  writeFiles(getPath(), shared)
  for (const [link, target] of Object.entries(links)) symlinkSync(getPath(target), join(path, link))
  // Returned to the tests and read by the fake launch service at each call, so a change to this
  // array takes effect at once.
  const games: { startTime: number; side?: string; options: { gameDirectory: string } }[] = []
  // The emitter lets tests send `minecraft-exit` themselves. An instance counts as parked as long
  // as the list holds a game, whichever instance that game belongs to.
  const launch = Object.assign(new EventEmitter(), { getGameProcesses: async () => games, isStarting: () => false, isParked: async () => games.length > 0 })
  app.registry.register(LaunchService, launch as unknown as LaunchService)
  const service = await app.registry.getOrCreate(InstanceSavesService)
  await service.initialize()
  const list = (folder = join(path, 'saves')) => readdirSync(folder).sort()
  return { ...testApp, service, games, launch, list, shared: getPath('saves') }
}

/**
 * Returns the path that it was given, so that a call can stand directly in the options of an
 * import.
 */
async function pack(path: string, files: Record<string, string | Buffer>) {
  await writeFile(path, await createArchive(files))
  return path
}

// The world is called `Map 1.2` because a dot in the name of a folder must not be taken for the
// start of a file extension.
test('a world comes back as it was exported, under a free name', async () => {
  const { path: instancePath, root, service, list } = await start(worlds('saves/Map 1.2'))
  const destination = join(root, 'World.zip')
  // The world is given by its absolute path here and by its name in the later export: both forms
  // are allowed.
  await service.exportSave({ instancePath, saveName: join(instancePath, 'saves/Map 1.2'), destination })
  const importIt = () => service.importSave({ instancePath, path: destination })
  // A second click during an import creates no second copy.
  const [first, second] = await Promise.all([importIt(), importIt()])
  expect(second).toBe(first)
  // The first import has taken `World`, the archive's name without `.zip`, so the next two get the
  // numbers 1 and 2.
  const imported = [first, await importIt(), await importIt()]
  expect(imported).toEqual(['World', 'World (1)', 'World (2)'].map((name) => join(instancePath, 'saves', name)))
  // The lock file of the exported world is missing in the copy, as it only has a meaning for the
  // game that holds the world.
  expect(list(imported[1])).toEqual(['level.dat', 'region'])
  expect(readFileSync(join(imported[1]!, 'region/r.0.0.mca'), 'utf8')).toBe('saves/Map 1.2')

  // Without `zip`, the export is a plain folder, and the import below has to accept that as well.
  await service.exportSave({ instancePath, saveName: 'Map 1.2', zip: false, destination: join(root, 'Map 1.3') })
  const curseforge = { projectId: 1, fileId: 2 }
  const copy = await service.importSave({ instancePath, path: join(root, 'Map 1.3'), curseforge })
  // `.3` stays, because an extension is only cut from the names of archives.
  expect(copy).toBe(join(instancePath, 'saves/Map 1.3'))
  expect(JSON.parse(readFileSync(join(copy, '.curseforge'), 'utf8'))).toEqual(curseforge)
  // Exports are written beside their destination first. No hidden folder of that kind may remain.
  expect(list(root)).not.toContainEqual(expect.stringMatching(/^\./))
})

test('all worlds of an archive are unpacked and nothing else, and nothing is left of one that fails', async () => {
  const { path: instancePath, root, service, list } = await start()
  // `Old` lies inside another world, so it must stay a part of `Island` and not become a world of
  // its own. The third name has a leading dot and a colon, which both turn into `!`.
  const files = { 'readme.txt': '', ...worlds('maps/Island', 'maps/Island/backups/Old', 'maps/.Isl:and2') }
  await service.importSave({ instancePath, path: await pack(join(root, 'saves.zip'), files) })
  expect([list(), list(join(instancePath, 'saves/Island'))]).toEqual([
    ['!Isl!and2', 'Island'],
    ['backups', 'level.dat', 'region'],
  ])
  for (const saveName of list()) await service.deleteSave({ instancePath, saveName })
  // For an archive with a single world, the given name is used. Its folder part is dropped, so
  // `../Isl:and` becomes `Isl!and` and cannot leave the folder of worlds.
  await service.importSave({ instancePath, path: await pack(join(root, 'a.zip'), { 'readme.txt': '', ...worlds('maps/Island') }), saveName: '../Isl:and' })
  expect(list()).toEqual(['Isl!and'])
  expect(list(join(instancePath, 'saves/Isl!and'))).toEqual(['level.dat', 'region'])

  const damaged = readFileSync(join(root, 'a.zip'))
  // Clears 50 bytes: the 30 before the data of `level.dat` and the first 20 of the data. The list
  // of entries at the end of the archive stays, so the fault is met at this entry and not by a
  // missing list.
  damaged.fill(0, damaged.indexOf(level.subarray(0, 10)) - 30, damaged.indexOf(level.subarray(0, 10)) + 20)
  writeFiles(root, { 'damaged.zip': damaged, 'text.zip': 'no archive', 'folder/readme.txt': '' })
  // The name only begins like `level.dat`, so this is a valid archive without a world.
  await pack(join(root, 'empty.zip'), { 'level.dat.txt': '' })
  const illegal = { exception: { type: 'instanceImportIllegalSave' } }
  // In turn: a file that is no archive, an archive without a world, a folder without `level.dat`,
  // and a path where nothing is.
  for (const name of ['text.zip', 'empty.zip', 'folder', 'missing.zip']) {
    await expect(service.importSave({ instancePath, path: join(root, name) })).rejects.toMatchObject(illegal)
  }
  await expect(service.importSave({ instancePath, path: join(root, 'damaged.zip') })).rejects.toThrow()
  // In a zip archive, each record of the list of entries starts with the bytes `PK 01 02`. Its
  // flags are 8 bytes further on, and their lowest bit marks encryption.
  const locked = readFileSync(join(root, 'a.zip'))
  // Sets the flag for an encrypted entry.
  for (let at = locked.indexOf('PK\x01\x02'); at >= 0; at = locked.indexOf('PK\x01\x02', at + 1)) locked[at + 8]! |= 1
  // `level.dat` of a world from a phone: version, length of the rest, and the rest.
  writeFiles(root, { 'locked.zip': locked, 'phone/level.dat': Buffer.from([10, 0, 0, 0, 3, 0, 0, 0, 10, 0, 0]) })
  for (const name of ['locked.zip', 'phone']) {
    await expect(service.importSave({ instancePath, path: join(root, name) })).rejects.toMatchObject({ name: 'UnreadableSaveError' })
  }
  // The folder exists but is no instance of the launcher, so the import must stop before it writes
  // a world there.
  await expect(service.importSave({ instancePath: root, path: join(root, 'a.zip') })).rejects.toThrow('Cannot find managed instance')
  // All the failed imports together must have left neither a world nor a hidden folder.
  expect(list()).toEqual(['Isl!and'])
})

test('a world cannot be deleted while it is exported, and the export can be paused and resumed', async () => {
  const { app, path: instancePath, root, service, instances, tasks, list } = await start(worlds('saves/A', 'saves/B'))
  const { emitter } = await app.registry.get(kTasks)
  // Pauses the export as soon as its task starts, so that it still uses world A while the
  // deletions below are tried. `once` leaves later tasks alone.
  emitter.once('start', (_tree, task) => void task.pause())
  const exported = service.exportSave({ instancePath, saveName: 'A', destination: join(root, 'A.zip') })
  await vi.waitFor(() => expect(tasks[0]?.isPaused).toBe(true))
  const inUse = { name: 'FilesInUseError', task: { path: 'work.exportWorld', param: { name: 'A' } } }
  await expect(service.deleteSave({ instancePath, saveName: 'A' })).rejects.toMatchObject(inUse)
  // Deleting the whole instance would take the world away too, so it has to be refused for the
  // same reason.
  await expect(instances.deleteInstance(instancePath)).rejects.toMatchObject(inUse)
  // The export reads only A, so B is free to go even while the task is paused.
  await service.deleteSave({ instancePath, saveName: 'B' })
  await tasks[0]!.resume()
  await exported
  // The same call that was refused above succeeds now, so the export has released the world.
  await service.deleteSave({ instancePath, saveName: 'A' })

  emitter.once('start', (_tree, task) => void task.pause())
  const comeback = service.importSave({ instancePath, path: join(root, 'A.zip') })
  await vi.waitFor(() => expect(tasks.at(-1)?.isPaused).toBe(true))
  // The expectation is attached in the same step as the cancelling. Otherwise the import could
  // reject before anything handles it.
  await Promise.all([expect(comeback).rejects.toMatchObject({ name: 'CancelledError' }), tasks.at(-1)!.cancel()])
  // The hidden folder of the cancelled import may be removed after the rejection, so wait for that
  // before looking.
  await app.works.finish()
  expect(list()).toEqual([])
})

test('a copy never mixes with a world that is there', async () => {
  const { path, service, instances, list } = await start(worlds('saves/A'))
  const other = await instances.createInstance({ name: 'Other' })
  const options = { srcInstancePath: path, saveName: 'A' }
  // In its own instance the copy needs a new name, `A (1)`, while the other instance still has `A`
  // free.
  await service.cloneSave({ ...options, destInstancePath: [path, other] })
  await service.cloneSave({ ...options, destInstancePath: other, newSaveName: 'B' })
  expect([list(), list(join(other, 'saves'))]).toEqual([
    ['A', 'A (1)'],
    ['A', 'B'],
  ])
  // The valid instance comes first in the list. An `A (2)` in it would show that copying began
  // before all destinations were checked.
  await expect(service.cloneSave({ ...options, destInstancePath: [path, '/nowhere'] })).rejects.toMatchObject({
    name: 'CloneSaveInstanceNotFoundError',
    instancePath: '/nowhere',
  })
  await expect(service.cloneSave({ ...options, saveName: 'C', destInstancePath: path })).rejects.toMatchObject({ saveName: 'C' })
  expect(list()).toEqual(['A', 'A (1)'])
})

test.runIf(canLink)('worlds are shared and unshared without losing any', async () => {
  // The shared folder already has an A and a D, so the instance's A and the former folder's D can
  // only arrive there under new names with a number.
  const { path, service, shared, list, instances } = await start(worlds('saves/A', 'saves/B', 'saves/C'), worlds('saves/A', 'saves/D', 'shared-saves/D'))
  expect(list(shared)).toEqual(['A', 'D', expect.stringMatching(/^D-\d+$/)])

  // `A` sorts before `A-` and a number, so the world that was just shared has index 1.
  expect(await service.shareSave({ instancePath: path, saveName: 'A' })).toBe(join(shared, list(shared)[1]!))
  expect(list(shared)).toEqual(['A', expect.stringMatching(/^A-\d+$/), 'D', expect.stringMatching(/^D-\d+$/)])
  // Sharing has freed the name A in the instance. The world with that name in the shared folder is
  // another one, and is linked rather than copied.
  expect(await service.importSave({ instancePath: path, path: join(shared, 'A') })).toBe(join(path, 'saves/A'))
  expect(lstatSync(join(path, 'saves/A')).isSymbolicLink()).toBe(true)
  const others = await Promise.all(['One', 'Two', 'Three'].map((name) => instances.createInstance({ name })))
  await service.importSave({ instancePath: others[0]!, path: join(shared, 'A') })
  // This instance links its whole folder of worlds, not a single world. `findSharers` must
  // recognize both kinds.
  await service.linkSharedSave(others[1]!)
  expect((await service.findSharers({ instancePath: path, path: join(shared, 'A') })).games.sort()).toEqual(['One', 'Two'])
  await service.deleteSave({ instancePath: path, saveName: 'A' })
  // Only the link of this instance is gone. The two other instances still need the files.
  expect([existsSync(join(shared, 'A/level.dat')), list()]).toEqual([true, ['B', 'C']])

  // The instance now has a link to a world that is already shared. It must not be moved into the
  // shared folder as one more entry.
  symlinkSync(join(shared, 'D'), join(path, 'saves/D'))
  await service.linkSharedSave(path)
  // The six are A, D, the two with numbers, and B and C, which have just moved from the instance.
  // The link to D adds none.
  expect([await service.isSaveLinked(path), list(shared).length, list()]).toEqual([true, 6, list(shared)])
  expect((await service.getSharedSaves()).map(({ name }) => name)).toContain('C')
  await service.unlinkSharedSave(path)
  // The worlds stay in the shared folder, and the instance starts again with an empty one.
  expect([await service.isSaveLinked(path), list(shared).length, list()]).toEqual([false, 6, []])

  // None of these names an entry directly in the folder. If they were accepted, a deletion could
  // hit the whole folder, a part of a world or something outside.
  for (const saveName of ['', '.', '..', '../saves', 'B/region', shared]) {
    await expect(service.deleteSave({ saveName })).rejects.toThrow('is no name of a file')
  }
  await service.deleteSave({ saveName: 'B' })
  expect(list(shared)).not.toContain('B')
})

test.runIf(canLinkFolders)('links to the former folder of shared worlds follow the worlds', async () => {
  // One link leads to the former folder itself and one to a world in it. That world has to be
  // renamed on its way, because the shared folder has its own A.
  const links = { saves: 'shared-saves', 'server/world': 'shared-saves/A' }
  const { path, shared, list } = await start({ 'server/eula.txt': '' }, worlds('saves/A', 'shared-saves/A', 'shared-saves/B'), links)
  expect(list()).toEqual(list(shared))
  // A link that only had its folder replaced would lead to the other A, whose region file says
  // `saves/A`.
  expect(readFileSync(join(path, 'server/world/region/r.0.0.mca'), 'utf8')).toBe('shared-saves/A')
})

test('where the disk cannot have links, worlds move to the shared folder and back', async () => {
  const { path, service, shared, list } = await start(worlds('saves/A', 'server/world'), worlds('saves/B'))
  // Fails as a disk without links does. The service recognizes this by the error's code and then
  // moves or copies worlds instead.
  vi.mocked(symlink).mockRejectedValue(Object.assign(new Error('no links'), { code: 'ENOSYS' }))
  // The mock is shared by all tests of the file, so later ones would fail to create links without
  // this.
  onTestFinished(() => void vi.mocked(symlink).mockReset())
  await expect(service.linkSharedSave(path)).rejects.toThrow('keeps its own worlds')
  // The link is tried before the first world moves, so nothing has to be moved back.
  expect([list(), list(shared)]).toEqual([['A'], ['B']])
  // With no link possible, the import takes B out of the shared folder. That is why only A is
  // there after the next step.
  expect(await service.importSave({ instancePath: path, path: join(shared, 'B') })).toBe(join(path, 'saves/B'))
  await service.shareSave({ instancePath: path, saveName: 'A' })
  expect([list(), list(shared)]).toEqual([['B'], ['A']])
  await service.linkSaveAsServerWorld({ instancePath: path, saveName: 'B' })
  // B is still in the instance although the server has it too, and the server's own world was kept
  // as a backup.
  expect([list(), list(path).includes('world-backup')]).toEqual([['B'], true])
  expect(readFileSync(join(path, 'server/world/region/r.0.0.mca'), 'utf8')).toBe('saves/B')
})

test.runIf(canLink)('when not all worlds can be shared, the game keeps them', async () => {
  const { path, service, shared, list } = await start(worlds('saves/A', 'saves/B'), worlds('saves/A'))
  symlinkSync(join(shared, 'A'), join(path, 'saves/C'))
  // This is the last step of emptying the instance's folder. All worlds have moved by then, so
  // each of them has to be brought back.
  vi.mocked(rmdir).mockRejectedValueOnce(new Error('not empty'))
  await expect(service.linkSharedSave(path)).rejects.toThrow('not empty')
  // A had to take another name in the shared folder, but returns under its own. C is a link again,
  // and no unfinished link lies beside the folder.
  expect([list(), list(shared), list(path)]).toEqual([['A', 'B', 'C'], ['A'], expect.not.arrayContaining([expect.stringMatching(/^\.saves/)])])
})

test('a world that is being played stays where it is', async () => {
  const { path: instancePath, service, games, list } = await start(worlds('saves/A', 'saves/B'))
  // The start lies a second ahead, so that the lock files that were just written count as older
  // than the game.
  games.push({ startTime: Date.now() + 1000, options: { gameDirectory: instancePath } })
  // Now the lock of A is newer than the game's start, which marks A as played. The lock of B stays
  // older.
  utimesSync(join(instancePath, 'saves/A/session.lock'), new Date(), new Date(Date.now() + 5000))
  const played = { name: 'SaveInUseError' }
  await expect(service.deleteSave({ instancePath, saveName: 'A' })).rejects.toMatchObject(played)
  await expect(service.shareSave({ instancePath, saveName: 'A' })).rejects.toMatchObject(played)
  await expect(service.linkSharedSave(instancePath)).rejects.toMatchObject(played)
  await expect(service.linkSaveAsServerWorld({ instancePath, saveName: 'A' })).rejects.toMatchObject(played)
  // A running game protects only the world that it plays, not the others of its instance.
  await service.deleteSave({ instancePath, saveName: 'B' })
  expect(list()).toEqual(['A'])
  // Neither a game of another instance nor this server, which runs another world, uses the world.
  games[0]!.options.gameDirectory = join(instancePath, '../Other')
  games.push({ ...games[0]!, side: 'server', options: { gameDirectory: instancePath } })
  await service.deleteSave({ instancePath, saveName: 'A' })
  expect(list()).toEqual([])
})

test.runIf(canLinkFolders)('a server starts on no world that is being played, and again after another server', async () => {
  const { path: instancePath, service, games, launch } = await start(worlds('saves/A'))
  const link = () => service.linkSaveAsServerWorld({ instancePath, saveName: 'A' })
  await link()
  // The lock file was written after this start, so the game seems to play the world.
  games.push({ startTime: Date.now() - 1000, options: { gameDirectory: instancePath } })
  // The server already has the world, so this call has nothing to link. It must reject all the
  // same.
  await expect(link()).rejects.toMatchObject({ name: 'SaveInUseError' })
  // A lock that is older than the server's end is the server's, even if a game has been running all the time.
  utimesSync(join(instancePath, 'saves/A/session.lock'), new Date(), new Date(Date.now() - 500))
  launch.emit('minecraft-exit', { side: 'server', gameDirectory: instancePath })
  // The service handles the exit in its own time, so the call is repeated until it no longer
  // rejects.
  await vi.waitFor(link)
})

test('pages follow the worlds of an instance; what a game writes is read after its end', async () => {
  const { path, service, games, launch } = await start({ ...worlds('saves/A', 'saves/.hidden'), 'saves/Bad/level.dat': 'bad' })
  const state = await service.watch(path)
  const getNames = () => state.saves.map(({ name }) => name).sort()
  // The hidden folder is no world, and the one with an unreadable `level.dat` is skipped without
  // failing the whole list.
  expect(getNames()).toEqual(['A'])
  expect(state.saves[0]).toMatchObject({ instanceName: 'Pack', path: join(path, 'saves/A'), levelName: expect.any(String) })
  expect(new URL(state.saves[0]!.icon).searchParams.get('path')).toBe(join(path, 'saves/A/icon.png'))

  games.push({ startTime: Date.now(), options: { gameDirectory: path } })
  // The additional byte changes the size of A's `level.dat`, the file that is watched. The marker
  // alone would not be noticed.
  writeFiles(path, { ...worlds('saves/New'), 'saves/A/.curseforge': '{ "fileId": 1 }', 'saves/A/level.dat': Buffer.concat([level, Buffer.alloc(1)]) })
  // A new world appears during the game, as pages do not have it yet. Only changes to known worlds
  // wait.
  await vi.waitFor(() => expect(getNames()).toEqual(['A', 'New']))
  expect(state.saves.find(({ name }) => name === 'A')!.curseforge).toBeUndefined()
  // Gives the change of A time to arrive during the game. If it came after the end, it would be
  // read at once and the waiting would not be tested.
  await new Promise((resolve) => setTimeout(resolve, 200))
  games.pop()
  launch.emit('minecraft-exit', { gameDirectory: path })
  await vi.waitFor(() => expect(state.saves.find(({ name }) => name === 'A')!.curseforge).toEqual({ fileId: 1 }))

  // Where links are possible, the deletion happens in the shared folder, and must be noticed
  // through the instance's link to it.
  if (canLinkFolders) await service.linkSharedSave(path)
  await service.deleteSave({ instancePath: canLinkFolders ? undefined : path, saveName: 'A' })
  await vi.waitFor(() => expect(getNames()).toEqual(['New']))
})

test.runIf(canLinkFolders)('a server runs the world that it was given, and its own is kept', async () => {
  // The name `world-backup` is already taken, so the server's own world has to find another one.
  const { path: instancePath, getPath, service, list } = await start({ ...worlds('saves/A', 'saves/B', 'server/world'), 'world-backup/a': '' })
  const world = join(instancePath, 'server/world')
  expect(await service.getLinkedSaveWorld(instancePath)).toBe(world)
  // Takes a name, then an absolute path, then the world that the server already has. None of them
  // may replace the first backup.
  for (const saveName of ['A', join(instancePath, 'saves/B'), 'B']) await service.linkSaveAsServerWorld({ instancePath, saveName })
  expect(await service.getLinkedSaveWorld(instancePath)).toBe(join(instancePath, 'saves/B'))
  expect(list(join(instancePath, 'world-backup-backup'))).toContain('level.dat')
  expect(list()).toEqual(['A', 'B'])
  // The world that the server has by a link is not counted a second time. The two backups are the
  // server's.
  expect(await service.listOwnWorlds(instancePath)).toEqual(['A', 'B', 'world-backup', 'world-backup-backup'])
  await expect(service.linkSaveAsServerWorld({ instancePath, saveName: 'C' })).rejects.toThrow('The save is not found.')

  await service.deleteSave({ instancePath, saveName: 'B' })
  // The server's link would lead nowhere now, so there is no world to report.
  expect(await service.getLinkedSaveWorld(instancePath)).toBeUndefined()
  await service.linkSaveAsServerWorld({ instancePath, saveName: 'A' })
  expect(await service.getLinkedSaveWorld(instancePath)).toBe(join(instancePath, 'saves/A'))

  // The world moves to the shared folder, and the server continues with it.
  await service.shareSave({ instancePath, saveName: 'A' })
  expect(await service.getLinkedSaveWorld(instancePath)).toBe(getPath('saves/A'))
})

test.runIf(canLink)('a server goes on with its world when the game shares its worlds or gives up shared ones, whatever others are called', async () => {
  const { path: instancePath, getPath, service } = await start(worlds('saves/A'), worlds('saves/A'))
  const readWorld = () => readFileSync(join(instancePath, 'server/world/region/r.0.0.mca'), 'utf8')
  // Marks the instance's A, as the shared folder has a different world with the same name.
  writeFiles(instancePath, { 'saves/A/region/r.0.0.mca': 'mine' })
  await service.linkSaveAsServerWorld({ instancePath, saveName: 'A' })
  await service.linkSharedSave(instancePath)
  // The instance's A was renamed in the shared folder. A server that looked for the old name would
  // run the other A.
  expect(readWorld()).toBe('mine')
  expect(await service.getLinkedSaveWorld(instancePath)).toMatch(join(instancePath, 'saves'))
  await service.unlinkSharedSave(instancePath)
  expect(readWorld()).toBe('mine')

  await service.importSave({ instancePath, path: getPath('saves/A') })
  await service.linkSaveAsServerWorld({ instancePath, saveName: 'A' })
  // Deletes just the link in the instance. The server has to be led to the shared world before
  // that link is gone.
  await service.deleteSave({ instancePath, saveName: 'A' })
  expect(readWorld()).toBe('saves/A')
})

test('a world from the market is unpacked, and its archive goes when nobody has used it for days', async () => {
  const shared = { 'saves/old.zip': 'a', 'saves/new.zip': 'b', 'saves/mine.zip': 'c', 'saves/World/level.dat': level }
  const { app, path: instancePath, getPath, service, list } = await start({}, shared)
  const resources = new ResourceManager(await createResourceContext(getPath()))
  for (const name of Object.keys(shared)) {
    utimesSync(getPath(name), 0, 0)
    const { sha1 } = await resources.getSnapshot((await getFile(getPath(name)))!)
    // The times are set again after the hash was taken, as reading a file can renew its time of
    // access. Only `new.zip` counts as read just now.
    utimesSync(getPath(name), name.includes('new') ? new Date() : 0, 0)
    // `mine.zip` is as old as `old.zip`, but has no data from the market, so it has to stay.
    if (!name.includes('mine')) await resources.updateMetadata([{ hash: sha1, metadata: { curseforge: { projectId: 1, fileId: 2 } } }])
  }
  app.registry.register(ResourceManager, resources)
  if (keepsTimeOfReading) await vi.waitFor(() => expect(list(getPath('saves'))).toEqual(['World', 'mine.zip', 'new.zip']))

  // Puts the archive into the folder that the service asks for, as the result of `installFile` is
  // imported from its path.
  const installFile = vi.fn(async ({ directory }) => [
    { path: await pack(join(directory, 'Map.zip'), worlds('Map')), metadata: { curseforge: { projectId: 3, fileId: 4 } } },
  ])
  app.registry.register(kMarketProvider, { installFile } as unknown as MarketProvider)
  const request = { instancePath, file: { fileId: 4 } }
  expect(await service.installFromMarket({ market: MarketType.CurseForge, ...request })).toBe(join(instancePath, 'saves/Map'))
  // The ids are those that the provider returned with the file. The request had no project at all.
  expect((await readInstanceSaveMetadata(join(instancePath, 'saves/Map'))).curseforge).toEqual({ projectId: 3, fileId: 4 })
  // This is valid JSON of 3003 characters, but an array and not an object with ids. The world must
  // still be readable, just without the marker.
  await writeFile(join(instancePath, 'saves/Map/.curseforge'), `[${'[],'.repeat(1000)}0]`)
  expect((await readInstanceSaveMetadata(join(instancePath, 'saves/Map'))).curseforge).toBeUndefined()
  await expect(service.installFromMarket({ market: MarketType.Modrinth, ...request })).rejects.toThrow('Unsupported market type')
})

test('what a crash left of an import is deleted', async () => {
  const { path, service, list } = await start()
  // A hidden folder like this is where an import prepares its worlds before they get their names.
  mkdirSync(join(path, 'saves/.unfinished-world.1/region'), { recursive: true })
  await service.watch(path)
  expect(list()).toEqual([])
})
