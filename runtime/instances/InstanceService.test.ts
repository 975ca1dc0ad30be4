/*
 * Runs `InstanceService` on real files in a fresh folder per test, and checks both its state and
 * what it leaves on disk. `start` builds a new app and service on the same `root`, so a second
 * call in a test stands for the next start of the launcher, or for a second launcher beside the
 * first. Expectations on a service's state show what it holds in memory, those on `await start()`
 * what can be read back from the files. Failures of the disk come from three mocked functions of
 * `node:fs/promises`, while the tests' own file access uses `node:fs` and avoids the mocks.
 */
import {
  cpSync,
  existsSync,
  linkSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { copyFile, symlink, unlink } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { canLink, hasFileModes, ignoresCase } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { listEntries } from '#tests/support/listFiles'
import { ImageStorage } from '../core/media/ImageStorage.ts'
import { kGameDataPath } from '../core/registry/keys.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { pluginTasks } from '../core/tasks/pluginTasks.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { LockKey } from '../game/versions/LockKey.ts'
import { InstanceService } from './InstanceService.ts'

// The wrappers call the real functions until a test gives them another behaviour. The other
// functions of the module stay as they are.
vi.mock(import('node:fs/promises'), async (load) => {
  const original = await load()
  return { ...original, unlink: vi.fn(original.unlink), copyFile: vi.fn(original.copyFile), symlink: vi.fn(original.symlink) }
})

let root: string
let testApp: ReturnType<typeof createTestApp>

beforeEach(() => {
  // Brings back the real `unlink` that was passed to `vi.fn`. The other two mocks need no reset,
  // as tests replace them for a single call.
  vi.mocked(unlink).mockReset()
  root = createTestFolder()
})

/** Starts the launcher with the files in `root`. */
async function start() {
  // The variable refers to the app started last. A test that starts twice can no longer reach the
  // first app through it, but the first service goes on working.
  testApp = createTestApp()
  const { app } = testApp
  // Has to come before the service is created, as its constructor already asks for the path of
  // `instances.json`.
  Object.assign(app, { appDataPath: join(root, 'data') })
  app.registry
    .register(kGameDataPath, (...parts) => join(root, 'games', ...parts))
    .register(ServiceStateManager, new ServiceStateManager(app))
    .register(ImageStorage, new ImageStorage(join(root, 'images')))
  pluginTasks(app)
  const service = await app.registry.getOrCreate(InstanceService)
  // When this resolves, the instances on disk are in the state. The deletion of unfinished folders
  // may still be going on.
  await service.initialize()
  return service
}

/**
 * Path in the folder where the launcher creates its own instances. Without arguments it is that
 * folder itself.
 */
const managed = (...parts: string[]) => join(root, 'games/instances', ...parts)
const read = (path: string) => JSON.parse(readFileSync(path, 'utf8'))

/**
 * Strings are written as they are, which allows damaged JSON. Objects become JSON, and without
 * content the file is empty.
 */
function write(path: string, content: object | string = '') {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, typeof content === 'string' ? content : JSON.stringify(content))
}

const getNames = ({ state }: InstanceService) => state.instances.map(({ name, path }) => [name, path])

