/*
 * Runs the version service against real files in a temporary game folder. Each test writes version
 * files, then calls the service or lets its watcher notice them, and compares the shared state and
 * the disk with what is expected. The folder, app and service are made anew before each test, so
 * no test sees another's versions. Changes found by the watcher arrive at an unknown moment, which
 * is why those expectations poll with `vi.waitFor`.
 */
import { createHash } from 'node:crypto'
import { constants, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { canLinkFolders, canRemoveWatchedFolders, isWindows } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kGameDataPath, kSettings } from '../../core/registry/keys.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { kTaskExecutor } from '../../core/tasks/keys.ts'
import { exists } from '../../files/presence.ts'
import { LockKey } from './LockKey.ts'
import { VersionService } from './VersionService.ts'

let root: string
let service: VersionService
let testApp: ReturnType<typeof createTestApp>

// The registrations must come before `getOrCreate`, because the service gets them through its
// constructor. `kSettings` is not among them: the service asks for it without awaiting it, so it
// can start before settings exist.
beforeEach(async () => {
  root = createTestFolder()
  testApp = createTestApp()
  const { app } = testApp
  app.registry
    .register(kGameDataPath, (...parts) => join(root, ...parts))
    .register(ServiceStateManager, new ServiceStateManager(app))
    .register(kTaskExecutor, (task) => task.startAndWait())
  service = await app.registry.getOrCreate(VersionService)
})

afterEach(() => Promise.all(testApp.disposers.map((dispose) => dispose())))

/**
 * Takes a path relative to `root` and creates the folders above it. A string is written as it is,
 * which allows broken JSON; an object is serialized.
 */
function write(path: string, content: object | string) {
  mkdirSync(dirname(join(root, path)), { recursive: true })
  writeFileSync(join(root, path), typeof content === 'string' ? content : JSON.stringify(content))
}
/**
 * `content` is spread last, so a test can override the id and the main class too.
 */
const writeVersion = (id: string, content = {}) => write(`versions/${id}/${id}.json`, { id, mainClass: 'Main', ...content })
const getIds = () => service.state.local.map(({ id }) => id)

test('a version is read for a launch, and every resolver sees it', async () => {
  writeVersion('game')
  // A resolver that fails is logged, and the next one still runs. That is why the version below
  // has the main class `Other`, and the logger was called once.
  service.registerResolver(() => Promise.reject(new Error('no luck')))
  service.registerResolver((version) => void (version.mainClass = 'Other'))
  const version = await service.resolveLocalVersion('game')
  expect(version.mainClass).toBe('Other')
  expect(Object.isFrozen(version)).toBe(true)
  expect(testApp.logger.error).toHaveBeenCalledOnce()

  // A folder without its version file is reported with the names of the files that it does hold.
  // An id that leads out of the versions folder gets the same error, with no names.
  write('versions/broken/notes.txt', '')
  await expect(service.resolveLocalVersion('broken')).rejects.toMatchObject({ name: 'MissingVersionJson', files: ['notes.txt'] })
  await expect(service.resolveLocalVersion('../broken')).rejects.toMatchObject({ name: 'MissingVersionJson', files: [] })
})

test('the list follows the folder through bursts and unfinished files', async () => {
  writeVersion('1.12.2')
  // A folder that a user has copied still has the old id in its file.
  write('versions/my 1.12/my 1.12.json', { id: '1.12.2', mainClass: 'Main' })
  writeVersion('.hidden')
  write('versions/empty/notes.txt', '')
  write('versions/file', '')
  // Of the five entries, two are listed: `.hidden` is skipped by its name, `empty` has no version
  // file, and `file` is not a folder.
  const state = await service.getLocalVersions()
  expect(getIds()).toEqual(['1.12.2', 'my 1.12'])
  expect(state.local[1]!.path).toBe(join(root, 'versions/my 1.12'))

  // The numbers run from 10 to 39, so all have two digits and sorting them as text keeps their
  // order. Their parent does not exist yet, so each of them is remembered as broken because of
  // `1.20.1`.
  const loaders = Array.from({ length: 30 }, (_, index) => `loader ${10 + index}`)
  for (const id of loaders) writeVersion(id, { inheritsFrom: '1.20.1' })
  await vi.waitFor(() => expect(testApp.logger.warn).toHaveBeenCalledWith('Missing version json for loader 39'))
  const manifest = JSON.stringify({ id: '1.20.1', mainClass: 'Main' })
  // Ten characters, `{"id":"1.2`, are not valid JSON. The parent fails again, and the loaders that
  // wait for it are read again, now with a parse error instead of a missing file.
  write('versions/1.20.1/1.20.1.json', manifest.slice(0, 10))
  const problem = 'An error occurred during refresh local version loader 39'
  await vi.waitFor(() => expect(testApp.logger.warn).toHaveBeenCalledWith(problem, expect.anything()))
  // Only the parent's file changes here. The loaders appear because `refreshVersion` also
  // refreshes the versions whose failure was caused by this id.
  write('versions/1.20.1/1.20.1.json', manifest)
  await vi.waitFor(() => expect(getIds()).toEqual(['1.12.2', '1.20.1', ...loaders, 'my 1.12']))

  // The opposite direction: listed versions that inherit from the removed one are read again,
  // fail, and leave the list.
  rmSync(join(root, 'versions/1.20.1/1.20.1.json'))
  await vi.waitFor(() => expect(getIds()).toEqual(['1.12.2', 'my 1.12']))
})

