/*
 * Installs games and mod loaders into a test folder from a simulated network, and judges the
 * result by the files on disk. Most tests follow one pattern: disturb a download or damage a file,
 * install, then diagnose the version and compare the requests that were made. The world with its
 * served files is started once and shared, while folder, services and task list are new for each
 * test. A disturbance that outlives its test would therefore reach the next one.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createInstallService } from '#tests/support/createInstallService'
import type { createTestApp } from '#tests/support/createTestApp'
import { listFiles } from '#tests/support/listFiles'
import { serveMinecraft } from '#tests/world/minecraft'
import { LOADER_VERSIONS, serveModLoaders } from '#tests/world/modLoaders'
import { World } from '#tests/world/World'
import { CancelledError, type BaseTask } from '../../core/tasks/BaseTask.ts'
import type { DiagnoseService } from '../diagnose/DiagnoseService.ts'
import { diagnoseAssetIndex, diagnoseAssets, diagnoseJar, diagnoseLibraries, diagnoseLogConfig } from '../diagnose/diagnoseVersion.ts'
import type { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { getPlatform } from '../versions/platform.ts'
import type { VersionService } from '../versions/VersionService.ts'
import type { InstallService } from './InstallService.ts'

let world: World
let entries: Awaited<ReturnType<typeof serveMinecraft>>['versions']
let manifests: Awaited<ReturnType<typeof serveMinecraft>>['manifests']

beforeAll(async () => {
  world = await World.start()
  ;({ versions: entries, manifests } = await serveMinecraft(world))
  await serveModLoaders(world)
}, 60_000)

afterAll(() => world.close())

let root: string
let folder: MinecraftFolder
let service: InstallService
let versions: VersionService
let diagnosis: DiagnoseService
let tasks: BaseTask[]
let warn: ReturnType<typeof createTestApp>['logger']['warn']

beforeEach(async () => {
  const created = await createInstallService(world)
  ;({ root, folder, service, versions, diagnosis, tasks } = created)
  warn = created.logger.warn
})

/**
 * The id must be one that the world serves, as a missing entry is not noticed here.
 */
const entryOf = (id: string) => entries.find((entry) => entry.id === id)!
/**
 * Takes the requests out of the log, so each call returns only those since the last one. A call
 * whose result is ignored just clears the log. Only the last part of the path is kept, such as
 * "client.jar".
 */
const getRequests = () => world.requests.splice(0).map(({ url }) => url.pathname.split('/').at(-1))

/**
 * Checks all files of a version and returns one flat list, ordered as index, jar, libraries, log
 * configuration, assets. Assets are compared by digest, so damage that keeps the size is found,
 * too. The version must have an asset index with a digest.
 */
async function diagnose(id: string) {
  const version = await versions.resolveLocalVersion(id)
  const index = await diagnoseAssetIndex(version, folder, true)
  // With a broken index there is nothing to read the assets from, so only the index is reported.
  const { objects } = index ? { objects: {} } : JSON.parse(readFileSync(folder.getAssetsIndex(version.assetIndex!.sha1), 'utf8'))
  const files = [diagnoseJar, diagnoseLibraries, diagnoseLogConfig].map((check) => check(version, folder))
  return [index, ...(await Promise.all(files)), await diagnoseAssets(objects, folder, { strict: true })].flat().filter((issue) => issue !== undefined)
}

test.each(['1.20.1', '1.12.2', '1.5.2'])('%s is installed into an empty folder, and nothing is fetched twice', async (id) => {
  await service.installMinecraft(entryOf(id))
  expect(versions.state.local.map((version) => version.id)).toEqual([id])
  await service.installDependencies(id)
  expect(await diagnose(id)).toEqual([])
  expect(tasks.map(({ path, param }) => [path, param.id])).toEqual([
    ['installVersion', id],
    ['installLibraries', id],
    ['installAssets', id],
  ])
  const { assets, logging } = await versions.resolveLocalVersion(id)
  // The diagnosis has found the index under its digest. It must also exist under its id.
  expect(existsSync(folder.getAssetsIndex(assets))).toBe(true)
  expect(!logging || existsSync(folder.getLogConfig(logging.client!.file.id))).toBe(true)

  const requests = getRequests()
  // A set drops duplicates, so equal sizes mean that no file name was requested twice.
  expect(new Set(requests).size).toBe(requests.length)
  await service.installMinecraft(entryOf(id))
  await service.installDependencies(id)
  await service.installAssetsForVersion(id)
  expect(getRequests()).toEqual([])
})