test('what is created and edited is there at the next start, every field of it', async () => {
  const service = await start()
  const launch = { preExecuteCommand: 'a', env: { A: '1' }, maxMemory: 4096, mcOptions: ['-x'] }
  const options = { ...launch, runtime: { fabricLoader: '0.15' }, tags: ['t'] }
  const path = await service.createInstance({ name: ' My pack ', minMemory: 0, vmOptions: [], ...options })
  expect(path).toBe(managed('My pack'))
  const created = service.state.all[path]!
  // The options name no Minecraft version, so the record gets the latest release that the version
  // service knows.
  const runtime = { minecraft: '1.21.8', fabricLoader: '0.15', forge: '' }
  expect(created).toMatchObject({ ...options, name: 'My pack', runtime })
  // On creation, a memory of 0 and an empty list of options count as not set.
  expect([created.minMemory, created.vmOptions]).toEqual([undefined, undefined])

  const edit = { preExecuteCommand: 'b', env: {}, server: { host: 'mc.example' }, tags: ['u'] }
  // An explicit `undefined` clears `maxMemory`, whereas `runtime` is merged: `fabricLoader` stays
  // at 0.15 although the edit does not mention it.
  await service.editInstance({ instancePath: path, ...edit, maxMemory: undefined, runtime: { minecraft: '1.20.1' } })
  // The test does not await this write, so the launcher has to finish it before it ends.
  service.state.instanceEdit({ path, playtime: 7 })
  // One of the disposers waits for the pending writes of the records. Without this, the next start
  // could read the file before the playtime is in it.
  await Promise.all(testApp.disposers.map((dispose) => dispose()))
  const { all } = (await start()).state
  expect(all[path]).toMatchObject({ ...edit, playtime: 7, maxMemory: undefined, runtime: { ...runtime, minecraft: '1.20.1' } })
})

test('two launchers with the same games keep what each of them has changed', async () => {
  const first = await start()
  const instancePath = await first.createInstance({ name: 'Pack', author: 'a', playtime: 5 })
  // Starts before the edits below, so its memory still holds author `a` and a playtime of 5 when
  // it saves.
  const second = await start()
  await first.editInstance({ instancePath, author: 'b', maxMemory: 4096, playtime: 15 })
  await second.editInstance({ instancePath, icon: 'c', playtime: 6 })
  await first.editInstance({ instancePath, maxMemory: undefined })
  // Playtime is added up from what each launcher contributed: the first went from 5 to 15, the
  // second from 5 to 6, which makes 5 + 10 + 1 = 16. Other fields are written only by the launcher
  // that changed them, so the second does not bring back author `a`.
  expect((await start()).state.all[instancePath]).toMatchObject({ author: 'b', icon: 'c', playtime: 16, maxMemory: undefined })
})

test('an instance keeps its settings when another program leaves its file damaged', async () => {
  const service = await start()
  const options = { name: 'Pack', author: 'a', runtime: { minecraft: '1.20.1' } }
  const instancePath = await service.createInstance(options)
  for (const [index, content] of ['', '{"name":"Pack",,}'].entries()) {
    write(join(instancePath, 'instance.json'), content)
    // The date differs in each round, because an edit that changes nothing returns before it
    // writes. The remaining fields have to come from memory, as the file no longer has them.
    await service.editInstance({ instancePath, lastAccessDate: index + 1 })
    expect(read(join(instancePath, 'instance.json'))).toMatchObject({ ...options, lastAccessDate: index + 1 })
  }
  // Both damaged contents are kept beside the record, so the second must not replace the first.
  expect(readdirSync(instancePath).filter((name) => name.includes('damaged'))).toHaveLength(2)
})

test('every new instance gets a folder of its own, which any name can give', async () => {
  const service = await start()
  const create = (name: string) => service.createInstance({ name })
  const names = ['Pack', 'Pack', 'Pack', 'a/b', '../../up', 'CON', '.hidden', '???', '\u00cele']
  const paths = await Promise.all(names.map(create))
  // The three calls run at the same time, and which of them gets which number is open. Sorting
  // removes that order.
  expect(paths.slice(0, 3).sort()).toEqual([managed('Pack'), managed('Pack1'), managed('Pack2')])
  // Signs that a file name cannot have become `_`, which also keeps `../../up` inside the folder.
  // `CON` is a reserved name on Windows, and a leading dot would hide the folder.
  expect(paths.slice(3)).toEqual(['a_b', '_.._up', 'CON_', '_hidden', '_', '\u00cele'].map((name) => managed(name)))
  // The records keep the names as typed, even three times `Pack`. The next start does not take
  // `Pack1` for a copy made in a file manager, as a folder may differ from the name by a number.
  expect(getNames(await start()).sort()).toEqual(names.map((name, index) => [name, paths[index]]).sort())

  // The instances may later move to a disk that ignores case, where both names are one folder.
  expect(await create('pack')).toBe(managed('pack3'))
  await expect(create(' ')).rejects.toThrow('payload.name should not be empty!')
  // A path given by the caller is not changed to a free one, so a taken folder is an error here.
  await expect(service.createInstance({ name: 'Other', path: paths[0] })).rejects.toThrow('already an instance')
  // The first two calls overlap and must share one creation, otherwise the second would fail or
  // make another instance. The third finds the finished one.
  const acquired = await Promise.all([service.acquireInstanceById('a:b'), service.acquireInstanceById('a:b')])
  expect([...acquired, await service.acquireInstanceById('a:b')]).toEqual(Array(3).fill(managed('a!b')))
})