test.runIf(canRemoveWatchedFolders)('the versions are there again when their disk is', async () => {
  writeVersion('game')
  await service.getLocalVersions()
  // Only `subscribe` is needed, as the test calls the registered callback itself. The service
  // started without settings, and subscribes once they are registered.
  const settings = { subscribe: vi.fn() }
  testApp.app.registry.register(kSettings, settings as never)
  const away = createTestFolder()
  renameSync(join(root, 'versions'), join(away, 'versions'))
  await vi.waitFor(() => expect(getIds()).toEqual([]))
  renameSync(join(away, 'versions'), join(root, 'versions'))
  // The callback is the second argument of `subscribe`. Called without a problem, it makes the
  // service close its old watcher, watch the folder again and read all versions.
  settings.subscribe.mock.calls[0]![1]()
  await vi.waitFor(() => expect(getIds()).toEqual(['game']))
})

test.runIf(canRemoveWatchedFolders)('the list follows a folder that was deleted and made anew', async () => {
  writeVersion('before')
  await service.getLocalVersions()
  rmSync(join(root, 'versions'), { recursive: true })
  await vi.waitFor(() => expect(getIds()).toEqual([]))
  // Creates `versions` again as well. No settings callback is called in this test, so the running
  // watcher has to notice the new folder by itself.
  writeVersion('after all')
  await vi.waitFor(() => expect(getIds()).toEqual(['after all']))
})

test('what arrives or changes while versions are read is not forgotten', async () => {
  writeVersion('old')
  let isHeld = true
  // Holds every read of `old` after its files were parsed, until `isHeld` is cleared. Other
  // versions pass at once.
  service.registerResolver(async ({ id }) => {
    while (isHeld && id === 'old') await sleep(5)
  })
  const getAncestors = () => service.state.local.map(({ inheritances }) => inheritances)

  // The scan has listed the folder before `new` is written, so its result lacks that version. The
  // refresh of `new` must wait for the scan, or the scan's list would replace its result.
  const scan = service.refreshVersions()
  await sleep(50)
  writeVersion('new')
  const arrival = service.refreshVersion('new')
  await sleep(50)
  isHeld = false
  await Promise.all([scan, arrival])
  expect(getAncestors()).toEqual([['new'], ['old']])

  isHeld = true
  // This refresh has already read the file without a parent when the file changes. The second call
  // must therefore start another read instead of sharing this one; otherwise `old` would stay
  // without its ancestor `new`.
  const refresh = service.refreshVersion('old')
  await sleep(50)
  writeVersion('old', { inheritsFrom: 'new' })
  const change = service.refreshVersion('old')
  isHeld = false
  await Promise.all([refresh, change])
  expect(getAncestors()).toEqual([['new'], ['old', 'new']])
})

test('a version is deleted alone, and not while it is being installed', async () => {
  writeVersion('a')
  writeVersion('b')
  await service.refreshVersions()
  // Joined to the versions folder, these ids would mean that folder itself, its parent, or, for
  // `a/../b`, the version `b`.
  for (const id of ['', '.', '..', '../versions', 'a/../b']) await expect(service.deleteVersion(id)).rejects.toThrow('not a version id')
  // Takes the lock of version `a` by hand, as an installation would. The deletion stays pending
  // until `release`, and the pause gives it time to go wrong.
  const release = await testApp.app.mutex.of(LockKey.version('a')).acquire()
  const deletion = service.deleteVersion('a')
  await sleep(50)
  expect(await exists(join(root, 'versions/a'))).toBe(true)
  release()
  await deletion
  expect(await exists(join(root, 'versions/a'))).toBe(false)
  expect(getIds()).toEqual(['b'])
})

test.runIf(canLinkFolders)('of another launcher, a version leaves behind the game in its folder, and what a link leads to', async () => {
  for (const file of ['versions/a/saves/Island/level.dat', 'versions/a/a.jar', 'other/b.jar', 'other/b.json']) write(file, '')
  writeVersion('a')
  // The type `junction` matters only on Windows, where such links need no special rights.
  symlinkSync(join(root, 'other'), join(root, 'versions/b'), 'junction')
  for (const id of ['a', 'b']) await service.deleteVersion(id)
  // `a` keeps its folder because it contains `saves`; only its own jar and version file go. For
  // `b`, just the link is removed.
  expect(readdirSync(join(root, 'versions'))).toEqual(['a'])
  expect(readdirSync(join(root, 'versions/a'))).toEqual(['saves'])
  expect(await exists(join(root, 'versions/a/saves/Island/level.dat'))).toBe(true)
  expect(readdirSync(join(root, 'other'))).toEqual(['b.jar', 'b.json'])
})