test('the parts of a game do not wait for each other, and stop together', async () => {
  const entry = entryOf('1.20.1')
  // Ten minutes is far longer than the test may take, so the jar stays unfinished until the
  // install is cancelled.
  world.disturb(/client\.jar/, { delay: 600_000 }, 1)
  const install = service.installGame(entry)
  // The list must have exactly this one entry: all other files arrive while the jar still hangs.
  await vi.waitFor(async () => expect(await diagnose(entry.id)).toMatchObject([{ role: 'minecraftJar' }]))
  void tasks[0]!.cancel()
  await expect(install).rejects.toThrow(CancelledError)
  // Cancelling keeps the version file, so the version stays listed and the next install only needs
  // the jar.
  expect(versions.state.local).toMatchObject([{ id: entry.id }])

  getRequests()
  await service.installGame(entry)
  expect(await diagnose(entry.id)).toEqual([])
  expect(getRequests()).toEqual(['client.jar'])
})

test('a paused install makes way for the next one', async () => {
  world.disturb(/client\.jar/, { delay: 600_000 }, 1)
  const paused = service.installGame(entryOf('1.20.1'))
  await vi.waitFor(async () => expect(await diagnose('1.20.1')).toMatchObject([{ role: 'minecraftJar' }]))
  await tasks[0]!.pause()
  const next = service.installGame(entryOf('1.12.2'))
  // Starting the second install must end the paused one with a cancellation, or its caller would
  // wait forever.
  await expect(paused).rejects.toThrow(CancelledError)
  await next
  expect(await diagnose('1.12.2')).toEqual([])
})

test('a library that nobody has costs the game only that library', async () => {
  // The jar arrives a second later than the failure of the library. The install must still let it
  // finish, which the diagnosis shows by naming only the library.
  world.disturb(/client\.jar/, { delay: 1000 }, 1).disturb(/core-2/, { status: 404 })
  try {
    await expect(service.installGame(entryOf('1.20.1'))).rejects.toThrow('could not be downloaded')
  } finally {
    // The 404 has no limit on how often it applies, so it is lifted here before other tests use
    // the same world.
    world.calm()
  }
  expect(await diagnose('1.20.1')).toMatchObject([{ role: 'library' }])
})

test('a game that names no assets lacks none', async () => {
  // Fields that are undefined vanish in JSON.stringify, so the served version file has neither of
  // the two.
  const game = { ...manifests[0], id: 'bare', assets: undefined, assetIndex: undefined }
  const { url } = world.offer('https://piston-meta.mojang.com/bare.json', JSON.stringify(game))
  await service.installGame({ id: 'bare', url })
  expect(await diagnosis.diagnoseAssets(await versions.resolveLocalVersion('bare'))).toEqual({ assets: [] })
})