test('a name is free again once its instance has another, although the folder keeps it', async () => {
  const service = await start()
  const [first, second] = [await service.createInstance({ name: 'First' }), await service.createInstance({ name: 'Second' })]
  const rename = async (instancePath: string, name: string) => {
    await service.editInstance({ instancePath, name })
    return service.state.all[instancePath]!.name
  }
  // A taken name is left out of the edit while the call still resolves, so the old name is what
  // remains.
  expect(await rename(second, 'First')).toBe('Second')
  expect([await rename(first, 'Survival'), await rename(second, 'First')]).toEqual(['Survival', 'First'])
})

test('the start finds the instances of all folders, whatever state their files are in', async () => {
  const outside = join(root, '.minecraft')
  write(join(outside, 'instance.json'), { name: 'Outside' })
  // This is the earlier place of the list, which is read when the new one does not exist. The
  // entry `old` is relative and leads to the launcher's own folder, so it is found twice but must
  // appear once.
  write(join(root, 'games/instances.json'), { selectedInstance: 'x', instances: [outside, join(root, 'gone'), 'old'] })
  // Fields of a wrong type fall back to their defaults without losing the valid ones: `playtime`
  // becomes 0, `maxMemory` stays 100.
  write(managed('old/instance.json'), { name: 'New', playtime: 'long', runtime: 5, maxMemory: 100, icon: 'image://0123' })
  write(managed('second/instance.json'), { name: 'Taken' })
  // Both records lack a creation date, so neither can be recognised as a copy of the other, and
  // both keep the name.
  write(managed('Taken/instance.json'), { name: 'Taken' })
  write(managed('broken/instance.json'), '{ "name": "Bro')
  write(managed('empty/options.txt'))
  write(managed('.trash/instance.json'), { name: 'Trash' })
  write(managed('notes.txt'))

  const service = await start()
  // Instances from outside are read and added before the launcher's own.
  expect(getNames(service)[0]).toEqual(['Outside', outside])
  expect(getNames(service).sort()).toEqual([
    ['New', managed('old')],
    ['Outside', outside],
    ['Taken', managed('Taken')],
    ['Taken', managed('second')],
    ['broken', managed('broken')],
  ])
  // The lost game version stays empty instead of becoming the latest release, which could damage
  // the worlds.
  expect(service.state.all[managed('old')]).toMatchObject({ playtime: 0, runtime: { minecraft: '' }, maxMemory: 100, icon: 'http://launcher/image/0123' })
  const [copy] = readdirSync(managed('broken')).filter((name) => name !== 'instance.json')
  expect(readFileSync(managed('broken', copy!), 'utf8')).toBe('{ "name": "Bro')
  // An instance on a missing disk stays in the list, as the disk may be connected again.
  expect(read(join(root, 'data/instances.json'))).toEqual({ selectedInstance: 'x', instances: [outside, join(root, 'gone')] })
})

test('instances from outside come and go without their folders', async () => {
  const service = await start()
  const outside = join(root, 'outside')
  expect(await service.validateInstancePath(outside)).toBe('bad')
  write(join(outside, 'instance.json'), { name: 'Outside' })
  // The check also adds the instance and saves its path, which is why the next start finds it.
  expect(await service.validateInstancePath(outside)).toBeUndefined()
  expect(getNames(await start())).toEqual([['Outside', outside]])

  // Downloaded files are deleted, but not those of an interrupted move, which include files of the user.
  const [fetched, moving] = ['fetched', 'moving'].map((id) => join(root, `.outside-install-${id}`)) as [string, string]
  write(join(fetched, 'new/mods/a.jar'))
  write(join(moving, 'moves.json'), { removed: [], added: [] })
  await service.deleteInstance(outside)
  expect([join(outside, 'instance.json'), fetched, moving].map((path) => existsSync(path))).toEqual([true, false, true])
  expect(getNames(await start())).toEqual([])
})

