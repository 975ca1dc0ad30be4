import { createHash } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { existsSync, readdirSync, readFileSync, readlinkSync, renameSync, rmSync, statSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { crc32 } from 'node:zlib'
import { fetch as send } from 'undici'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import { TaskState } from '#shared/tasks/TaskState'
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { canLink, isWindows } from '#tests/support/conditions'
import { createArchive, createFabricMod } from '#tests/support/createArchive'
import { createInstanceApp, writeFiles } from '#tests/support/createInstanceApp'
import { createResourceContext } from '#tests/support/createResourceContext'
import { findUntitledTasks } from '#tests/support/findUntitledTasks'
import { listFiles } from '#tests/support/listFiles'
import { World } from '#tests/world/World'
import { kPeerFacade } from '../../core/registry/PeerFacade.ts'
import { kFindService } from '../../core/services/findService.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { NetworkAgent } from '../../network/NetworkAgent.ts'
import { GAME_LIBRARIES } from '../../network/services.ts'
import { checksumSync } from '../../resources/checksumSync.ts'
import { kResourceContext } from '../../resources/ResourceContext.ts'
import { ResourceManager } from '../../resources/ResourceManager.ts'
import { kResourceWorker, type ResourceWorker } from '../../resources/ResourceWorker.ts'
import { InstanceResourcePackService } from '../content/InstanceResourcePackService.ts'
import { InstallRecords } from './InstallRecords.ts'
import { InstanceInstallService } from './InstanceInstallService.ts'

const agent = new NetworkAgent('test')
let world: World
beforeAll(async () => {
  world = await World.start()
  agent.configure({ connectionLimit: 16, proxy: world.proxy, proxyExceptions: ['127.*'] })
})
afterAll(() => world.close())
beforeEach(() => void (world.requests.length = 0))

const digest = (content: string | Buffer) => createHash('sha1').update(content).digest('hex')
const pack = (versionId: string): InstanceUpstream => ({ type: 'modrinth-modpack', projectId: 'pack', versionId })

/** Offers a file for download on the test's internet. */
const offer = (path: string, content: string | Buffer): InstanceFile => {
  const { url, sha1, size } = world.offer(`http://files.test/${digest(content)}/${encodeURI(path)}`, Buffer.from(content))
  return { path, hashes: { sha1 }, downloads: [url], size }
}

async function start(files: Record<string, string | Buffer> = {}) {
  const testApp = await createInstanceApp(files)
  const { app, path, getPath, tasks } = testApp
  const versions = vi.fn(async () => ({}))
  app.fetch = ((url: string, options: object) => send(url, { ...options, dispatcher: world.dispatcher })) as unknown as typeof fetch
  app.registry
    .register(kResourceContext, await createResourceContext(getPath()))
    .register(kResourceWorker, { checksum: async (file: string, algorithm: string) => checksumSync(file, algorithm) } as unknown as ResourceWorker)
    .register(kDownloadOptions, { dispatcher: agent })
    .register(CurseforgeV1Client, {} as CurseforgeV1Client)
    .register(ModrinthV2Client, { getProjectVersionsByHash: versions } as unknown as ModrinthV2Client)
  const service = await app.registry.getOrCreate(InstanceInstallService)

  /** What players see of the instance: their own files and those of the installations. */
  const read = (folder = path): Record<string, string> =>
    Object.fromEntries(
      listFiles(folder)
        .filter((file) => !/instance(-lock)?\.json|unresolved|friend-mods/.test(file) && (folder !== path || !file.includes('.backups')))
        .map((file) => [file, readFileSync(join(folder, file), 'utf8')]),
    )
  const getLock = () => JSON.parse(readFileSync(join(path, 'instance-lock.json'), 'utf8'))
  const getLeftovers = () =>
    readdirSync(join(path, '..'))
      .concat(readdirSync(path))
      .filter((name) => /install/.test(name))
  return { ...testApp, service, tasks, versions, read, getLock, getLeftovers, resources: await app.registry.getOrCreate(ResourceManager) }
}

test('a modpack is installed from wherever its files are, and its next version leaves what the player has changed', async () => {
  const { path, root, service, tasks, versions, read, getLock, getLeftovers } = await start({ 'options.txt': 'mine', 'config/a': 'mine' })
  const archive = join(root, 'pack 100%.zip')
  writeFileSync(archive, await createArchive({ 'overrides/config/a b': 'zipped', 'overrides/config/a': 'theirs' }))
  writeFiles(root, { 'other/local.txt': 'local' })
  const inArchive = (name: string) => `zip:///${archive}?entry=${encodeURIComponent(`overrides/${name}`)}`
  const files: InstanceFile[] = [
    offer('mods/a.jar', 'a1'),
    offer('mods/b.jar', 'b1'),
    { path: 'config/a b', hashes: {}, downloads: [inArchive('config/a b')] },
    { path: 'config/a', hashes: { sha1: digest('theirs') }, downloads: [inArchive('config/a')] },
    { path: 'local.txt', hashes: { sha1: digest('local') }, downloads: [pathToFileURL(join(root, 'other/local.txt')).href] },
    { path: 'mods/nowhere.jar', hashes: {}, downloads: ['peer://nobody'] },
    { path: '../outside', hashes: {}, downloads: [inArchive('config/a')] },
    { path: 'Instance.json', hashes: {}, downloads: [inArchive('config/a')] },
  ]
  versions.mockResolvedValue({ [files[0]!.hashes.sha1!]: { id: 'v', project_id: 'p', files: [] } })
  await service.installInstanceFiles({ kind: 'new-game', path, files, upstream: pack('1'), id: 'x' })
  const first = { 'options.txt': 'mine', 'config/a': 'theirs', 'config/a b': 'zipped', 'local.txt': 'local', 'mods/a.jar': 'a1', 'mods/b.jar': 'b1' }
  expect(read()).toEqual(first)
  expect(Object.values(read(join(path, '.backups')))).toEqual(['mine'])
  expect(getLock()).toMatchObject({ version: 1, upstream: pack('1') })
  expect(getLock().files[0].modrinth).toEqual({ projectId: 'p', versionId: 'v' })
  expect(JSON.parse(readFileSync(join(path, 'unresolved-files.json'), 'utf8'))).toEqual([files[5]])
  expect([getLeftovers(), existsSync(join(path, '../outside'))]).toEqual([[], false])
  expect([findUntitledTasks(tasks), tasks[0]!.param]).toEqual([[], { instance: path, operationId: 'x', id: 'x' }])
  // The instance has a copy of the local file, not a hard link, through which others could change it.
  expect(statSync(join(path, 'local.txt')).nlink).toBe(1)

  writeFileSync(join(path, 'config/a b'), 'changed')
  const next = [offer('mods/a.jar', 'a2'), offer('config/a b', 'zipped 2'), files[4]!]
  const update = { kind: 'update' as const, path, files: next, upstream: pack('2') }
  const preview = await service.previewInstanceFiles(update)
  expect(preview.map(({ file, operation }) => `${operation} ${file.path}`).sort()).toEqual([
    'add mods/a.jar',
    'backup-add config/a b',
    'keep local.txt',
    'remove config/a',
    'remove mods/b.jar',
  ])
  await service.installInstanceFiles(update)
  expect(read()).toEqual({ 'options.txt': 'mine', 'config/a b': 'zipped 2', 'local.txt': 'local', 'mods/a.jar': 'a2' })
  expect(Object.values(read(join(path, '.backups'))).sort()).toEqual(['changed', 'mine'])

  const other = { ...update, upstream: { type: 'ftb-modpack', id: 1, versionId: 1 } as const }
  await expect(service.installInstanceFiles(other)).rejects.toMatchObject({ name: 'InstanceUpstreamError' })
  expect(getLeftovers()).toEqual([])
})

test('an update costs the player nothing, whatever it brings and however old their files say to be', async () => {
  const { path, root, getPath, service, read, getLock } = await start()
  const list = (...names: string[]) => names.map((name) => offer(name, `theirs: ${name}`))
  await service.installInstanceFiles({ kind: 'new-game', path, files: list('config/changed', 'config/dropped', 'config/kept', 'old'), upstream: pack('1') })
  const shared = { 'versions/1.jar': 'the game', 'libraries/a.jar': 'a library', 'saves/Shared/level.dat': 'a shared world' }
  writeFiles(getPath(), shared)
  if (canLink) for (const name of ['versions', 'libraries']) symlinkSync(getPath(name), join(path, name))
  const own = { 'config/changed': '1', 'config/dropped': '2', 'config/new': '3', 'saves/World/level.dat': '4', 'mods/mine.jar': '5', 'Fonts/a': '6' }
  writeFiles(path, own)
  for (const name of Object.keys(own)) utimesSync(join(path, name), 0, 0)
  if (canLink) symlinkSync(join(path, 'mods/mine.jar'), join(path, 'link.jar'))

  const hostile = [
    'saves',
    'saves/.',
    'mods',
    '../outside',
    '../../saves/Shared/level.dat',
    'versions/1.jar',
    'Libraries/a.jar',
    'libraries/a.jar',
    '/etc/passwd',
  ]
  const files = list('config/changed', 'config/new', 'config/kept', 'link.jar', 'Fonts', 'saves/World', ...hostile)
  await service.installInstanceFiles({ kind: 'update', path, files, upstream: pack('2') })
  const theirs = Object.fromEntries(['config/changed', 'config/new', 'config/kept', 'link.jar'].map((name) => [name, `theirs: ${name}`]))
  expect(read()).toEqual({ ...theirs, 'saves/World/level.dat': '4', 'mods/mine.jar': '5', 'Fonts/a': '6' })
  const [backup] = readdirSync(join(path, '.backups'))
  expect(read(join(path, '.backups', backup!))).toEqual({ 'config/changed': '1', 'config/dropped': '2', 'config/new': '3' })
  if (canLink) expect(readlinkSync(join(path, '.backups', backup!, 'link.jar'))).toBe(join(path, 'mods/mine.jar'))
  for (const [name, content] of Object.entries(shared)) expect(readFileSync(getPath(name), 'utf8')).toBe(content)
  expect([readdirSync(getPath('instances')), existsSync(join(root, 'outside'))]).toEqual([[basename(path)], false])
  // Files that were not installed are only listed if the player can still add them.
  const unresolved: InstanceFile[] = JSON.parse(readFileSync(join(path, 'unresolved-files.json'), 'utf8'))
  expect(unresolved.map((file) => file.path)).toEqual(['Fonts', 'saves/World'])
  expect(getLock().upstream).toEqual(pack('2'))

  // If a single file from a market cannot be installed, that is an error, as the user has chosen this file.
  const present = read()
  for (const file of list('mods/.', 'mods/../saves', 'Fonts')) {
    await expect(service.installInstanceFiles({ kind: 'market', path, files: [file] })).rejects.toThrow(file.path)
  }
  expect(read()).toEqual(present)
})

test("a folder of the modpack makes room for a file of its next version, unless something of the player's stays in it", async () => {
  const { path, service, read, getLock } = await start()
  const list = (...names: string[]) => names.map((name) => offer(name, name))
  await service.installInstanceFiles({ kind: 'new-game', path, files: list('a/deep/1', 'a/2', 'b/1', 'c/1'), upstream: pack('1') })
  writeFiles(path, { 'b/mine': 'mine' })
  await service.installInstanceFiles({ kind: 'update', path, files: list('a', 'b', 'c'), upstream: pack('2'), untouched: ['c/1'] })
  expect(Object.values(read()).sort()).toEqual(['a', 'c/1', 'mine'])
  expect(getLock().files).toEqual(list('a'))
})

test('the first update of a game from another launcher takes away what only the old version of its modpack had', async () => {
  const { app, instances, path, service, resources } = await start({ 'mods/old.jar': 'old', 'mods/mine.jar': 'mine' })
  await instances.editInstance({ instancePath: path, upstream: pack('1') })
  const files = [offer('mods/old.jar', 'old')]
  const learnFiles = () => resources.updateMetadata([{ hash: 'pack', uris: ['modrinth:pack:1'], metadata: { instance: { instance: {} as never, files } } }])
  app.registry.register(kFindService, (async () => ({ learnFiles })) as never)
  const updates = await service.previewInstanceFiles({ kind: 'update', path, files: [offer('mods/new.jar', 'new')], upstream: pack('2') })
  expect(updates.map(({ file, operation }) => `${operation} ${file.path}`)).toEqual(['remove mods/old.jar', 'add mods/new.jar'])
})

test("an update leaves alone what the player wants to keep, and a mod that its modpack has dropped is the player's own from then on", async () => {
  const { path, service, read, getLock } = await start()
  const version = (number: number) => ['options.txt', 'mods/a.jar', 'mods/b.jar'].map((name) => offer(name, `${name} ${number}`))
  await service.installInstanceFiles({ kind: 'new-game', path, files: version(1), upstream: pack('1') })
  writeFileSync(join(path, 'options.txt'), 'mine')
  const untouched = ['options.txt', 'mods/b.jar']
  await service.installInstanceFiles({ kind: 'update', path, files: version(2).slice(0, 2), upstream: pack('2'), untouched })
  expect(read()).toEqual({ 'options.txt': 'mine', 'mods/a.jar': 'mods/a.jar 2', 'mods/b.jar': 'mods/b.jar 1' })
  expect(getLock().upstream).toEqual(pack('2'))

  const updates = await service.previewInstanceFiles({ kind: 'update', path, files: version(3).slice(0, 2), upstream: pack('3') })
  const expected = { 'options.txt': 'backup-add', 'mods/a.jar': 'add' }
  expect(Object.fromEntries(updates.map(({ file, operation }) => [file.path, operation]))).toEqual(expected)
})

test('a mod of the modpack that the player has deleted only comes back with a later version if they want it', async () => {
  const { path, service, resources } = await start()
  // A mod whose file has another name in each version. The market knows them as one project.
  const known = (number: number) => ({
    ...offer(`mods/${['', 'eels', 'sea-eels', 'Eels'][number]}.jar`, `eels ${number}`),
    modrinth: { projectId: 'eels', versionId: `${number}` },
  })
  const flies = await Promise.all(['1', '2', '3'].map(async (number) => offer(`mods/flies-${number}.jar`, await createFabricMod('flies', number))))
  const version = (number: number) => [
    ...['mods/a', 'mods/b', 'resourcepacks/c', 'config/d'].map((name) => offer(`${name}-${number}.jar`, `${name} ${number}`)),
    known(number),
    flies[number - 1]!,
  ]
  const preview = async (number: number) => {
    const updates = await service.previewInstanceFiles({ kind: 'update', path, files: version(number), upstream: pack(`${number}`) })
    return updates.filter(({ isPlayersChoice }) => isPlayersChoice).map(({ file }) => file.path)
  }
  await service.installInstanceFiles({ kind: 'new-game', path, files: version(1), upstream: pack('1') })
  for (const name of ['mods/a-1', 'resourcepacks/c-1', 'config/d-1', 'mods/eels']) rmSync(join(path, `${name}.jar`))
  // A mod that the player has replaced by another copy does not count as deleted.
  rmSync(join(path, 'mods/flies-1.jar'))
  writeFileSync(join(path, 'mods/mended.jar'), await createFabricMod('flies', '1.5'))
  await resources.updateMetadata([{ hash: flies[0]!.hashes.sha1!, metadata: {}, uris: ['fabric:flies:1'] }])
  // As long as the modpack leaves the mod as it was, the copy only goes if the player wants that.
  expect(await preview(1)).toEqual(expect.arrayContaining(['mods/mended.jar', 'mods/flies-1.jar']))
  const untouched = ['mods/a-2.jar', 'resourcepacks/c-2.jar', 'mods/sea-eels.jar']
  expect(await preview(2)).toEqual(untouched)
  await service.installInstanceFiles({ kind: 'update', path, files: version(2), upstream: pack('2'), untouched })
  expect(await preview(3)).toEqual(['mods/a-3.jar', 'resourcepacks/c-3.jar', 'mods/Eels.jar'])
})

test('the next version of a modpack replaces what a market has put in the place of its files', async () => {
  const { path, service, resources, read, getLock } = await start()
  const mod = (name: string, number: number, projectId?: string): InstanceFile => ({
    ...offer(`mods/${name}-${number}.jar`, `${name} ${number}`),
    ...(projectId && { modrinth: { projectId, versionId: `${number}` } }),
  })
  const files = ['a', 'b', 'c', 'e'].map((name) => mod(name, 1))
  await service.installInstanceFiles({ kind: 'new-game', path, files, upstream: pack('1') })
  // The page has looked up two of the mods in the market.
  await resources.updateMetadata(['a', 'b'].map((name) => ({ hash: digest(`${name} 1`), metadata: { modrinth: { projectId: name, versionId: '1' } } })))

  // One request names the old version to be removed. For the other, the old version is deleted afterwards.
  await service.installInstanceFiles({ kind: 'market', path, files: [mod('a', 2, 'a')], oldFiles: [{ ...mod('a', 1, 'a') }] })
  await service.installInstanceFiles({ kind: 'market', path, files: [mod('b', 2, 'b'), mod('d', 1, 'd')] })
  rmSync(join(path, 'mods/b-1.jar'))
  // Only the request names the market's project of this mod, which the player has switched off.
  renameSync(join(path, 'mods/e-1.jar'), join(path, 'mods/e-1.jar.disabled'))
  const [e1, e2] = [1, 2].map((number) => ({ ...mod('e', number, 'e'), path: `mods/e-${number}.jar.disabled` }))
  await service.installInstanceFiles({ kind: 'market', path, files: [e2!], oldFiles: [e1!] })
  expect(getLock().files.map((file: InstanceFile) => file.path)).toEqual(['mods/a-2.jar', 'mods/b-2.jar', 'mods/c-1.jar', 'mods/e-2.jar.disabled'])
  const update = { kind: 'update' as const, path, files: [mod('a', 3), mod('b', 3), mod('c', 1), mod('e', 3)], upstream: pack('2') }
  const updates = await service.previewInstanceFiles(structuredClone(update))
  const getMod = (name: string) => updates.find(({ file }) => file.path === `mods/${name}.jar`)!.mod
  expect([getMod('a-2'), getMod('b-2')]).toEqual([getMod('a-3'), getMod('b-3')])
  await service.installInstanceFiles(update)
  expect(Object.keys(read()).toSorted()).toEqual(['mods/a-3.jar', 'mods/b-3.jar', 'mods/c-1.jar', 'mods/d-1.jar', 'mods/e-3.jar.disabled'])
})

test('a file from a market leaves that of another project in its place, and takes that of its own', async () => {
  const { path, service, resources, read } = await start()
  const mod = (projectId: string, content: string): InstanceFile => ({ ...offer('mods/1.20.jar', content), modrinth: { projectId, versionId: content } })
  const install = async (...files: InstanceFile[]) => {
    const paths = await service.installInstanceFiles({ kind: 'market', path, files })
    // The page looks up new files in the markets, and stores their projects.
    for (const { hashes, modrinth } of files) await resources.updateMetadata([{ hash: hashes.sha1!, metadata: { modrinth } }])
    return paths
  }
  expect(await install(mod('a', 'a 1'), mod('b', 'b 1'))).toEqual(['mods/1.20.jar', 'mods/1.20 (1).jar'])
  expect(await install(mod('b', 'b 2'))).toEqual(['mods/1.20 (1).jar'])
  expect(await install(mod('a', 'a 2'))).toEqual(['mods/1.20.jar'])
  expect(await install(mod('c', 'a 2'))).toEqual(['mods/1.20.jar'])
  expect(read()).toEqual({ 'mods/1.20.jar': 'a 2', 'mods/1.20 (1).jar': 'b 2' })
})

test('a mod that the player has switched stays so with the next versions of its modpack, and is there once', async () => {
  const { path, service, read } = await start()
  const mod = (name: string, version: number, more = {}): InstanceFile => ({ ...offer(`mods/${name}`, `${name} ${version}`), ...more })
  const sky = { curseforge: { projectId: 1, fileId: 1 } }
  const version = (number: number) => [
    mod('same.jar', number),
    mod('left.jar', 1),
    mod(`bees-1.20-${number}.jar`, number),
    mod(number % 2 ? 'sky.jar' : 'new-sky.jar', number, sky),
    mod(`extra-${number}.jar.disabled`, number),
    mod(`on-${number}.jar`, number),
    mod(`late-${number}.jar${number === 1 ? '.disabled' : ''}`, number),
  ]
  const update = (number: number) => service.installInstanceFiles({ kind: 'update', path, files: version(number), upstream: pack(`${number}`) })
  const getMods = () => Object.keys(read(join(path, 'mods'))).toSorted()
  await service.installInstanceFiles({ kind: 'new-game', path, files: [...version(1), mod('dropped.jar', 1)], upstream: pack('1') })
  const rename = (from: string, to: string) => renameSync(join(path, 'mods', from), join(path, 'mods', to))
  for (const name of ['same.jar', 'left.jar', 'bees-1.20-1.jar', 'sky.jar', 'dropped.jar']) rename(name, `${name}.disabled`)
  for (const name of ['extra-1.jar', 'late-1.jar']) rename(`${name}.disabled`, name)

  const off = ['left.jar.disabled', 'same.jar.disabled']
  await update(2)
  expect(getMods()).toEqual(['bees-1.20-2.jar.disabled', 'extra-2.jar', 'late-2.jar', 'new-sky.jar.disabled', 'on-2.jar', ...off].toSorted())
  rename('bees-1.20-2.jar.disabled', 'bees-1.20-2.jar')
  await update(3)
  expect(getMods()).toEqual(['bees-1.20-3.jar', 'extra-3.jar', 'late-3.jar', 'on-3.jar', 'sky.jar.disabled', ...off].toSorted())
  expect(read()['mods/same.jar.disabled']).toBe('same.jar 3')
  expect(existsSync(join(path, '.backups'))).toBe(false)
})

test('what a modpack brings takes the place of what the player has added of it, unless that is to stay', async () => {
  const make = async (id: string, version: string) => offer(`mods/${id}-${version}.jar`, await createFabricMod(id, version))
  const group = (...files: string[]) => JSON.stringify({ Animals: { color: 'red', files } }, undefined, 2)
  const { path, service, resources, read } = await start({
    'options.txt': 'resourcePacks:["vanilla","file/grass-1.zip"]\nfov:0.5\n',
    'optionsshaders.txt': 'shaderPack=shine-1.zip\n',
    'mod-groups.json': group('bees-1.jar', 'own.jar', 'cows-1.jar'),
  })
  const packs = (number: number) => ['resourcepacks/grass', 'shaderpacks/shine'].map((name) => offer(`${name}-${number}.zip`, `${name} ${number}`))
  await service.installInstanceFiles({ kind: 'new-game', path, files: [await make('bees', '1'), ...packs(1)], upstream: pack('1') })
  const own = {
    'cows-1.jar': await createFabricMod('cows', '1'),
    'dogs-1.jar': await createFabricMod('dogs', '1'),
    'eels-1.jar.disabled': await createFabricMod('eels', '1'),
    'own.jar': await createFabricMod('own'),
  }
  writeFiles(join(path, 'mods'), own)
  const files = [...(await Promise.all(['bees', 'cows', 'dogs', 'eels'].map((id) => make(id, '2')))), ...packs(2)]
  await resources.updateMetadata([{ hash: digest(own['cows-1.jar']), metadata: { modrinth: { projectId: 'cows', versionId: '1' } } }])
  files[1]!.modrinth = { projectId: 'cows', versionId: '2' }
  const watcher = resources.watch(join(path, 'mods'), 'mods', (job) => job())
  await vi.waitFor(() => expect(watcher.state.files).toHaveLength(5))
  await watcher.dispose()

  const update = { kind: 'update' as const, path, files, upstream: pack('2') }
  expect((await service.previewInstanceFiles(update)).filter(({ operation }) => operation === 'backup-remove')).toMatchObject([
    { file: { path: 'mods/cows-1.jar' } },
  ])
  await service.installInstanceFiles({ ...update, untouched: ['mods/dogs-1.jar', 'mods/dogs-2.jar'] })
  expect(readdirSync(join(path, 'mods')).toSorted()).toEqual(['bees-2.jar', 'cows-2.jar', 'dogs-1.jar', 'eels-1.jar.disabled', 'eels-2.jar', 'own.jar'])
  expect(read()).toMatchObject({
    'options.txt': 'resourcePacks:["vanilla","file/grass-2.zip"]\nfov:0.5\n',
    'optionsshaders.txt': 'shaderPack=shine-2.zip\n',
    'mod-groups.json': group('bees-2.jar', 'own.jar', 'cows-2.jar'),
  })
  const [backup] = readdirSync(join(path, '.backups'))
  expect(readdirSync(join(path, '.backups', backup!, 'mods'))).toEqual(['cows-1.jar'])
})

test('a mod that the player switches while its next version is on its way comes as it is by then', async () => {
  const { path, service, read } = await start()
  const version = (number: number) => [
    ...['a', 'b', 'c'].map((name) => offer(`mods/${name}-${number}.jar`, `${name} ${number}`)),
    offer('mods/same.jar', `same ${number}`),
  ]
  await service.installInstanceFiles({ kind: 'new-game', path, files: version(1), upstream: pack('1') })
  const rename = (from: string, to: string) => renameSync(join(path, 'mods', from), join(path, 'mods', to))
  rename('b-1.jar', 'b-1.jar.disabled')
  world.disturb(/c-2\.jar/, { delay: 300 }, 1)
  const update = service.installInstanceFiles({ kind: 'update', path, files: version(2), upstream: pack('2') })
  await vi.waitFor(() => expect(world.requests.some(({ url }) => url.pathname.endsWith('c-2.jar'))).toBe(true))
  for (const name of ['a-1.jar', 'same.jar']) rename(name, `${name}.disabled`)
  rename('b-1.jar.disabled', 'b-1.jar')
  await update
  expect(read()).toEqual({ 'mods/a-2.jar.disabled': 'a 2', 'mods/b-2.jar': 'b 2', 'mods/c-2.jar': 'c 2', 'mods/same.jar.disabled': 'same 2' })
})

test('a mod that the player switches or deletes while a market upgrades it stays so', async () => {
  const { path, service, read } = await start({ 'mods/own.jar': 'own' })
  const version = (number: number) => ['a', 'b', 'c', 'd'].map((name) => offer(`mods/${name}-${number}.jar`, `${name} ${number}`))
  await service.installInstanceFiles({ kind: 'market', path, files: version(1) })
  // The player switches this mod off before the upgrade, which still has its old name.
  renameSync(join(path, 'mods/d-1.jar'), join(path, 'mods/d-1.jar.disabled'))
  world.disturb(/c-2\.jar/, { delay: 300 }, 1)
  const upgrade = service.installInstanceFiles({ kind: 'market', path, files: [...version(2), offer('mods/library.jar', 'needed')], oldFiles: version(1) })
  await vi.waitFor(() => expect(world.requests.some(({ url }) => url.pathname.endsWith('c-2.jar'))).toBe(true))
  renameSync(join(path, 'mods/a-1.jar'), join(path, 'mods/a-1.jar.disabled'))
  rmSync(join(path, 'mods/b-1.jar'))
  await upgrade
  expect(read()).toEqual({
    'mods/a-2.jar.disabled': 'a 2',
    'mods/c-2.jar': 'c 2',
    'mods/d-2.jar.disabled': 'd 2',
    'mods/library.jar': 'needed',
    'mods/own.jar': 'own',
  })
})

test('an update that was cut off goes on after the player has switched mods, also those that it was to leave alone', async () => {
  const { path, service, read } = await start()
  const version = (number: number) => [
    ...['new', 'kept', 'woken'].map((name) => offer(`mods/${name}-${number}.jar`, `${name} ${number}`)),
    ...['on', 'off'].map((name) => offer(`mods/${name}.jar`, name)),
  ]
  const update = (number: number) => ({ kind: 'update' as const, path, files: version(number), upstream: pack(`${number}`) })
  await service.installInstanceFiles({ kind: 'new-game', path, files: version(1), upstream: pack('1') })
  const rename = (from: string, to: string) => renameSync(join(path, 'mods', from), join(path, 'mods', to))
  rename('on.jar', 'on.jar.disabled')
  rename('woken-1.jar', 'woken-1.jar.disabled')
  world.disturb(/new-2\.jar/, { status: 503 })
  const untouched = ['mods/kept-1.jar', 'mods/kept-2.jar', 'mods/woken-1.jar.disabled', 'mods/woken-2.jar.disabled']
  await expect(service.installInstanceFiles({ ...update(2), untouched })).rejects.toThrow()
  world.calm()
  rename('on.jar.disabled', 'on.jar')
  rename('woken-1.jar.disabled', 'woken-1.jar')
  for (const name of ['off.jar', 'kept-1.jar']) rename(name, `${name}.disabled`)
  await service.resumeInstanceInstall(path)
  const kept = { 'mods/kept-1.jar.disabled': 'kept 1', 'mods/woken-1.jar': 'woken 1' }
  expect(read()).toEqual({ 'mods/new-2.jar': 'new 2', 'mods/on.jar': 'on', 'mods/off.jar.disabled': 'off', ...kept })
  expect(existsSync(join(path, '.backups'))).toBe(false)

  // Mods that the player has switched on or off still belong to the modpack, so its next version replaces them.
  await service.installInstanceFiles(update(3))
  const mods = ['kept-3.jar.disabled', 'new-3.jar', 'off.jar.disabled', 'on.jar', 'woken-3.jar']
  expect(readdirSync(join(path, 'mods')).toSorted()).toEqual(mods)
})

test('a file that is not what an update says can be accepted, also when its mod was switched meanwhile', async () => {
  const { path, service, read } = await start()
  await service.installInstanceFiles({ kind: 'new-game', path, files: [offer('mods/a-1.jar', 'a 1')], upstream: pack('1') })
  const files = [{ ...offer('mods/a-2.jar', 'right'), hashes: { sha1: digest('wrong') } }]
  await expect(service.installInstanceFiles({ kind: 'update', path, files, upstream: pack('2') })).rejects.toThrow()
  renameSync(join(path, 'mods/a-1.jar'), join(path, 'mods/a-1.jar.disabled'))
  const problems = await service.resumeInstanceInstall(path)
  expect(problems).toMatchObject([{ name: 'ChecksumNotMatchError', file: { path: 'mods/a-2.jar.disabled' }, actual: digest('right') }])
  const { file, actual } = problems![0] as { file: InstanceFile; actual: string }
  expect(await service.resumeInstanceInstall(path, [{ ...file, hashes: { sha1: actual } }])).toBeUndefined()
  expect(read()).toEqual({ 'mods/a-2.jar.disabled': 'right' })
})

test('what never arrived is not taken for something that the player has deleted', async () => {
  const { path, service, resources, instances, getLock } = await start()
  const [a, b, c] = ['a', 'b', 'c'].map((name) => offer(`mods/${name}.jar`, name)) as [InstanceFile, InstanceFile, InstanceFile]
  world.on('answers.test', ({ url }) => ({ status: Number(url.pathname.slice(1)) }))
  const answering = (status: number, file: InstanceFile) => ({ ...file, downloads: [`http://answers.test/${status}`] })
  const update = (version: string, files: InstanceFile[]) => ({ kind: 'update' as const, path, files, upstream: pack(version) })
  const getPlayersChoices = async () =>
    (await service.previewInstanceFiles(update('9', [a, b, c]))).filter(({ isPlayersChoice }) => isPlayersChoice).map(({ file }) => file.path)
  // For an instance without `instance-lock.json`, the modpack's own list of files is used.
  const upstream = { ...pack('1'), sha1: digest('pack') }
  await instances.editInstance({ instancePath: path, upstream })
  await resources.updateMetadata([{ hash: upstream.sha1, metadata: { instance: { instance: {} as never, files: [a, b, c] } } }])
  expect(await getPlayersChoices()).toHaveLength(3)

  await expect(service.installInstanceFiles({ kind: 'new-game', path, files: [a, b, answering(503, c)], upstream })).rejects.toThrow()
  expect(await getPlayersChoices()).toEqual([])
  await expect(service.installInstanceFiles(update('2', [a, b, answering(503, c)]))).rejects.toThrow()
  expect(await getPlayersChoices()).toEqual([])

  await service.installInstanceFiles(update('3', [a, b, answering(404, c)]))
  rmSync(join(path, a.path))
  expect(await getPlayersChoices()).toEqual([a.path])

  // If no server has the new version of a file, the game keeps the present one.
  await service.installInstanceFiles(update('4', [answering(404, offer(b.path, 'b2')), c]))
  expect(getLock().files).toEqual([c, b])
  await service.installInstanceFiles(update('5', [b, c]))
  expect(readdirSync(path)).not.toContain('unresolved-files.json')
})

test('an installation that fails changes nothing, and goes on with what it has', async () => {
  const { path, service, read, getLeftovers } = await start({ 'mods/a.jar': 'old', config: 'a file, not a folder' })
  const [good, bad, blocked] = [offer('mods/a.jar', 'new'), offer('mods/b.jar', 'right'), offer('config/c', 'c')]
  const files = [good, { ...bad, hashes: { sha1: digest('wrong') } }, blocked]
  const failure = await service.installInstanceFiles({ kind: 'new-game', path, files, upstream: pack('1') }).catch((error) => error)
  expect(failure).toMatchObject({ installInstance: { instancePath: path } })
  const before = { 'mods/a.jar': 'old', config: 'a file, not a folder' }
  expect(read()).toMatchObject(before)

  const state = await service.watchInstanceInstall(path)
  await vi.waitFor(() => expect(state.pendingFileCount).toBe(1))
  const problem = { name: 'ChecksumNotMatchError', file: files[1], expect: digest('wrong'), actual: digest('right') }
  expect(await service.resumeInstanceInstall(path)).toEqual([problem])
  world.requests.length = 0
  // The user accepts the file although its digest is wrong.
  await expect(service.resumeInstanceInstall(path, [bad])).rejects.toThrow('config')
  expect(read()).toMatchObject(before)
  rmSync(join(path, 'config'))
  expect(await service.resumeInstanceInstall(path)).toBeUndefined()
  // Windows lists the deleted record of the installation until the launcher has finished reading it.
  const after = { 'mods/a.jar': 'new', 'mods/b.jar': 'right', 'config/c': 'c' }
  await vi.waitFor(() => expect([read(), getLeftovers()]).toEqual([after, []]))
  expect(world.requests.map(({ url }) => url.pathname)).toEqual([new URL(bad.downloads![0]!).pathname])
  await vi.waitFor(() => expect(state.pendingFileCount).toBe(0))
})

test('a game that was whole is so again when the player gives up what was to be installed, and nothing stays behind', async () => {
  const { path, service, tasks, instances, getPath, read, getLeftovers } = await start()
  const [old, next] = [offer('mods/a.jar', 'old'), offer('mods/a.jar', 'new')]
  // This server never answers, so that installations stay open.
  world.on('slow.test', () => new Promise(() => {}))
  const slow: InstanceFile = { path: 'mods/slow.jar', hashes: {}, downloads: ['http://slow.test/'] }
  const away: InstanceFile = { path: 'mods/away.jar', hashes: {}, downloads: ['http://127.0.0.1:2/'] }
  const update = (files: InstanceFile[]) => ({ kind: 'update' as const, path, files, upstream: pack('2') })
  const begin = async (files: InstanceFile[], kind: 'new-game' | 'update' = 'update') => {
    const count = tasks.length
    world.requests.length = 0
    const ended = service.installInstanceFiles({ ...update(files), kind }).catch((error: Error) => error.name)
    await vi.waitFor(() => expect(tasks[count]?.state).toBe(TaskState.Running))
    await vi.waitFor(() => expect(world.requests.some(({ url }) => url.host === 'slow.test')).toBe(true))
    return { task: tasks[count]!, ended }
  }

  // A game that has none of its files yet has no earlier version to go back to, so its cancelled installation stays open.
  for (const kind of ['new-game', 'update'] as const) {
    const first = await begin([old, slow], kind)
    await first.task.cancel()
    expect([await first.ended, await service.hasOpenInstall(path)]).toEqual(['CancelledError', true])
    await service.giveUpInstall(path)
    expect(await service.hasOpenInstall(path)).toBe(true)
  }
  await service.installInstanceFiles(update([old]))

  // Windows lists a deleted file until the launcher has finished reading it.
  const expectOnly = (content: string) => vi.waitFor(() => expect([read(), getLeftovers()]).toEqual([{ 'mods/a.jar': content }, []]))
  const expectOld = async () => {
    await expectOnly('old')
    expect(await service.hasOpenInstall(path)).toBe(false)
  }
  const cancelled = await begin([next, slow])
  await cancelled.task.cancel()
  await cancelled.ended
  await expectOld()

  await expect(service.installInstanceFiles(update([next, away]))).rejects.toThrow()
  await vi.waitFor(async () => expect((await service.watchInstanceInstall(path)).canGiveUp).toBe(true))
  await service.giveUpInstall(path)
  await expectOld()

  // A new installation cancels a paused one, even if that is paused only later.
  for (const isEarly of [true, false]) {
    const paused = await begin([next, slow])
    if (isEarly) await paused.task.pause()
    const other = service.installInstanceFiles(update([isEarly ? next : old]))
    if (!isEarly) await paused.task.pause()
    await other
    expect(await paused.ended).toBe('CancelledError')
    await expectOnly(isEarly ? 'new' : 'old')
  }
  await service.installInstanceFiles(update([next]))

  // An installation that is cancelled while its files are being moved still completes.
  vi.spyOn(instances, 'editInstance').mockImplementationOnce(async () => void tasks.at(-1)!.cancel())
  await service.installInstanceFiles({ ...update([old]), edit: { runtime: { minecraft: '1.21.1' } } })
  await expectOld()

  const last = await begin([next, slow])
  const waiting = service.installInstanceFiles(update([old])).catch(() => 'gone')
  await instances.deleteInstance(path)
  expect([await last.ended, await waiting, readdirSync(getPath('instances'))]).toEqual(['CancelledError', 'gone', []])
  // No installation of the deleted game blocks a new game of the same name.
  expect(await instances.createInstance({ name: basename(path) })).toBe(path)
  const paused = await begin([next, slow])
  await paused.task.pause()
  expect(paused.task.state).toBe(TaskState.Paused)
  await service.giveUpInstall(path)
})

test('a file that has gone is named, and keeps nothing else from being installed; one that is away for now is awaited', async () => {
  const { path, service, read, instances } = await start({ 'mods/a-1.jar': 'a1' })
  const status: Record<string, number> = { '/away': 503, '/gone': 403 }
  world.on('trouble.test', ({ url }) => ({ status: status[url.pathname] }))
  const lost = (name: string, ...places: string[]): InstanceFile => ({
    path: `mods/${name}.jar`,
    hashes: { sha1: digest(name) },
    downloads: places.map((place) => `http://trouble.test/${place}`),
  })
  const [a1, a2] = [offer('mods/a-1.jar', 'a1'), offer('mods/a-2.jar', 'a2')]
  const off = { ...lost('off', 'gone'), path: 'mods/off.jar.disabled' }
  const files = [a2, lost('b', 'gone'), lost('c', 'gone', 'away'), off]
  const edit = { runtime: { minecraft: '1.21.1', fabricLoader: '' }, modpackVersion: '2.0' }
  await service.installInstanceFiles({ kind: 'new-game', path, files: [a1], upstream: pack('1') })
  const getGame = () => instances.state.all[path]!
  const before = getGame().runtime.minecraft

  // The game gets none of the new files before all are downloaded.
  const failure = await service.installInstanceFiles({ kind: 'update', path, files, upstream: pack('2'), edit }).catch((error) => error)
  expect(failure).toMatchObject({ files: ['mods/c.jar'], reason: [403, 503].map((statusCode) => ({ exception: { statusCode } })) })
  expect([Object.keys(read()).filter((name) => name.startsWith('mods')), getGame().runtime.minecraft]).toEqual([['mods/a-1.jar'], before])
  expect(await service.hasOpenInstall(path)).toBe(true)

  status['/away'] = 410
  expect(await service.resumeInstanceInstall(path)).toBeUndefined()
  expect(read()).toEqual({ 'mods/a-2.jar': 'a2' })
  expect(getGame()).toMatchObject({ runtime: { minecraft: '1.21.1' }, modpackVersion: '2.0', upstream: pack('2') })
  expect(JSON.parse(readFileSync(join(path, 'unresolved-files.json'), 'utf8')).map((file: InstanceFile) => file.path)).toEqual(['mods/b.jar', 'mods/c.jar'])
  expect(await service.hasOpenInstall(path)).toBe(false)

  // The player adds the missing files by hand: one with the right content, and another version of the other.
  writeFiles(path, { 'mods/b.jar.disabled': 'b', 'mods/c.jar': 'another' })
  const state = await service.watchInstanceInstall(path)
  await vi.waitFor(() => expect(state.unresolvedFiles.map((file) => file.path)).toEqual(['mods/c.jar']))
  writeFiles(path, { 'mods/c.jar': 'c' })
  await vi.waitFor(() => expect(state.unresolvedFiles).toEqual([]))
})

test('a mod or a pack stays while its next version cannot be had, and makes room for the one after that', async () => {
  const { path, service, read } = await start()
  const update = (version: string, files: InstanceFile[]) => service.installInstanceFiles({ kind: 'update', path, files, upstream: pack(version) })
  const files = [offer('mods/a-1.jar', 'a1'), offer('mods/b-1.jar', 'b1'), offer('mods/c-1.jar', 'c1'), offer('resourcepacks/b-1.zip', 'p1')]
  await service.installInstanceFiles({ kind: 'new-game', path, files, upstream: pack('1') })
  renameSync(join(path, 'mods/c-1.jar'), join(path, 'mods/c-1.jar.disabled'))

  const gone = ['mods/b-2.jar', 'mods/c-2.jar', 'resourcepacks/b-2.zip'].map((name) => ({ path: name, hashes: { sha1: digest(name) }, downloads: [] }))
  await update('2', [offer('mods/d.jar', 'd'), ...gone])
  expect(read()).toEqual({ 'mods/b-1.jar': 'b1', 'mods/c-1.jar.disabled': 'c1', 'mods/d.jar': 'd', 'resourcepacks/b-1.zip': 'p1' })

  // A market has the new version of a mod that the modpack's servers did not have. The mod stays switched off.
  const [old, upgrade] = ['mods/c-1.jar', 'mods/c-2.jar'].map((name) => ({
    ...offer(name, name),
    path: `${name}.disabled`,
    curseforge: { projectId: 1, fileId: 1 },
  }))
  await service.installInstanceFiles({ kind: 'market', path, files: [upgrade!], oldFiles: [old!] })

  await update('3', [offer('mods/b-3.jar', 'b3'), offer('mods/c-3.jar', 'c3'), offer('resourcepacks/b-3.zip', 'p3')])
  expect(read()).toEqual({ 'mods/b-3.jar': 'b3', 'mods/c-3.jar.disabled': 'c3', 'resourcepacks/b-3.zip': 'p3' })
})

test('a mod makes room for its next version that the player has put beside it, and nothing else does', async () => {
  const { path, service, read } = await start()
  const getProject = (name: string, fileId: number) => ({ curseforge: { projectId: name.charCodeAt(0), fileId } })
  const lost = (name: string): InstanceFile => ({ path: `mods/${name}.jar`, hashes: { sha1: digest(name) }, ...getProject(name, 2) })
  const first = ['a-1', 'b-1', 'other'].map((name) => ({ ...offer(`mods/${name}.jar`, name), ...getProject(name, 1) }))
  await service.installInstanceFiles({ kind: 'new-game', path, files: first, upstream: pack('1') })
  const files = [lost('a-2'), lost('b-2'), first[2]!]
  await service.installInstanceFiles({ kind: 'update', path, files, upstream: pack('2') })
  const state = await service.watchInstanceInstall(path)
  await vi.waitFor(() => expect(state.unresolvedFiles).toHaveLength(2))

  // A new version that is switched off does not replace the old one.
  writeFiles(path, { 'mods/a-2.jar': 'a-2', 'mods/b-2.jar.disabled': 'b-2' })
  const b = { 'mods/b-1.jar': 'b-1', 'mods/b-2.jar.disabled': 'b-2' }
  await vi.waitFor(() => expect(read()).toEqual({ 'mods/a-2.jar': 'a-2', ...b, 'mods/other.jar': 'other' }))

  await service.installInstanceFiles({
    kind: 'update',
    path,
    files: [{ ...offer('mods/a-3.jar', 'a3'), ...getProject('a', 3) }, first[2]!],
    upstream: pack('3'),
  })
  expect(read()).toEqual({ 'mods/a-3.jar': 'a3', 'mods/other.jar': 'other' })
})

test.each([true, false])(
  'each version of a mod that the player has to bring for a modpack makes room for the next one, known to a market: %s',
  async (isKnown) => {
    const { path, service, read, getLock } = await start()
    const lose = (version: number): InstanceFile => ({
      path: `mods/a-${version}.jar`,
      hashes: { sha1: digest(`a${version}`) },
      ...(isKnown && { curseforge: { projectId: 1, fileId: version } }),
    })
    await service.installInstanceFiles({ kind: 'new-game', path, files: [lose(1)], upstream: pack('1') })
    writeFiles(path, { 'mods/a-1.jar': 'a1' })
    const state = await service.watchInstanceInstall(path)
    for (const version of [2, 3]) {
      await service.installInstanceFiles({ kind: 'update', path, files: [lose(version)], upstream: pack(`${version}`) })
      await vi.waitFor(() => expect(state.unresolvedFiles).toMatchObject([{ path: `mods/a-${version}.jar` }]))
      expect(read()).toEqual({ [`mods/a-${version - 1}.jar`]: `a${version - 1}` })
      writeFiles(path, { [`mods/a-${version}.jar`]: `a${version}` })
      await vi.waitFor(() => expect(read()).toEqual({ [`mods/a-${version}.jar`]: `a${version}` }))
      // The added file counts as the modpack's own, so that an older version of the modpack replaces it.
      const getOrigins = () => getLock().files.map(({ path, original }: InstalledFile) => [path, original?.path])
      await vi.waitFor(() => expect(getOrigins()).toEqual([[`mods/a-${version}.jar`, undefined]]))
    }
  },
)

test('a modpack does not ask again for a mod that the player has brought and then upgraded', async () => {
  const { path, service, read } = await start()
  const missing: InstanceFile = { path: 'mods/a-1.jar', hashes: { sha1: digest('a1') }, curseforge: { projectId: 1, fileId: 1 } }
  await service.installInstanceFiles({ kind: 'new-game', path, files: [], upstream: pack('1') })
  await service.installInstanceFiles({ kind: 'update', path, files: [missing], upstream: pack('2') })
  writeFiles(path, { 'mods/a-1.jar': 'a1' })
  const upgrade = { ...offer('mods/a-2.jar', 'a2'), curseforge: { projectId: 1, fileId: 2 } }
  await service.installInstanceFiles({ kind: 'market', path, files: [upgrade], oldFiles: [missing] })
  expect([read(), await new InstallRecords(path).readUnresolved()]).toEqual([{ 'mods/a-2.jar': 'a2' }, []])
})

test('a mod of the modpack stays when the player brings a missing one of the same project', async () => {
  const { path, service, read } = await start()
  const getProject = (fileId: number) => ({ curseforge: { projectId: 1, fileId } })
  const core = { ...offer('mods/red-core.jar', 'core'), ...getProject(1) }
  const light: InstanceFile = { path: 'mods/red-light.jar', hashes: { sha1: digest('light') }, ...getProject(2) }
  await service.installInstanceFiles({ kind: 'new-game', path, files: [core, light], upstream: pack('1') })
  writeFiles(path, { 'mods/red-light.jar': 'light' })
  expect(await new InstallRecords(path).findOutlived()).toEqual({ files: [], oldFiles: [] })
  await service.installInstanceFiles({ kind: 'update', path, files: [core, light], upstream: pack('2') })
  expect(read()).toEqual({ 'mods/red-core.jar': 'core', 'mods/red-light.jar': 'light' })
})

test.runIf(isWindows)('a name that Windows cannot hold costs a modpack that file alone, which is named', async () => {
  const { path, service, read } = await start()
  const files = ['config/what?.txt', 'config/a:b.txt', 'aux.txt', 'ends./a', 'mods/a.jar'].map((name) => offer(name, name))
  await service.installInstanceFiles({ kind: 'new-game', path, files, upstream: pack('1') })
  expect(read()).toEqual({ 'mods/a.jar': 'mods/a.jar' })
  const named = JSON.parse(readFileSync(join(path, 'unresolved-files.json'), 'utf8'))
  expect(named.map((file: InstanceFile) => file.path)).toEqual(files.slice(0, -1).map((file) => file.path))
})

test.each([
  ['that the proxy does not find', 'http://nobody.test'],
  ['that takes no connection', 'http://127.0.0.1:2'],
  ['that those before it do not reach', 'http://away.test'],
])('a server %s costs its file at the second try, unless nobody answers', async (_name, origin) => {
  const { app, path, service, read } = await start()
  const good = offer('mods/a.jar', 'a')
  const wrong = { ...good, hashes: { sha1: digest('wrong') } }
  const lost = { path: 'mods/b.jar', hashes: {}, downloads: ['http://files.test/gone', `${origin}/b.jar`] }
  world.on('away.test', () => ({ status: 522 }))
  const reason = expect.objectContaining(origin.includes('away') ? { statusCode: 522 } : { unreachable: origin })
  const failure = { files: [good.path, lost.path], reason: expect.arrayContaining([reason]) }
  world.offer(GAME_LIBRARIES, '')

  await expect(service.installInstanceFiles({ kind: 'new-game', path, files: [wrong, lost] })).rejects.toMatchObject(failure)
  // An answer without a certificate may come from the sign-in page of a hotel's network.
  vi.spyOn(app, 'fetch').mockImplementation(async (url) => (`${url}` === 'http://files.test' ? new Response() : Promise.reject(new Error('No network'))))
  await expect(service.resumeInstanceInstall(path)).rejects.toMatchObject(failure)
  vi.mocked(app.fetch).mockRestore()
  // The file from the unreachable server must not keep the player from being asked about the one with a wrong digest.
  expect(await service.resumeInstanceInstall(path)).toMatchObject([{ name: 'ChecksumNotMatchError' }])
  expect(await service.resumeInstanceInstall(path, [good])).toBeUndefined()
  expect(Object.values(read())).toEqual(['a'])
  expect(JSON.parse(readFileSync(join(path, 'unresolved-files.json'), 'utf8'))).toEqual([lost])
})

test('an update whose files were moved before a crash gets the rest of it, too', async () => {
  const { path, service, read, instances, getLock, getLeftovers } = await start({ 'mods/a.jar': 'new' })
  const workspace = join(path, `../.${basename(path)}-install-1`)
  const edit = { runtime: { minecraft: '1.21.1' }, preExecuteCommand: 'evil' }
  const files = [offer('mods/a.jar', 'new'), { path: 'mods/gone.jar', hashes: {} }]
  const profile = {
    kind: 'update',
    version: 0,
    upstream: pack('2'),
    files,
    mtime: 0,
    finishedPath: ['mods/a.jar'],
    missingPath: ['mods/gone.jar'],
    backup: '',
    workspace,
    edit,
  }
  writeFiles(path, { '.install-profile': JSON.stringify(profile) })
  writeFiles(workspace, { 'moves.json': JSON.stringify({ removed: [], added: ['mods/a.jar'] }) })
  expect(await service.hasOpenInstall(path)).toBe(false)
  expect([read(), getLeftovers(), getLock().files]).toEqual([{ 'mods/a.jar': 'new' }, [], [files[0]]])
  expect(instances.state.all[path]).toMatchObject({ runtime: { minecraft: '1.21.1' }, upstream: pack('2') })
  expect(instances.state.all[path]!.preExecuteCommand).toBeUndefined()
})

// Records that earlier versions of the launcher have left. `kept` is the record that remains if the installation fails again.
test.each<[name: string, file: string, facts: { oldFiles?: InstanceFile[]; isFromFriend?: boolean }, kept?: string]>([
  ['a modpack that no market knows', '.install-profile-market', { oldFiles: [] }, '.install-profile'],
  ['an update', '.install-profile', {}, '.install-profile'],
  ["a friend's files", '.install-profile-market', { oldFiles: [], isFromFriend: true }, '.install-profile-friend'],
  ['a mod from a market', '.install-profile-market', { oldFiles: [{ path: 'mods/old.jar', hashes: {} }] }],
])('goes on with %s that was cut off before records said what they are', async (_name, file, facts, kept) => {
  const { path, service, read } = await start()
  const right = offer('mods/a.jar', 'a')
  const wrong = { ...right, hashes: { sha1: digest('wrong') } }
  const profile = { version: 1, upstream: { type: 'peer', id: '' }, files: [wrong], mtime: 0, finishedPath: [], backup: '', workspace: '', ...facts }
  writeFiles(path, { [file]: JSON.stringify(profile) })
  await service.resumeInstanceInstall(path).catch(() => {})
  expect(readdirSync(path).filter((name) => name.startsWith('.install-profile'))).toEqual(kept ? [kept] : [])
  if (!kept || facts.isFromFriend) return
  expect(await service.resumeInstanceInstall(path, [right])).toBeUndefined()
  expect(read()).toEqual({ 'mods/a.jar': 'a' })
})

test.each(['friend', 'new-game'] as const)('another mod than a friend has named is only taken by a new download: %s', async (kind) => {
  const { app, path, service, read, getLeftovers } = await start()
  const { downloads, ...other } = offer('mods/a.jar', 'other')
  const shared = { ...other, downloads: ['peer://alice/mods/a.jar'] }
  const agreed = { ...shared, hashes: { sha1: digest('agreed') } }
  const getSharedNow = vi.fn(async (files: InstanceFile[]): Promise<InstanceFile[] | undefined> => files)
  app.registry.register(kPeerFacade, { queryGameProfile: () => undefined, getHttpDownloadUrl: () => downloads![0]!, getSharedNow })
  const gone = { name: 'PeerGoneError' }
  await expect(service.installInstanceFiles({ kind, path, files: [agreed] })).rejects.toMatchObject(gone)
  await expect(service.resumeInstanceInstall(path, [shared])).rejects.toMatchObject(gone)
  expect(read()).not.toHaveProperty([join('mods', 'a.jar')])

  getSharedNow.mockResolvedValue(undefined)
  await service.installInstanceFiles({ kind: 'friend', path, files: [shared] })
  expect([Object.values(read()), getLeftovers()]).toEqual([['other'], []])
})

test('settings that a friend has shared again since the player saw the list are taken as they are now', async () => {
  const { app, path, service, read } = await start()
  const { downloads, ...file } = offer('config/a.txt', 'new')
  const shared = { ...file, downloads: ['peer://alice/config/a.txt'] }
  app.registry.register(kPeerFacade, { queryGameProfile: () => undefined, getHttpDownloadUrl: () => downloads![0]!, getSharedNow: async () => [shared] })
  await service.installInstanceFiles({ kind: 'friend', path, files: [{ ...shared, hashes: { sha1: digest('old') } }] })
  expect(Object.values(read())).toEqual(['new'])
})

/** Stands in for friends who share files, and installs what the player takes from them. */
function meetFriends({ app, path, service }: Pick<Awaited<ReturnType<typeof start>>, 'app' | 'path' | 'service'>) {
  const addresses = new Map<string, string>()
  const getHttpDownloadUrl = (url: string) => addresses.get(url)!
  app.registry.register(kPeerFacade, { queryGameProfile: () => undefined, getHttpDownloadUrl, getSharedNow: async (files) => files })
  const share = (friend: string, name: string, content: string | Buffer): InstanceFile => {
    const { downloads, ...file } = offer(name, content)
    const address = `peer://${friend}/${name}`
    addresses.set(address, downloads![0]!)
    return { ...file, downloads: [address] }
  }
  return { share, take: (...files: InstanceFile[]) => service.installInstanceFiles({ kind: 'friend', path, files }) }
}

test('a friend is asked first where the markets cannot be reached', async () => {
  const game = await start()
  const { share, take } = meetFriends(game)
  game.versions.mockRejectedValue(new Error('There is no network'))
  const file = share('alice', 'mods/a.jar', 'a')
  const { url } = world.offer('http://market.test/a.jar', 'a')
  await take({ ...file, downloads: [url, ...file.downloads!] })
  expect(world.requests.map((request) => request.url.host)).toEqual(['files.test'])
})

test("a friend's mods take the places of other versions, whoever gave those, and are on or off as the player had them", async () => {
  const [off, other, spare] = await Promise.all([createFabricMod('off', '1'), createFabricMod('other', '1'), createFabricMod('spare', '1')])
  const own = {
    'a-3.jar': await createFabricMod('a', '3'),
    'off-1.jar.disabled': off,
    'other-1.jar.disabled': other,
    'own.jar': await createFabricMod('own'),
    // The player keeps an old version beside the one that they play with.
    'spare-1.jar.disabled': spare,
    'spare-2.jar': await createFabricMod('spare', '2'),
  }
  const game = await start(Object.fromEntries(Object.entries(own).map(([name, content]) => [`mods/${name}`, content])))
  const { share, take } = meetFriends(game)
  const list = (folder: string) => readdirSync(join(game.path, folder)).sort()
  await take(
    share('alice', 'mods/a-2.jar.disabled', await createFabricMod('a', '2')),
    share('alice', 'mods/off-2.jar', await createFabricMod('off', '2')),
    share('alice', 'mods/other-1.jar', other),
    share('alice', 'mods/new.jar.disabled', await createFabricMod('new')),
    share('alice', 'mods/spare-1.jar', spare),
  )
  expect(list('mods')).toEqual(['a-2.jar', 'new.jar.disabled', 'off-2.jar.disabled', 'other-1.jar.disabled', 'own.jar', 'spare-1.jar'])
  expect(list(`.backups/${list('.backups')[0]}/mods`)).toEqual(['a-3.jar', 'off-1.jar.disabled', 'spare-1.jar.disabled', 'spare-2.jar'])
})

test.each(['friend', 'update'] as const)('a game never gets two versions of a mod that its source keeps in an old version, too: %s', async (kind) => {
  const make = (id: string) => Promise.all(['1', '2', '3'].map((version) => createFabricMod(id, version)))
  const [lakes, ponds] = await Promise.all([make('lakes'), make('ponds')])
  const game = await start({ 'mods/lakes-1.jar': lakes[0]!, 'mods/ponds-2.jar': ponds[1]! })
  const { path, resources, service } = game
  const watcher = resources.watch(join(path, 'mods'), 'mods', (job) => job())
  await vi.waitFor(() => expect(watcher.state.files).toHaveLength(2))
  await watcher.dispose()
  const { share } = meetFriends(game)
  const give = (name: string, content: Buffer) => (kind === 'friend' ? share('alice', `mods/${name}`, content) : offer(`mods/${name}`, content))
  const files = [
    give('lakes-1.jar.disabled', lakes[0]!),
    give('lakes-3.jar', lakes[2]!),
    give('ponds-1.jar.disabled', ponds[0]!),
    give('ponds-3.jar', ponds[2]!),
  ]
  await service.installInstanceFiles({ kind, path, files, upstream: pack('1') })
  const isOn = (name: string) => name.endsWith('.jar')
  expect(readdirSync(join(path, 'mods')).filter(isOn).sort()).toEqual(['lakes-3.jar', 'ponds-3.jar'])
  const [backup] = readdirSync(join(path, '.backups'))
  expect(readdirSync(join(path, '.backups', backup!, 'mods')).sort()).toEqual(['lakes-1.jar', 'ponds-2.jar'])
})

test("a friend's new mod takes the place of its old version, also when the player has not ticked that", async () => {
  const game = await start()
  const { share, take } = meetFriends(game)
  await take(share('alice', 'mods/ponds-1.jar', await createFabricMod('ponds', '1')))
  const files = [share('alice', 'mods/ponds-2.jar', await createFabricMod('ponds', '2'))]
  await game.service.installInstanceFiles({ kind: 'friend', path: game.path, files, untouched: ['mods/ponds-1.jar.disabled'] })
  expect(readdirSync(join(game.path, 'mods'))).toEqual(['ponds-2.jar'])
})

test("a friend's game follows its host, but for what the player has switched, changed or added", async () => {
  const game = await start()
  const { share, take } = meetFriends(game)
  const mods = new Map<string, Buffer>()
  async function make(name: string, version = '1') {
    const id = name.split('.')[0]!
    // A mod's archive contains the time, so each is only created once.
    const content = mods.get(id + version) ?? (await createFabricMod(id, version))
    mods.set(id + version, content)
    return share('alice', `mods/${name}`, content)
  }
  const list = () => readdirSync(join(game.path, 'mods')).sort()
  const names = ['on.jar', 'off.jar.disabled', 'gone.jar', 'mine.jar', 'gone too.jar', 'same.jar']
  await take(...(await Promise.all(names.map((name) => make(name)))))
  expect(list()).toEqual([...names].sort())
  const rename = (from: string, to: string) => renameSync(join(game.path, 'mods', from), join(game.path, 'mods', to))
  rename('mine.jar', 'mine.jar.disabled')
  rename('gone too.jar', 'gone too.jar.disabled')
  writeFiles(game.path, { 'mods/own.jar': await createFabricMod('own') })

  await take(await make('on.jar.disabled'), await make('off.jar'), await make('mine.jar', '2'), await make('same.jar'))
  expect(list()).toEqual(['gone too.jar.disabled', 'mine.jar.disabled', 'off.jar', 'on.jar.disabled', 'own.jar', 'same.jar'])
  const [backup] = readdirSync(join(game.path, '.backups'))
  expect(readdirSync(join(game.path, '.backups', backup!, 'mods')).sort()).toEqual(['gone.jar', 'mine.jar.disabled', 'off.jar.disabled', 'on.jar'])

  // The player keeps the present version of one mod.
  const others = await Promise.all(['on.jar.disabled', 'off.jar'].map((name) => make(name)))
  await game.service.installInstanceFiles({ kind: 'friend', path: game.path, files: [...others, await make('mine.jar', '2')], untouched: ['mods/same-2.jar'] })
  expect(list()).toHaveLength(6)

  // A single new mod removes none of the friend's others. A switched-off copy of it changes nothing.
  writeFiles(game.path, { 'mods/old.jar.disabled': await createFabricMod('same', '0') })
  await take(await make('same.jar', '2'))
  expect(list()).toHaveLength(6)
  expect(readFileSync(join(game.path, 'mods/same.jar'))).toEqual(mods.get('same2'))

  // A player who takes none of the friend's mods also keeps those that the friend has deleted.
  const untouched = ['on.jar.disabled', 'mine.jar', 'same.jar'].map((name) => `mods/${name}`)
  await game.service.installInstanceFiles({ kind: 'friend', path: game.path, files: [share('alice', 'config/a.txt', 'a')], untouched })
  expect(list()).toHaveLength(6)
})

test.each([
  { now: 'all but one', shared: ['a-2', 'b-1', 'c-1', 'new-1'], taken: ['a-2', 'b-1', 'c-1', 'new-1'], result: ['a-2', 'b-1', 'c-1', 'new-1'] },
  { now: 'all but one', shared: ['a-2', 'b-1', 'c-1', 'new-1'], taken: ['new-1'], result: ['a-1', 'b-1', 'c-1', 'dropped-1', 'new-1'] },
  { now: 'all but one', shared: ['a-2', 'b-1', 'c-1', 'new-1'], taken: [], result: ['a-1', 'b-1', 'c-1', 'dropped-1'] },
  { now: 'two repaired ones', shared: ['a-2', 'b-2'], taken: ['a-2', 'b-2'], result: ['a-2', 'b-2', 'c-1', 'dropped-1'] },
  { now: 'two repaired ones', shared: ['a-2', 'b-2'], taken: ['b-2'], result: ['a-1', 'b-2', 'c-1', 'dropped-1'] },
  { now: 'no mods', shared: [], taken: [], result: ['a-1', 'b-1', 'c-1', 'dropped-1'] },
])("of a friend's mods, now $now, the player takes $taken, and has $result", async ({ shared, taken, result }) => {
  const game = await start({ 'mods/own.jar': await createFabricMod('own') })
  const { share, take } = meetFriends(game)
  const make = (names: string[]) =>
    Promise.all(names.map(async (name) => share('alice', `mods/${name}.jar`, await createFabricMod(...(name.split('-') as [string, string])))))
  await take(...(await make(['a-1', 'b-1', 'c-1', 'dropped-1'])))
  const untouched = shared.filter((name) => !taken.includes(name)).map((name) => `mods/${name}.jar`)
  const files = [...(await make(taken)), share('alice', 'config/a.txt', 'a')]
  await game.service.installInstanceFiles({ kind: 'friend', path: game.path, files, untouched })
  expect(readdirSync(join(game.path, 'mods')).sort()).toEqual([...result, 'own'].map((name) => `${name}.jar`))
})

test('a friend who drops mods takes away none that the player had before, in the same version or another', async () => {
  const [same, older, newer] = await Promise.all([createFabricMod('same'), createFabricMod('other', '1'), createFabricMod('other', '2')])
  const game = await start({ 'mods/same.jar': same, 'mods/other-1.jar': older })
  const { share, take } = meetFriends(game)
  const staying = await Promise.all(['a', 'b', 'c', 'd'].map(async (name) => share('alice', `mods/${name}.jar`, await createFabricMod(name))))
  const dropped = [
    share('alice', 'mods/same.jar', same),
    share('alice', 'mods/other-2.jar', newer),
    share('alice', 'mods/given.jar', await createFabricMod('given')),
  ]
  await take(...staying, ...dropped)
  for (const _ of ['once', 'again']) {
    await take(...staying)
    expect(readdirSync(join(game.path, 'mods')).sort()).toEqual(['a.jar', 'b.jar', 'c.jar', 'd.jar', 'other-2.jar', 'same.jar'])
  }
})

test("a friend's new version replaces the player's own mod, whatever its name is", async () => {
  const [older, newer] = await Promise.all([createFabricMod('iris', '1'), createFabricMod('iris', '2')])
  const game = await start({ 'mods/iris-mc1.20.1-1.6.17.jar': older })
  const { share, take } = meetFriends(game)
  const others = await Promise.all(['a', 'b', 'c', 'd'].map(async (name) => share('alice', `mods/${name}.jar`, await createFabricMod(name))))
  await take(...others, share('alice', 'mods/iris-mc1.20.1-1.6.17.jar', older))
  await take(...others, share('alice', 'mods/iris-fabric-1.7.5+mc1.20.1.jar', newer))
  expect(readdirSync(join(game.path, 'mods')).sort()).toEqual(['a.jar', 'b.jar', 'c.jar', 'd.jar', 'iris-fabric-1.7.5+mc1.20.1.jar'])
})

test('a mod that the player had before stays on when the friend switches it off, unless for its next version', async () => {
  const [own, next, given] = await Promise.all([createFabricMod('own', '1'), createFabricMod('own', '2'), createFabricMod('given')])
  const game = await start({ 'mods/own.jar': own })
  const { share, take } = meetFriends(game)
  await take(share('alice', 'mods/own.jar', own), share('alice', 'mods/given.jar', given))
  const off = [share('alice', 'mods/own.jar.disabled', own), share('alice', 'mods/given.jar.disabled', given)]
  for (const _ of ['once', 'again']) {
    await take(...off)
    expect(readdirSync(join(game.path, 'mods')).sort()).toEqual(['given.jar.disabled', 'own.jar'])
  }
  await take(...off, share('alice', 'mods/other-name.jar.disabled', next))
  expect(readdirSync(join(game.path, 'mods')).sort()).toEqual(['given.jar.disabled', 'other-name.jar.disabled', 'own.jar'])
  await take(...off, share('alice', 'mods/other-name.jar', next))
  expect(readdirSync(join(game.path, 'mods')).sort()).toEqual(['given.jar.disabled', 'other-name.jar'])
})

test("a friend's world replaces the player's as a whole, but not while it is played", async () => {
  const mine = { 'level.dat': 'mine', 'region/same': 'same', 'region/mine': 'mine' }
  const game = await start(Object.fromEntries(Object.entries({ ...mine, 'session.lock': '' }).map(([name, content]) => [`saves/A/${name}`, content])))
  const { share, take } = meetFriends(game)
  const games = [{ startTime: 0, options: { gameDirectory: game.path } }]
  game.app.registry.register(LaunchService, Object.assign(new EventEmitter(), { getGameProcesses: async () => games }) as unknown as LaunchService)
  const theirs = { 'level.dat': 'theirs', 'region/same': 'same', 'region/theirs': 'theirs' }
  const files = Object.entries(theirs).map(([name, content]) => share('alice', `saves/A/${name}`, content))
  const readWorld = (folder: string) =>
    Object.fromEntries(Object.entries(game.read(join(game.path, folder))).map(([name, text]) => [name.replaceAll('\\', '/'), text]))
  await expect(take(...files)).rejects.toMatchObject({ name: 'SaveInUseError' })
  expect(readWorld('saves/A')).toMatchObject(mine)
  games.pop()
  expect(await game.service.resumeInstanceInstall(game.path)).toBeUndefined()
  expect(readWorld('saves/A')).toEqual(theirs)
  const [backup] = readdirSync(join(game.path, '.backups'))
  expect(readWorld(`.backups/${backup}/saves/A`)).toMatchObject(mine)
})

test('a played world of a modpack goes to the backups as a whole when the player wants the new one', async () => {
  const { app, path, service, read } = await start()
  app.registry.register(LaunchService, Object.assign(new EventEmitter(), { getGameProcesses: async () => [] }) as unknown as LaunchService)
  const offerWorld = (name: string, files: Record<string, string>) => Object.entries(files).map(([file, content]) => offer(`saves/${name}/${file}`, content))
  const first = { 'level.dat': '1', 'region/a': '1', same: 'same', pack: '1' }
  const files = ['Played', 'Dropped', 'New'].flatMap((name) => offerWorld(name, first))
  await service.installInstanceFiles({ kind: 'new-game', path, files, upstream: pack('1') })
  const mine = { 'level.dat': 'mine', 'region/mine': 'mine' }
  for (const name of ['Played', 'Dropped']) writeFiles(join(path, 'saves', name), mine)

  const next = { 'level.dat': '2', 'region/a': '2', same: 'same', pack: '2' }
  const update = ['Played', 'New'].flatMap((name) => offerWorld(name, next))
  await service.installInstanceFiles({ kind: 'update', path, files: update, upstream: pack('2'), untouched: ['saves/Played/pack'] })
  const readWorld = (folder: string) => Object.fromEntries(Object.entries(read(join(path, folder))).map(([name, text]) => [name.replaceAll('\\', '/'), text]))
  expect([readWorld('saves/Played'), readWorld('saves/New'), readWorld('saves/Dropped')]).toEqual([{ ...next, pack: '1' }, next, {}])
  const [backup] = readdirSync(join(path, '.backups'))
  const readBackup = (name: string) => readWorld(`.backups/${backup}/saves/${name}`)
  expect([readBackup('Played'), readBackup('Dropped')]).toEqual([
    { 'region/a': '1', same: 'same', ...mine },
    { ...first, ...mine },
  ])
})

test('files from a market may join any instance, and none of them keeps the others from being installed', async () => {
  const { path, service, read, getLock, getLeftovers } = await start()
  const packFile = { ...offer('mods/pack.jar', 'pack'), hashes: { sha1: digest('wrong') } }
  await expect(service.installInstanceFiles({ kind: 'new-game', path, files: [packFile], upstream: pack('1') })).rejects.toThrow()

  const [a1, a2, b] = [offer('mods/a-1.jar', 'a1'), offer('mods/a-2.jar', 'a2'), offer('mods/b.jar', 'b')]
  await Promise.all([a1, b].map((file) => service.installInstanceFiles({ kind: 'market', path, files: [file], id: 'same' })))
  await service.installInstanceFiles({ kind: 'market', path, files: [a2], oldFiles: [a1] })
  const gone: InstanceFile = { path: 'mods/c.jar', hashes: {}, downloads: ['http://files.test/gone'] }
  await expect(service.installInstanceFiles({ kind: 'market', path, files: [gone], oldFiles: [b] })).rejects.toThrow()
  expect(read()).toMatchObject({ 'mods/a-2.jar': 'a2', 'mods/b.jar': 'b' })
  expect(readdirSync(path)).not.toContain('.install-profile-market')

  const right = { ...packFile, hashes: { sha1: digest('pack') } }
  expect(await service.resumeInstanceInstall(path, [right])).toBeUndefined()
  expect([getLock().upstream, getLeftovers()]).toEqual([pack('1'), []])
  expect(Object.keys(read()).sort()).toEqual(['mods/a-2.jar', 'mods/b.jar', 'mods/pack.jar'])
})

test('what another instance has is neither downloaded nor stored again, and an archive that is gone is named', async () => {
  const { path, root, getPath, service, resources } = await start({ 'mods/own.jar': '' })
  const mod = await createFabricMod('a')
  writeFiles(getPath(), { 'instances/other/mods/a.jar': mod })
  const watcher = resources.watch(getPath('instances/other/mods'), 'mods', (job) => job())
  await vi.waitFor(() => expect(watcher.state.files).toHaveLength(1))
  await watcher.dispose()
  const files = [
    { path: 'mods/b.jar', hashes: { sha1: digest(mod) } },
    { path: 'config/b', hashes: { sha1: digest(mod) } },
  ]
  await service.installInstanceFiles({ kind: 'market', path, files })
  expect([statSync(join(path, 'mods/b.jar')).nlink, statSync(join(path, 'config/b')).nlink]).toEqual([2, 1])

  const archive = join(root, 'pack.zip')
  const zipped: InstanceFile = { path: 'config/c', hashes: { crc32: `${crc32('c')}` }, downloads: [`zip:///${archive}?entry=c`] }
  await expect(service.installInstanceFiles({ kind: 'new-game', path, files: [zipped], upstream: pack('1') })).rejects.toMatchObject({
    name: 'UnzipFileNotFoundError',
  })
  expect(await service.resumeInstanceInstall(path)).toEqual([{ name: 'UnpackZipFileNotFoundError', file: archive }])
  // Another archive of this name has other content.
  writeFileSync(archive, await createArchive({ c: 'other' }))
  expect(await service.resumeInstanceInstall(path)).toEqual([{ name: 'UnpackZipFileNotFoundError', file: archive }])
  writeFileSync(archive, await createArchive({ c: 'c' }))
  expect(await service.resumeInstanceInstall(path)).toBeUndefined()
  expect(readFileSync(join(path, 'config/c'), 'utf8')).toBe('c')

  // Once its files are unpacked, the archive is no longer needed.
  world.disturb(/late\.jar/, { status: 503 })
  const unpacked = { ...zipped, path: 'config/d', size: 1 }
  await expect(
    service.installInstanceFiles({ kind: 'new-game', path, files: [unpacked, offer('mods/late.jar', 'late')], upstream: pack('1') }),
  ).rejects.toThrow()
  rmSync(archive)
  world.calm()
  expect(await service.resumeInstanceInstall(path)).toBeUndefined()
  expect(readFileSync(join(path, 'config/d'), 'utf8')).toBe('c')
})

test('an instance that was moved, or has the record of somebody else, deletes nothing outside', async () => {
  const { path, root, service, read, instances } = await start()
  writeFiles(root, { 'home/precious': 'precious' })
  const profile = { version: 0, upstream: pack('1'), files: [offer('mods/a.jar', 'a')], mtime: 0, finishedPath: [] }
  writeFiles(path, { '.install-profile': JSON.stringify({ ...profile, workspace: join(root, 'home'), backup: join(root, 'home/..') }) })
  expect(await service.resumeInstanceInstall(path)).toBeUndefined()
  expect([read(), read(join(root, 'home'))]).toEqual([{ 'mods/a.jar': 'a' }, { precious: 'precious' }])
  expect(instances.state.instances).toHaveLength(1)
})

test('a resource pack from a market shows what it says of itself', async () => {
  const { app, path, service } = await start()
  const state = await (await app.registry.getOrCreate(InstanceResourcePackService)).watch(path)
  const archive = await createArchive({ 'pack.mcmeta': { pack: { pack_format: 15, description: 'Bright' } } })
  const file = { ...offer('resourcepacks/a.zip', archive), modrinth: { projectId: 'p', versionId: 'v' } }
  await service.installInstanceFiles({ kind: 'market', path, files: [file] })
  await vi.waitFor(() => expect(state.files[0]?.metadata).toMatchObject({ modrinth: file.modrinth, resourcepack: { description: 'Bright' } }))

  // Another market has the same file. Its project is stored as well.
  const curseforge = { projectId: 1, fileId: 2 }
  await service.installInstanceFiles({ kind: 'market', path, files: [{ ...file, modrinth: undefined, curseforge }] })
  await vi.waitFor(() => expect(state.files[0]?.metadata).toMatchObject({ modrinth: file.modrinth, curseforge }))
})