test('only what is broken is fetched again, by the calls that the diagnosis leads to', async () => {
  const id = await service.installFabric({ minecraft: '1.20.1', loader: LOADER_VERSIONS.fabric })
  expect(id).toBe('1.20.1-fabric0.15.11')
  // Fabric inherits from 1.20.1, which is not installed yet. Its version is only listed once the
  // game is there.
  expect(versions.state.local).toEqual([])
  await service.installMinecraft(entryOf('1.20.1'))
  expect(versions.state.local).toMatchObject([{ id: '1.20.1' }, { id, fabric: '0.15.11', minecraft: '1.20.1' }])
  await service.installDependencies(id)
  expect(await diagnose(id)).toEqual([])

  const loader = folder.getLibraryByPath('net/fabricmc/fabric-loader/0.15.11/fabric-loader-0.15.11.jar')
  // Four kinds of damage follow: a library cut to 50 bytes, a missing jar, an asset with its first
  // byte replaced, and a missing log configuration. The asset keeps its size, so only its digest
  // gives it away.
  truncateSync(loader, 50)
  rmSync(folder.getVersionJar('1.20.1'))
  const objects = join(folder.assets, 'objects')
  const assetFile = join(objects, listFiles(objects)[0]!)
  writeFileSync(assetFile, readFileSync(assetFile).fill('x', 0, 1))
  rmSync(folder.getLogConfig('client-1.12.xml'))
  const issues = await diagnose(id)
  // The log configuration counts as an asset and comes before the objects, so the missing asset is
  // that file and the corrupted one is the changed object.
  expect(issues.map(({ type, role }) => [type, role])).toEqual([
    ['missing', 'minecraftJar'],
    ['corrupted', 'library'],
    ['missing', 'asset'],
    ['corrupted', 'asset'],
  ])

  // Clears the log, so that the list below holds only the repairs.
  getRequests()
  await service.installMinecraftJar(id)
  await service.installLibraries(
    issues.flatMap((issue) => ('library' in issue ? issue.library : [])),
    id,
  )
  await service.installAssetsForVersion(id)
  expect(await diagnose(id)).toEqual([])
  expect(getRequests()).toEqual(['client.jar', 'fabric-loader-0.15.11.jar', 'client-1.12.xml', basename(assetFile)])
  // The asset is damaged again, to repair it from the recorded issue instead of the whole index.
  // The filter by file leaves out the log configuration, which is also an asset issue.
  truncateSync(assetFile, 1)
  await service.installAssets(
    issues.flatMap((issue) => ('asset' in issue && issue.file === assetFile ? issue.asset : [])),
    id,
  )
  expect(getRequests()).toEqual([basename(assetFile)])

  truncateSync(loader, 50)
  await service.reinstall(id)
  expect(await diagnose(id)).toEqual([])
  // Reinstalling fetches the loader's profile again, whose address ends in "json", but of the
  // files only the damaged one.
  expect(getRequests()).toEqual(['json', 'fabric-loader-0.15.11.jar'])
})

test('a forced install fetches good files, too, and keeps them when that fails', async () => {
  await service.installMinecraft(entryOf('1.12.2'))
  await service.installDependencies('1.12.2')
  const { libraries } = JSON.parse(readFileSync(folder.getVersionJson('1.12.2'), 'utf8'))
  getRequests()
  await service.installLibraries(libraries, '1.12.2', true)
  // The order of parallel downloads is not fixed, so the names are sorted. Of the natives, only
  // those for the current platform are fetched.
  expect(getRequests().sort()).toEqual(['core-1.1.jar', `platform-1.1-natives-${getPlatform().name}.jar`])
  world.disturb(/core-1.1/, { status: 503 }, 2)
  await service.installLibraries(libraries, '1.12.2', true)
  expect(warn).toHaveBeenCalledWith('An error ocurred during install libraries:', expect.anything())
  // The failed download only leads to a warning, and the library from before is still intact.
  expect(await diagnose('1.12.2')).toEqual([])
})

test('who installs step by step hears when one is cancelled', async () => {
  world.disturb(/client.jar/, { delay: 600_000 }, 1)
  const install = service.installMinecraft(entryOf('1.12.2'))
  await vi.waitFor(() => expect(getRequests()).toContain('client.jar'))
  void tasks[0]!.cancel()
  await expect(install).rejects.toThrow(CancelledError)
})