/** Flag for exclusive access on Windows: other processes cannot open or delete the file. */
const ALONE = 0x10000000

test.runIf(isWindows)('a version stays whole while a game has its jar open', async () => {
  writeVersion('a')
  write('versions/a/a.jar', '')
  const game = await open(join(root, 'versions/a/a.jar'), constants.O_RDONLY | ALONE)
  // The jar is the first thing to be deleted, so the refusal ends the deletion before the version
  // file is touched.
  await expect(service.deleteVersion('a')).rejects.toMatchObject({ code: 'EBUSY' })
  await game.close()
  expect(await exists(join(root, 'versions/a/a.json'))).toBe(true)
})

// Each row has the content of a server file and the header fields expected from it. Forge's
// library version `1.12.2-14.23.5` loses the game version in front and becomes `14.23.5`.
test.each([
  [{ id: '1.20.1' }, { type: 'vanilla', minecraft: '1.20.1' }],
  [{ libraries: [{ name: 'net.fabricmc:fabric-loader:0.15.11' }] }, { type: 'fabric', version: '0.15.11' }],
  [{ libraries: [{ name: 'org.quiltmc:quilt-loader:0.26.0' }] }, { type: 'quilt', version: '0.26.0' }],
  [{ libraries: [{ name: 'net.minecraftforge:forge:1.12.2-14.23.5' }] }, { type: 'forge', version: '14.23.5' }],
  [{ arguments: { game: ['--fml.forgeVersion', '47.1.0'] } }, { type: 'forge', version: '47.1.0' }],
  [{ arguments: { game: ['--fml.neoForgeVersion', '20.4.80'] } }, { type: 'neoforge', version: '20.4.80' }],
  [{}, { type: undefined, version: undefined }],
])('the server of %j', async (profile, header) => {
  // The first row brings its own id and no parent, so it is the game itself. Its header is still
  // expected under `server`, the folder's name. The parent `1.20.1` of the other rows is not on
  // disk.
  write('versions/server/server.json', { id: 'server', inheritsFrom: 'id' in profile ? undefined : '1.20.1', ...profile })
  await service.refreshServerVersion('server')
  expect(service.state.servers).toEqual([{ id: 'server', minecraft: '1.20.1', ...header }])
  expect(await service.resolveServerVersion('server')).toMatchObject({ minecraftVersion: '1.20.1', arguments: { jvm: [] } })

  // A server file that can no longer be parsed takes its entry out of the list.
  write('versions/server/server.json', '{')
  await service.refreshServerVersion('server')
  expect(service.state.servers).toEqual([])
})

test('an asset index gets the name of its digest, but only if it is the one that the version means', async () => {
  const index = '{"objects":{}}'
  const sha1 = createHash('sha1').update(index).digest('hex')
  write('assets/indexes/5.json', index)
  // Both versions name the index `5`, but only the first has the digest of the file's content.
  writeVersion('1.20.1', { assetIndex: { id: '5', sha1 } })
  writeVersion('1.20.2', { assetIndex: { id: '5', sha1: 'f'.repeat(40) } })
  await service.refreshVersions()
  // `refreshVersions` does not wait for the linking. Until the file exists, reading it throws, and
  // `vi.waitFor` tries again.
  await vi.waitFor(() => expect(readFileSync(join(root, `assets/indexes/${sha1}.json`), 'utf8')).toBe(index))
  expect(await exists(join(root, `assets/indexes/${'f'.repeat(40)}.json`))).toBe(false)
})

test('the files of another game folder are taken over, and replace none', async () => {
  writeVersion('1.12.2', { type: 'theirs' })
  write('assets/objects/aa/aa', 'theirs')
  write('options.txt', '')
  const other = join(createTestFolder(), 'games')
  // The whole folder becomes the other game's folder, and the next write creates `root` anew.
  renameSync(root, other)
  writeVersion('1.12.2', { type: 'ours' })
  // The first path is the game folder itself and the second does not exist, so both are ignored.
  // The third is copied before the call returns, as the executor waits for the task.
  for (const path of [root, `${root}-nowhere`, other]) await service.migrateMinecraftFile(path)
  expect((await service.resolveLocalVersion('1.12.2')).type).toBe('ours')
  expect(readFileSync(join(root, 'assets/objects/aa/aa'), 'utf8')).toBe('theirs')
  // Only `libraries`, `assets` and `versions` are copied.
  expect(await exists(join(root, 'options.txt'))).toBe(false)
})