test('a copy has the files of the original, but not its links, and shares only what is large or what all games share', async () => {
  const service = await start()
  const source = await service.createInstance({ name: 'Pack', vmOptions: ['-a'] })
  write(join(source, 'options.txt'), 'fov:1')
  write(join(source, 'servers.dat'), 'shared')
  // Makes both paths names of one file, which is how an instance shares its servers. `options.txt`
  // has no such link, so the copy must get a file of its own.
  linkSync(join(source, 'servers.dat'), join(root, 'games/servers.dat'))
  write(join(source, 'modsettings/a.txt'))
  write(join(source, 'saves/world/instance.json'))
  write(join(source, 'saves/world/session.lock'))
  write(join(source, 'mods/a.jar'))
  write(join(source, 'mods/.index/a.toml'))
  write(join(source, 'resourcepacks/open/pack.mcmeta'))
  // The second file holds the user's settings for the first one, a shader pack.
  for (const name of ['Rays.zip', 'Rays.zip.txt']) write(join(source, 'shaderpacks', name))
  if (canLink) symlinkSync(root, join(source, 'link'))
  // Clears the list by an edit, which stores `[]`. The copy has to take over exactly that, unlike
  // a newly created instance, where an empty list becomes `undefined`.
  await service.editInstance({ instancePath: source, vmOptions: [] })

  const copy = await service.duplicateInstance(source)
  expect(copy).toBe(managed('Pack1'))
  expect(service.state.all[copy]).toMatchObject({ name: 'Pack1', vmOptions: [] })
  expect(listEntries(copy)).toEqual(listEntries(source).filter((name) => !/^link|session\.lock$/.test(name)))
  // Two paths with the same inode are hard links to one file, so a change in one instance would
  // appear in the other.
  const isShared = (file: string) => statSync(join(source, file)).ino === statSync(join(copy, file)).ino
  const files = ['options.txt', 'servers.dat', 'mods/a.jar', 'mods/.index/a.toml', 'shaderpacks/Rays.zip', 'shaderpacks/Rays.zip.txt']
  expect(files.map(isShared)).toEqual([false, true, true, false, true, false])
  // A plain lookup in an object would find the inherited `constructor`. The service compares paths
  // instead and returns an empty text for an unknown one.
  expect(await service.duplicateInstance('constructor')).toBe('')
})

test('a copy has a name of its own, with all its signs', async () => {
  const service = await start()
  const source = await service.createInstance({ name: 'A: B?' })
  const getName = (path: string) => service.state.all[path]!.name
  // The folder's name has `_` for the forbidden signs. Its number, 1, is cut off and put behind
  // the original name.
  expect(getName(await service.duplicateInstance(source))).toBe('A: B?1')
  await service.editInstance({ instancePath: source, name: 'Renamed' })
  // The folder `Renamed` is still free, so it has no number to take over. The name itself is
  // taken, and gets `-1`.
  expect(getName(await service.duplicateInstance(source))).toBe('Renamed-1')
})