test('a server is installed without the files of the player, and whoever wants it hears when its program cannot be had', async () => {
  // The limit of 4 covers both calls that must fail. The third call gets the jar without a call to
  // calm.
  world.disturb(/server\.jar/, { status: 404 }, 4)
  await expect(service.installMinecraft(entryOf('1.20.1'), 'server')).rejects.toThrow('404')
  await expect(service.installMinecraftJar('1.20.1', 'server')).rejects.toThrow('404')
  await service.installMinecraft(entryOf('1.20.1'), 'server')
  await service.installDependencies('1.20.1', 'server')
  const quilt = { minecraftVersion: '1.20.1', version: LOADER_VERSIONS.quilt, side: 'server' } as const
  const id = await service.installQuilt(quilt)
  await service.installDependencies(id, 'server')
  expect(versions.state.servers).toEqual([
    { id: '1.20.1', type: 'vanilla', minecraft: '1.20.1' },
    { id: '1.20.1-quilt0.26.0', type: 'quilt', minecraft: '1.20.1', version: '0.26.0' },
  ])
  // A server's jar is stored among the libraries, at the path that its profile names.
  const { jar } = await versions.resolveServerVersion('1.20.1')
  expect(existsSync(folder.getLibraryByPath(jar!))).toBe(true)
  expect(existsSync(folder.getLibraryByPath('org/quiltmc/quilt-loader/0.26.0/quilt-loader-0.26.0.jar'))).toBe(true)
  // Neither the client's jar nor the asset folder may appear for a server.
  expect(existsSync(folder.getVersionJar('1.20.1'))).toBe(false)
  expect(existsSync(folder.assets)).toBe(false)
})

test('a version is not deleted while it is being installed', async () => {
  // The short delay keeps the install running after its version file exists, which is when the
  // deletion starts.
  world.disturb(/client\.jar/, { delay: 200 }, 1)
  const install = service.installMinecraft(entryOf('1.20.1'))
  await vi.waitFor(() => expect(existsSync(folder.getVersionJson('1.20.1'))).toBe(true))
  // The deletion has to wait for the install. Otherwise the jar could arrive later and leave a
  // folder behind.
  await Promise.all([install, versions.deleteVersion('1.20.1')])
  expect(warn).not.toHaveBeenCalled()
  expect(readdirSync(folder.versions)).toEqual([])
})

test('a version file without a list of assets borrows that of the game', async () => {
  // The file names the assets "1.12" but has no record of where to get their index.
  write('versions/pack/pack.json', { id: 'pack', mainClass: 'Main', clientVersion: '1.12.2', assets: '1.12' })
  await service.installAssetsForVersion('pack')
  expect(warn).toHaveBeenCalledWith('An error ocurred during assets for pack:', expect.anything())
  // With the list of versions, the service can install 1.12.2 first and take the index from there.
  // The task list shows this order after the failed first attempt.
  await service.installAssetsForVersion('pack', entries)
  expect(tasks.map(({ path }) => path)).toEqual(['installAssets', 'installVersion', 'installAssets'])
  expect(existsSync(folder.getAssetsIndex('1.12'))).toBe(true)
})

test('a version of another launcher is repaired with the game beside it when it does not tell where the game is to be had', async () => {
  await service.installMinecraft(entryOf('1.12.2'))
  // The pack only names its game version. The jar must come back in the folder of 1.12.2, not in
  // that of the pack.
  write('versions/pack/pack.json', { id: 'pack', mainClass: 'Main', clientVersion: '1.12.2' })
  rmSync(folder.getVersionJar('1.12.2'))
  await service.reinstall('pack')
  expect(existsSync(folder.getVersionJar('1.12.2'))).toBe(true)
})

/**
 * Climbs five folders up, in each place of a version file that becomes part of a path.
 */
