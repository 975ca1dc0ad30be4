/*
 * Exercises market installs with real files on disk, while listings come from mocked client
 * methods and file contents from a fake world behind the dispatcher. The start function builds a
 * provider with its own resource manager and saves folder, and registers two shared mocks: one
 * runs download tasks at once, the other answers with the paths it was given. Tests count tasks
 * and requests and read the folders to tell a download from a reused copy. The world and the mocks
 * outlive a single test, so their records are emptied before each one.
 */
import { link, mkdir, readFile, readdir, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { MarketType } from '#shared/market/MarketType'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import type { BaseTask } from '../core/tasks/BaseTask.ts'
import { createResourceContext } from '#tests/support/createResourceContext'
import { createTestApp } from '#tests/support/createTestApp'
import { serveMarkets } from '#tests/world/markets/serveMarkets'
import { World } from '#tests/world/World'
import { kFindService } from '../core/services/findService.ts'
import { kTaskExecutor } from '../core/tasks/keys.ts'
import { kDownloadOptions } from '../network/keys.ts'
import { ResourceManager } from '../resources/ResourceManager.ts'
import { MarketProvider } from './MarketProvider.ts'

const world = await World.start()
const { dispatcher } = world
afterAll(async () => {
  await world.close()
})

const { catalogue } = serveMarkets(world, [
  { slug: 'island', title: 'Island', kind: 'world', versions: [{ number: '1', file: { name: 'island.zip', content: 'an island' } }] },
  { slug: 'lamp', title: 'Lamp', versions: [{ number: '1', file: { name: 'lamp.jar', content: 'a lamp' } }] },
])
const island = catalogue.find('island').versions[0]!
const lamp = catalogue.find('lamp').versions[0]!

const modrinth = new ModrinthV2Client()
const curseforge = new CurseforgeV1Client('')
const file = { id: island.curseforgeId, modId: 7, fileName: 'island.zip', fileLength: 9, downloadUrl: island.curseforgeFile.url }
/**
 * Runs the task right away and settles with it, so the number of calls is the number of downloads
 * started.
 */
const submit = vi.fn((task: BaseTask) => task.startAndWait())
const installInstanceFiles = vi.fn(async ({ files }: { files: { path: string; downloads?: string[] }[] }) => files.map(({ path }) => path))

beforeEach(() => {
  // Clearing empties the recorded calls. The listing is mocked again each time because some tests
  // replace it; it names an MD5 digest but no SHA-1.
  vi.clearAllMocks()
  vi.spyOn(curseforge, 'getFiles').mockResolvedValue([{ ...file, hashes: [{ algo: 2, value: island.md5 }] }] as never)
  world.requests.length = 0
})

async function start() {
  const context = await createResourceContext()
  const { app } = createTestApp()
  // The same manager goes to the provider and to the test, so a test can ask the index what an
  // install has recorded.
  const resources = new ResourceManager(context)
  app.registry
    .register(ResourceManager, resources)
    .register(kDownloadOptions, { dispatcher })
    .register(kTaskExecutor, submit as never)
    .register(kFindService, (async () => ({ installInstanceFiles })) as never)
  const directory = join(context.root, 'saves')
  await mkdir(directory)
  return { provider: new MarketProvider(app, { modrinth, curseforge }), resources, directory, root: context.root }
}
const request = { market: MarketType.CurseForge, file: { fileId: file.id, icon: 'https://a.org/icon' } } as const
const uri = `curseforge:7:${file.id}`

test('a file is downloaded once, and found again wherever it is on the disk', async () => {
  const { provider, resources, directory, root } = await start()
  // Both calls are under way at once, so the second has to join the first: one task, one request
  // and equal results.
  const [[installed], again] = await Promise.all([1, 2].map(() => provider.installFile({ ...request, directory })))
  expect(again).toEqual([installed])
  expect(installed).toEqual({
    path: join(directory, 'island.zip'),
    uris: [file.downloadUrl],
    metadata: { curseforge: { projectId: 7, fileId: file.id } },
  })
  expect(submit.mock.calls.map(([task]) => [task.name, task.param])).toEqual([['installCurseforgeFile', { projectId: 7, fileId: file.id }]])
  expect(world.requests).toHaveLength(1)
  expect(await readdir(directory)).toEqual(['island.zip'])
  expect(await resources.getHashByUri(uri)).toBe(island.sha1)

  const other = join(root, 'other')
  await mkdir(other)
  // Other content already holds the name here. Without a SHA-1 from the listing there is nothing
  // to compare it with, so the name is taken over instead of numbered.
  await writeFile(join(other, 'island.zip'), 'something else')
  const [linked] = await provider.installFile({ ...request, directory: other })
  expect(linked).toMatchObject({ path: join(other, 'island.zip'), snapshot: { sha1: island.sha1 }, metadata: { curseforge: { projectId: 7 } } })
  // An equal inode number means that the second folder got a hard link to the first file, not a
  // second copy.
  expect((await stat(linked!.path)).ino).toBe((await stat(installed!.path)).ino)
  expect(submit).toHaveBeenCalledTimes(1)

  // Another link to the installed file, and a path traversal in the market's file name. Neither may change other files.
  await link(installed!.path, join(root, 'kept'))
  // This writes through the inode that the links share, so the file in the other folder changes as
  // well. No copy with the old content is left there, and 'an island' has to come from the market
  // again.
  await writeFile(installed!.path, 'changed')
  expect(await provider.installFile({ ...request, directory })).toMatchObject([{ path: installed!.path }])
  expect(await readFile(installed!.path, 'utf8')).toBe('an island')
  vi.mocked(curseforge.getFiles).mockResolvedValue([{ ...file, fileName: '../options.txt', hashes: [] }] as never)
  await expect(provider.installFile({ ...request, directory })).rejects.toThrow('options.txt')
})

test("files of one name do not take each other for themselves, nor each other's place", async () => {
  const { provider, directory } = await start()
  const versions = ['north', 'south'].map((id) => {
    // The id doubles as the content of the file, so reading an installed file tells which project
    // it came from.
    const { url, sha1, size } = world.offer(`https://cdn.modrinth.com/data/${id}/versions/1/pack.mrpack`, id)
    return { id, project_id: id, files: [{ filename: 'pack.mrpack', url, hashes: { sha1 }, size }] }
  })
  vi.spyOn(modrinth, 'getProjectVersionsById').mockImplementation(async ([id]) => versions.filter((version) => version.id === id) as never)
  const install = async (versionId: string) =>
    readFile((await provider.installFile({ market: MarketType.Modrinth, version: { versionId }, directory }))[0]!.path, 'utf8')
  // The first round starts the installs together: one project gets pack.mrpack, the other finds
  // that path in use and gets pack (1).mrpack, and the repeated north ends up at the file of its
  // twin. In the second round the digests of the files on disk lead each project back to its own
  // name.
  const wanted = ['north', 'south', 'north']
  expect(await Promise.all(wanted.map(install))).toEqual(wanted)
  for (const id of wanted) expect(await install(id)).toBe(id)
  expect((await readdir(directory)).sort()).toEqual(['pack (1).mrpack', 'pack.mrpack'])
})

test('a damaged download is not installed', async () => {
  const { provider, directory } = await start()
  // The text 'no island' has nine characters like 'an island', so the size fits and only the
  // digest gives it away.
  world.disturb(/island/, { body: 'no island' })
  await expect(provider.installFile({ ...request, directory })).rejects.toMatchObject({ name: 'ChecksumNotMatchError' })
  world.calm()
  expect(await readdir(directory)).toEqual([])
})

test('the sign-in page of a network is no archive, though the market names no digest', async () => {
  const { provider, directory } = await start()
  // With no digest in the listing, the check of the archive format is what remains. The served
  // text 'an island' is no zip, so it plays the part of a page that arrived in place of the file.
  vi.spyOn(curseforge, 'getFiles').mockResolvedValue([{ ...file, hashes: [] }] as never)
  await expect(provider.installFile({ ...request, directory })).rejects.toMatchObject({ name: 'InvalidZipError', phase: 'validate' })
  expect(await readdir(directory)).toEqual([])
})

test('files for an instance go to the service that keeps them', async () => {
  const { provider } = await start()
  const found = { id: 'v1', project_id: 'lamp', files: [{ filename: 'lamp.jar', url: lamp.modrinthFile.url, hashes: { sha1: lamp.sha1 }, size: 6 }] }
  const library = { id: 'v2', project_id: 'core', files: [{ ...found.files[0]!, filename: 'core.jar' }] }
  // The answer holds both versions in a fixed order whatever ids are asked for, so order and
  // selection must come from the request.
  vi.spyOn(modrinth, 'getProjectVersionsById').mockResolvedValue([found, library] as never)
  const request = (...ids: string[]) => ({
    market: MarketType.Modrinth as const,
    version: ids.map((versionId) => ({ versionId })),
    instancePath: '/games/a',
    domain: 'mods' as const,
  })
  // The results have the order of the request.
  expect(await provider.installInstanceFile(request('v2', 'v1'))).toMatchObject([{ path: join('/games/a', 'mods', 'core.jar') }, {}])
  // Cleared so that the check below sees only the next request. One version that is gone must stop
  // it before the service is called, even though v1 could be installed.
  installInstanceFiles.mockClear()
  await expect(provider.installInstanceFile(request('v1', 'gone'))).rejects.toMatchObject({ name: 'MarketFileGoneError' })
  expect(installInstanceFiles).not.toHaveBeenCalled()

  const version = [{ versionId: 'v1', icon: 'https://a.org/icon' }]
  const installed = await provider.installInstanceFile({ market: MarketType.Modrinth, version, instancePath: '/games/a', domain: 'mods' })
  const identity = { modrinth: { projectId: 'lamp', versionId: 'v1' } }
  expect(installed).toEqual([{ path: join('/games/a', 'mods', 'lamp.jar'), uris: [lamp.modrinthFile.url], metadata: identity }])
  expect(installInstanceFiles).toHaveBeenCalledWith({
    kind: 'market',
    path: '/games/a',
    files: [{ path: 'mods/lamp.jar', hashes: { sha1: lamp.sha1 }, downloads: [lamp.modrinthFile.url], size: 6, ...identity }],
  })

  // A market must not name files of this machine.
  vi.spyOn(modrinth, 'getProjectVersionsById').mockResolvedValue([{ ...found, files: [{ ...found.files[0], url: 'file:///etc/passwd' }] }] as never)
  await provider.installInstanceFile({ market: MarketType.Modrinth, version, instancePath: '/games/a', domain: 'mods' })
  expect(installInstanceFiles.mock.lastCall![0].files[0].downloads).toEqual([])
})