test.runIf(canLink)('the server of a copy runs the world of the copy', async () => {
  const service = await start()
  const source = await service.createInstance({ name: 'Pack' })
  write(join(source, 'saves/World/level.dat'))
  write(join(source, 'server/eula.txt'))
  symlinkSync(join(source, 'saves/World'), join(source, 'server/world'))
  const copy = await service.duplicateInstance(source)
  const getWorld = (path: string) => readlinkSync(join(path, 'server/world'))
  // The copy is built in a temporary folder, but its link must already lead to the final path. A
  // link copied as it is would let the copy's server change the original's world.
  expect(getWorld(copy)).toBe(join(copy, 'saves/World'))

  // Stands for a system that does not let the user create links. The world is then copied into the
  // server's folder.
  vi.mocked(symlink).mockRejectedValueOnce(Object.assign(new Error('no links here'), { code: 'EPERM' }))
  const next = await service.duplicateInstance(source)
  expect([existsSync(join(next, 'server/world/level.dat')), lstatSync(join(next, 'server/world')).isSymbolicLink()]).toEqual([true, false])

  // The server's link to its world is also corrected after the instance was renamed in a file manager.
  renameSync(source, managed('Renamed'))
  await start()
  expect([getWorld(managed('Renamed')), getWorld(copy)]).toEqual([join(managed('Renamed'), 'saves/World'), join(copy, 'saves/World')])
})

test.runIf(canLink)('a copy names the file that it could not take, and stays', async () => {
  const service = await start()
  const source = await service.createInstance({ name: 'Pack' })
  write(join(source, 'mods/a.jar'))
  symlinkSync('nowhere', join(source, 'mods/lost.jar'))
  await expect(service.duplicateInstance(source)).rejects.toThrow(join(source, 'mods/lost.jar'))
  // The copy is added before the error is thrown, so the user keeps the files that could be
  // copied.
  expect(service.state.all[managed('Pack1')]).toBeDefined()
})

test('deleting an instance stops what works in its folder, and nothing brings the folder back', async () => {
  const service = await start()
  const path = await service.createInstance({ name: 'Pack' })
  // Returns whether the folder still exists at the time of the call, which proves below that the
  // handler ran before the deletion. The service holds handlers weakly, so the test has to keep
  // this reference.
  const stop = vi.fn(() => existsSync(path))
  service.registerRemoveHandler(path, stop)
  const mutex = testApp.app.mutex.of(LockKey.instance(path))
  const release = await mutex.acquire()
  // Queues behind the lock held above. The deletion must cancel this waiter, and the expectation
  // is attached at once so that the rejection is handled.
  const waiting = expect(mutex.acquire()).rejects.toThrow()

  const deletion = service.deleteInstance(path)
  // Edits the instance until it leaves the state, as each edit asks for a write of the record. A
  // write that comes too late would create the folder again.
  for (let edit = 0; service.state.all[path]; edit++) {
    service.state.instanceEdit({ path, playtime: edit })
    await new Promise((resolve) => setImmediate(resolve))
  }
  await Promise.all([deletion, waiting])
  release()
  expect(stop).toHaveReturnedWith(true)
  await service.editInstance({ instancePath: path, name: 'Ghost' })
  expect(existsSync(path)).toBe(false)

  // None of these paths is an instance, so the calls must return without deleting a folder that
  // contains instances.
  for (const other of [managed(), managed('..'), root, '']) await service.deleteInstance(other)
  expect(existsSync(managed())).toBe(true)
  await expect(service.deleteInstance(undefined as never)).rejects.toThrow('Require a string! But get undefined undefined')
})

test('a game can be made anew while the one before it is still being deleted', async () => {
  const service = await start()
  const path = await service.createInstance({ name: 'Pack' })
  const gone = createPromiseSignal()
  // Holds the deletion at its first file until the signal is resolved. `rmSync` then does the
  // work, as it is not mocked.
  vi.mocked(unlink).mockImplementation(async (file) => {
    await gone
    rmSync(file)
  })
  const deletion = service.deleteInstance(path)
  await vi.waitFor(() => expect(getNames(service)).toEqual([]))
  const next = await service.createInstance({ name: 'Pack' })
  // Has to resolve while the deletion is still held, although both games have the same name.
  await testApp.app.works.assertFree({ adds: [next] })
  gone.resolve()
  await deletion
  expect(getNames(await start())).toEqual([['Pack', next]])
})