const OUTSIDE = '../../../../../outside'
test.each([
  ['an id', { id: OUTSIDE }],
  ['a parent', { inheritsFrom: OUTSIDE }],
  ['the path of a library', { libraries: [{ name: 'a:b:1', downloads: { artifact: { path: OUTSIDE } } }] }],
  ['the name of a library', { libraries: [{ name: `a:b:${OUTSIDE}` }] }],
  ['the name of an asset index', { assetIndex: { id: 'a', sha1: '' }, assets: OUTSIDE }],
  ['the digest of an asset index', { assetIndex: { id: 'a', sha1: OUTSIDE } }],
  ['the name of a log configuration', { logging: { client: { file: { id: OUTSIDE } } } }],
  ['an asset', { assetIndex: { id: 'a', ...{ objects: { a: { hash: OUTSIDE, size: 4 } } } } }],
])('%s that leads outside is refused', async (_what, part) => {
  const evil = (content: object | string) => world.offer('https://evil.example/file', typeof content === 'string' ? content : JSON.stringify(content))
  // Gives each download record a working url, then puts the values of the row over it. The
  // download itself can thus succeed, and the refusal must come from the path. For the row with
  // objects, the served file is the asset index itself.
  const manifest = JSON.parse(JSON.stringify({ id: 'evil', mainClass: 'Main', ...part }), (key, value) =>
    ['artifact', 'file', 'assetIndex'].includes(key) ? { ...evil(value.objects ? value : 'evil'), ...value } : value,
  )
  const { url } = world.offer('https://evil.example/version', JSON.stringify(manifest))
  await service.installMinecraft({ id: 'evil', url })
  // The same file is also installed under an id that is itself such a path.
  await service.installMinecraft({ id: OUTSIDE, url })
  await expect(service.installDependencies('evil')).rejects.toThrow(/outside|not a version id/)
  // The folder above the root must contain nothing but the root.
  expect(readdirSync(dirname(root))).toEqual(['games'])
})

// The two rows cover both forms of game arguments. The list holds only LiteLoader's own, without
// the parent's "--old", while the single string has to repeat it.
test.each([
  ['RELEASE', { arguments: { game: ['--old'] } }, { arguments: { game: ['--tweakClass', 'Tweaker'], jvm: [] } }],
  ['SNAPSHOT', { minecraftArguments: '--old' }, { minecraftArguments: '--tweakClass Tweaker --old' }],
] as const)('LiteLoader as a %s', async (type, parent, expected) => {
  // The timestamp counts seconds: 1500000000 becomes 2017-07-14T02:40:00.000Z. Only the second
  // library names its own url, which must be kept.
  const record = {
    ...{ mcversion: '1.12.2', version: '1.12.2-S', type, timestamp: '1500000000', tweakClass: 'Tweaker' },
    libraries: [{ name: 'org.ow2.asm:asm-all:5.0.3' }, { name: 'org.ow2.asm:asm:5', url: 'https://maven.example/' }],
  }
  await service.installLiteloader(record)
  // The form of the arguments depends on the parent, so without 1.12.2 on disk the install only
  // warns.
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('liteloader'), expect.objectContaining({ name: 'MissingVersionJson', version: '1.12.2' }))
  write('versions/1.12.2/1.12.2.json', { id: '1.12.2', mainClass: 'Main', ...parent })
  await service.installLiteloader(record)
  const id = '1.12.2-Liteloader1.12.2-1.12.2-S'
  // The game was written straight to disk, so only the version that the service has installed is
  // listed.
  expect(versions.state.local.map((version) => version.id)).toEqual([id])
  expect(JSON.parse(readFileSync(folder.getVersionJson(id), 'utf8'))).toEqual({
    ...{ id, type, time: '2017-07-14T02:40:00.000Z', releaseTime: '2017-07-14T02:40:00.000Z', jar: '1.12.2', inheritsFrom: '1.12.2' },
    mainClass: 'net.minecraft.launchwrapper.Launch',
    libraries: [
      { name: 'com.mumfrey:liteloader:1.12.2-S', url: expect.stringMatching(type === 'SNAPSHOT' ? /\/versions\/$/ : /\/liteloader\/$/) },
      { name: 'org.ow2.asm:asm-all:5.0.3', url: 'https://maven.minecraftforge.net/' },
      { name: 'org.ow2.asm:asm:5', url: 'https://maven.example/' },
    ],
    ...expected,
  })
})

/**
 * Writes a JSON file below the root without the service, as another launcher would leave it.
 */
function write(path: string, content: object) {
  mkdirSync(dirname(join(root, path)), { recursive: true })
  writeFileSync(join(root, path), JSON.stringify(content))
}