test('folders that the player renames, deletes or brings back in the file manager are followed', async () => {
  const service = await start()
  for (const name of ['First', 'Second']) await service.createInstance({ name })
  // A folder without a record may be a copy in progress, so the service looks at it again after 1,
  // 2, 4 and 8 seconds.
  mkdirSync(managed('Slow copy'))
  renameSync(managed('First'), managed('Other'))
  renameSync(managed('Second'), join(root, 'trash'))
  // `First` keeps its name under the new path, as its old folder is gone and it is therefore no
  // copy. `Second` has left the folder and disappears.
  await vi.waitFor(() => expect(getNames(service)).toEqual([['First', managed('Other')]]), 5000)
  renameSync(join(root, 'trash'), managed('Second'))
  await vi.waitFor(() => expect(getNames(service)).toHaveLength(2), 5000)

  cpSync(managed('Second'), managed('Copy of Second'), { recursive: true })
  const copy = ['Copy of Second', managed('Copy of Second')]
  await vi.waitFor(() => expect(getNames(service)).toContainEqual(copy), 5000)
  cpSync(managed('Second/instance.json'), managed('Slow copy/instance.json'))
  const slow = ['Slow copy', managed('Slow copy')]
  // The wait is longer than the others because the check that finds the record may come up to 8
  // seconds later.
  await vi.waitFor(() => expect(getNames(service)).toContainEqual(slow), 10_000)
  expect(getNames(await start()).sort()).toEqual([copy, ['First', managed('Other')], ['Second', managed('Second')], slow])

  // A copy also gets the name of its folder if its original has been renamed in the launcher.
  await service.editInstance({ instancePath: managed('Second'), name: 'Renamed' })
  cpSync(managed('Second'), managed('Second (copy)'), { recursive: true })
  // Neither folder matches the name `Renamed`, so the length of the path decides: `Second (copy)`
  // is longer than `Second` and counts as the copy.
  expect(getNames(await start())).toEqual(
    expect.arrayContaining([
      ['Renamed', managed('Second')],
      ['Second (copy)', managed('Second (copy)')],
    ]),
  )
  renameSync(managed('Second'), managed('Elsewhere'))
  // The copy's new name was saved at the start before, so the original is not mistaken for a copy,
  // although its folder now has the longer name `Elsewhere`.
  expect(getNames(await start())).toEqual(
    expect.arrayContaining([
      ['Renamed', managed('Elsewhere')],
      ['Second (copy)', managed('Second (copy)')],
    ]),
  )
})

test('an instance stays as long as its game or server runs, or is about to', async () => {
  const service = await start()
  const path = await service.createInstance({ name: 'Castle' })
  const launchService = { isStarting: () => true, isParked: async () => true }
  testApp.app.registry.register(LaunchService, launchService as unknown as LaunchService)
  // The first round refuses because the game is starting, the second because it is still parked.
  // Each round then ends one of the two states, so the deletion after the loop succeeds.
  for (const end of [{ isStarting: () => false }, { isParked: async () => false }]) {
    await expect(service.deleteInstance(path)).rejects.toMatchObject({ name: 'InstanceInUseError' })
    expect([existsSync(path), getNames(service)]).toEqual([true, [['Castle', path]]])
    Object.assign(launchService, end)
  }
  await service.deleteInstance(path)
  expect(existsSync(path)).toBe(false)
})

test('an instance whose folder cannot be deleted stays, also after the next start', async () => {
  const service = await start()
  const path = await service.createInstance({ name: 'Pack' })
  write(join(path, 'saves/world/level.dat'))
  // Fails for one file and deletes the others, possibly the record too. The service has to write
  // the record again, or the next start would not find the world that is left.
  vi.mocked(unlink).mockImplementation(async (file) => {
    if (basename(String(file)) === 'level.dat') throw Object.assign(new Error('in use'), { code: 'EPERM' })
    rmSync(file)
  })
  await expect(service.deleteInstance(path)).rejects.toMatchObject({ name: 'InstanceDeleteError' })
  expect(getNames(service)).toEqual([['Pack', path]])
  expect(getNames(await start())).toEqual([['Pack', path]])
  expect(existsSync(join(path, 'saves/world/level.dat'))).toBe(true)
  vi.mocked(unlink).mockReset()
  await service.deleteInstance(path)
  expect(existsSync(path)).toBe(false)
})

test('a copy for which there is no room leaves nothing, and the next start ends what a crash has left', async () => {
  const service = await start()
  const path = await service.createInstance({ name: 'Pack' })
  for (const name of ['a.txt', 'b.txt']) write(join(path, name), 'text')
  vi.mocked(copyFile).mockRejectedValueOnce(Object.assign(new Error('full'), { code: 'ENOSPC' }))
  // A full disk ends the whole copy with the original error, unlike a single unreadable file,
  // which is reported after the copy is complete.
  await expect(service.duplicateInstance(path)).rejects.toMatchObject({ code: 'ENOSPC' })
  expect(readdirSync(managed())).toEqual(['Pack'])

  // `.Gone-install-1` belongs to no existing instance and is deleted, while `.Pack-install-1`
  // stays because `Pack` exists. Folders that the launcher does not recognise are left alone.
  for (const name of ['.unfinished-1/saves/a', '.Gone-install-1/a', '.Pack-install-1/a', '.mine/a', 'other/a']) write(managed(name))
  mkdirSync(managed('Pack1'))
  expect(getNames(await start())).toEqual([['Pack', path]])
  // The start does not wait for these deletions, so the test has to. The empty `Pack1` goes as
  // well, but `other` contains a file and stays.
  await vi.waitFor(() => expect(readdirSync(managed()).sort()).toEqual(['.Pack-install-1', '.mine', 'Pack', 'other']))
})

test('while the disk of an instance is away, nothing is written in its place', async () => {
  const service = await start()
  const path = await service.createInstance({ name: 'Far', path: join(root, 'disk/Far') })
  // Only the owner may read the record, as its environment variables can contain passwords. The
  // mask removes the bits for the file's type.
  if (hasFileModes) expect(statSync(join(path, 'instance.json')).mode & 0o777).toBe(0o600)
  renameSync(join(root, 'disk'), join(root, 'away'))
  await expect(service.editInstance({ instancePath: path, author: 'me' })).rejects.toThrow('Is its disk connected?')
  expect(existsSync(join(root, 'disk'))).toBe(false)
})

test('an icon that the user picks from their files is kept', async () => {
  const service = await start()
  const instancePath = await service.createInstance({ name: 'Pack' })
  // The `#` would begin the fragment of a URL, so the path survives only if it is encoded.
  const picture = join(root, 'my icon#1.png')
  write(picture, '<svg/>')
  await service.editInstance({ instancePath, icon: `http://launcher/media?path=${encodeURIComponent(picture)}` })
  const { icon } = service.state.all[instancePath]!
  expect(icon).toMatch(/^http:\/\/launcher\/image\/[0-9a-f]{40}$/)
  expect(readFileSync(join(root, 'images', icon.slice(-40)), 'utf8')).toBe('<svg/>')
  // Adding the same picture twice gives the same URL.
  expect(await service.addIcon(picture)).toBe(icon)

  // The file keeps its `.png` ending, so the refusal depends on the content.
  write(picture, 'no picture')
  await expect(service.addIcon(picture)).rejects.toMatchObject({ name: 'NoImageError' })
  const edit = service.editInstance({ instancePath, name: 'Other', icon: `http://launcher/media?path=${encodeURIComponent(picture)}` })
  await expect(edit).rejects.toMatchObject({ name: 'NoImageError' })
  // The icon is checked before the edit reaches the state, so the new name is not applied either.
  expect(service.state.all[instancePath]).toMatchObject({ name: 'Pack', icon })
})

test.runIf(ignoresCase)('where the case of names does not count, a folder is one instance in any spelling', async () => {
  const service = await start()
  const path = await service.createInstance({ name: 'Pack', runtime: { minecraft: '1.12.2' } })
  expect(await service.acquireInstanceById('PACK')).toBe(path)
  await service.validateInstancePath(path.toUpperCase())
  expect(getNames(service)).toEqual([['Pack', path]])
  // Taking the other spelling for a new instance would have written a fresh record over this file,
  // with the latest version in place of 1.12.2.
  expect(read(join(path, 'instance.json')).runtime.minecraft).toBe('1.12.2')
})
