import { lstatSync, mkdirSync, readdirSync, readFileSync, readlinkSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { HashAlgo } from '#shared/market/curseforge'
import type { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { MarketType } from '#shared/market/MarketType'
import type { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import type { Resource } from '#shared/resources/Resource'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { canLink, canLinkFolders } from '#tests/support/conditions'
import { createArchive, createFabricMod } from '#tests/support/createArchive'
import { createInstanceApp, writeFiles } from '#tests/support/createInstanceApp'
import { createResourceContext } from '#tests/support/createResourceContext'
import { listFiles } from '#tests/support/listFiles'
import { FileWork } from '../../core/tasks/FileWork.ts'
import { kTaskExecutor, kTasks } from '../../core/tasks/keys.ts'
import { LockKey } from '../../game/versions/LockKey.ts'
import { kResourceContext } from '../../resources/ResourceContext.ts'
import { findCurseforgeFiles, findModrinthVersions } from './findMarketFiles.ts'
import { InstanceModsService } from './InstanceModsService.ts'
import { InstanceResourcePackService } from './InstanceResourcePackService.ts'
import { InstanceShaderPacksService } from './InstanceShaderPacksService.ts'

async function start(files: Record<string, string | Buffer> = {}) {
  const testApp = await createInstanceApp(files)
  const { app, path, getPath } = testApp
  mkdirSync(getPath(), { recursive: true })
  app.registry.register(kResourceContext, await createResourceContext(getPath()))
  return {
    ...testApp,
    mods: await app.registry.getOrCreate(InstanceModsService),
    packs: await app.registry.getOrCreate(InstanceResourcePackService),
    list: (folder: string) => readdirSync(join(path, folder)).sort(),
    read: (file: string) => readFileSync(join(path, file), 'utf8'),
  }
}

test.runIf(canLinkFolders)('files are installed without taking their space twice, and an unpacked pack stays where it is', async () => {
  const { root, path, packs, list, read } = await start({ 'resourcepacks/a.zip': 'old' })
  writeFiles(root, { 'drop/a.zip': 'new', 'drop/pack/pack.mcmeta': '' })
  const [file, folder] = [join(root, 'drop/a.zip'), join(root, 'drop/pack')]
  const targets = ['a.zip', 'pack'].map((name) => join(path, 'resourcepacks', name))
  expect(await packs.install({ path, files: [file, folder] })).toEqual(targets)
  expect(await packs.install({ path, files: [file, ...targets] })).toEqual([targets[0], ...targets])
  expect([read('resourcepacks/a.zip'), statSync(targets[0]!).ino, readlinkSync(targets[1]!)]).toEqual(['new', statSync(file).ino, folder])
  // The replaced file is in the backups, as it may have been another pack of the same name.
  expect(list('.backups').map((name) => read(`.backups/${name}/resourcepacks/a.zip`))).toEqual(['old'])

  const failure = packs.install({ path, files: [join(root, 'missing.zip'), file] })
  await expect(failure).rejects.toMatchObject({ name: 'ResourceInstallError', domain: 'resourcepacks', message: expect.stringMatching(/^missing.zip: ENOENT/) })
  // A file outside the instance is not deleted, even if it has the name of an installed one.
  await expect(packs.uninstall({ path, files: [file] })).rejects.toMatchObject({ files: [file] })
  await packs.uninstall({ path, files: [...targets, join(path, 'resourcepacks/gone.zip')] })
  expect([list('resourcepacks'), readdirSync(folder)]).toEqual([[], ['pack.mcmeta']])
  await expect(packs.uninstall({ path, files: ['..', '/'] })).rejects.toMatchObject({ files: ['..', '/'] })
})

test('an unpacked pack outlives the archive that it was dragged out of, the downloads, and the other game that had it', async () => {
  const { root, path, packs, instances, read } = await start()
  const other = await instances.createInstance({ name: 'Other', runtime: { minecraft: '1.21.8' } })
  const [archive, downloads, folder] = [join(root, 'temp/archive'), join(root, 'downloads'), join(other, 'resourcepacks')]
  for (const name of ['TMPDIR', 'TEMP']) vi.stubEnv(name, join(root, 'temp'))
  const files = [archive, downloads, folder].map((place, index) => join(place, `pack ${index}`))
  for (const file of files) writeFiles(file, { 'pack.mcmeta': basename(file) })
  await packs.install({ path, files })
  for (const place of [archive, downloads]) rmSync(place, { recursive: true })
  await instances.deleteInstance(other)
  for (const name of files.map((file) => basename(file))) expect(read(`resourcepacks/${name}/pack.mcmeta`)).toBe(name)
})

test('what the game could not read is told apart', async () => {
  const { root, app, mods, packs } = await start()
  const shaders = await app.registry.getOrCreate(InstanceShaderPacksService)
  const pack = await createArchive({ 'pack.mcmeta': '' })
  writeFiles(root, {
    ...{ 'pack.zip': pack, 'half.zip': pack.subarray(0, -9), 'notes.pdf': '%PDF', 'folder/pack.mcmeta': '', 'old/a.jar': pack },
    'shader.zip': await createArchive({ 'Deep/shaders/final.fsh': '' }),
    'world.zip': await createArchive({ 'Home/level.dat': '' }),
    'mods.zip': await createArchive({ 'a.jar': '' }),
    'old mod.zip': await createArchive({ 'lamp/Lamp.class': '' }),
    'mod.jar': await createArchive({ 'assets/lamp.json': '' }),
  })
  const names = ['pack.zip', 'half.zip', 'notes.pdf', 'folder', 'old', 'shader.zip', 'world.zip', 'mods.zip', 'old mod.zip', 'mod.jar', 'gone.zip']
  const findReadable = async (service: Pick<typeof mods, 'findUnreadable'>) => {
    const unreadable = await service.findUnreadable(names.map((name) => join(root, name)))
    return names.filter((name) => !unreadable.includes(join(root, name)))
  }
  expect(await findReadable(mods)).toEqual(['old mod.zip', 'mod.jar'])
  expect(await findReadable(packs)).toEqual(['pack.zip', 'folder'])
  expect(await findReadable(shaders)).toEqual(['shader.zip'])
})

test('mods are switched off and on by their names, and none takes the place of another', async () => {
  const { path, mods, list, read, logger } = await start({
    'mods/a.jar': 'a',
    'mods/b.jar.disabled': 'b',
    'mods/c.jar': 'c',
    'mods/c.jar.disabled': 'other',
    'mods/1.7/d.jar': 'd',
  })
  const files = ['a.jar', 'b.jar.disabled', 'c.jar', '1.7/d.jar'].map((name) => join(path, 'mods', name))
  await expect(mods.disable({ path, files })).rejects.toMatchObject({ code: 'EEXIST', files: [files[2]] })
  expect(list('mods')).toEqual(['1.7', 'a.jar.disabled', 'b.jar.disabled', 'c.jar', 'c.jar.disabled'])
  expect(logger.warn).toHaveBeenCalledWith(`Skip to disable disabled mod file on ${files[1]}!`)
  expect(logger.warn).toHaveBeenCalledWith(`Skip to disable unmanaged mod file on ${files[3]}!`)

  await mods.enable({ path, files: [`${files[0]}.disabled`, files[1]!, files[2]!] })
  expect(list('mods')).toEqual(['1.7', 'a.jar', 'b.jar', 'c.jar', 'c.jar.disabled'])
  expect(read('mods/c.jar')).toBe('c')
})

test('a game that starts waits for what is being added, and nobody deletes that', async () => {
  const { root, app, path, packs, tasks, list } = await start()
  writeFiles(root, { 'a.zip': '' })
  const { emitter } = await app.registry.get(kTasks)
  emitter.once('start', (_tree, task) => void task.pause())
  const install = packs.install({ path, files: [join(root, 'a.zip')] })
  await vi.waitFor(() => expect(tasks[0]?.isPaused).toBe(true))
  await expect(packs.uninstall({ path, files: ['a.zip'] })).rejects.toMatchObject({ cause: { task: { path: 'work.addFiles' } } })
  // An update is refused while the old version is being copied: that could not be deleted, and would stay beside the new one.
  const update = { market: MarketType.Modrinth as const, version: { versionId: 'a-2' }, instancePath: path, replaced: [join(path, 'resourcepacks/a.zip')] }
  await expect(packs.installFromMarket(update)).rejects.toMatchObject({ name: 'FilesInUseError' })
  const files = { reads: [join(path, 'resourcepacks')] }
  await expect(app.works.whenFree(files, AbortSignal.abort())).rejects.toMatchObject({ name: 'AbortError' })
  // `whenFree` resumes the paused copying.
  await app.works.whenFree(files)
  expect(list('resourcepacks')).toEqual(['a.zip'])
  await install
})

test('a server gets exactly the mods that are chosen, also from among those that it has, and keeps what mods have beside them', async () => {
  const kept = ['.connector/a.jar', 'claims.v2/x.dat', 'permissions.json', 'ranks/data.json']
  const files = ['b.jar', 'c.jar', ...kept].map((name) => [`server/mods/${name}`, ''])
  const { path, mods, list } = await start({ 'mods/a.jar': '', ...Object.fromEntries(files) })
  expect(await mods.getServerInstanceMods(join(path, 'nowhere'))).toEqual([])
  await mods.installToServerInstance({ path, files: [join(path, 'mods/a.jar'), join(path, 'server/mods/b.jar')] })
  expect(listFiles(join(path, 'server/mods'))).toEqual([...kept, 'a.jar', 'b.jar'].sort())
  // The user had added this mod to the server, so it is kept in the backups.
  expect(list('.backups').map((name) => list(`.backups/${name}/server/mods`))).toEqual([['c.jar']])
  if (canLink) symlinkSync(join(path, 'gone.jar'), join(path, 'server/mods/gone.jar'))
  const [a, b] = ['a.jar', 'b.jar'].map((fileName) => ({ fileName, ino: statSync(join(path, 'server/mods', fileName)).ino }))
  expect(await mods.getServerInstanceMods(path)).toEqual(expect.arrayContaining([a, b]))
  expect(a!.ino).toBe(statSync(join(path, 'mods/a.jar')).ino)
})

test.runIf(canLink)('a server starts with the same mods as before while somebody copies its game', async () => {
  const { app, path, mods } = await start({ 'mods/a.jar': '', 'server/eula.txt': '' })
  const files = [join(path, 'mods/a.jar')]
  await mods.installToServerInstance({ path, files })
  const copied = createPromiseSignal()
  const submit = await app.registry.get(kTaskExecutor)
  const copy = submit(new FileWork('work.copyGame', {}, { reads: [path] }, () => copied.promise))
  await vi.waitFor(() => expect(app.works.isEmpty).toBe(false))
  await mods.installToServerInstance({ path, files })
  copied.resolve()
  await copy
})

test.runIf(canLinkFolders)('a server whose mods are a link to those of the game takes none from the game', async () => {
  const { path, mods, list } = await start({ 'mods/a.jar': '', 'mods/b.jar': '', 'mods/c.jar.disabled': '', 'server/eula.txt': '' })
  symlinkSync(join(path, 'mods'), join(path, 'server/mods'), 'junction')
  await mods.installToServerInstance({ path, files: [join(path, 'mods/a.jar')] })
  expect([list('mods'), list('server/mods')]).toEqual([['a.jar', 'b.jar', 'c.jar.disabled'], ['a.jar']])
})

test.runIf(canLinkFolders).each(['mods', 'kubejs'])('a server gets no mods while the "%s" of its game are on a disk that is away', async (name) => {
  const { path, mods, list } = await start({ 'server/mods/a.jar': '' })
  symlinkSync(join(path, 'away'), join(path, name), 'junction')
  await expect(mods.installToServerInstance({ path, files: [] })).rejects.toThrow(name)
  expect(list('server/mods')).toEqual(['a.jar'])
})

test('pages follow a folder, but what an installation writes only after its end', async () => {
  const { app, path, mods, instances } = await start({ 'mods/a.jar': await createFabricMod('a') })
  const release = await app.mutex.of(LockKey.instance(path)).acquire()
  const state = await mods.watch(path)
  const show = () => state.files.map(({ name }) => name).sort()
  writeFileSync(join(path, 'mods/b.jar'), await createFabricMod('b'))
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect(show()).toEqual([])
  release()
  await vi.waitFor(() => expect(show()).toEqual(['a.jar', 'b.jar']))
  expect((await mods.searchInstalled('A.jar')).map(({ path }) => path)).toEqual([join(path, 'mods/a.jar')])
  expect(await mods.searchInstalled('mods')).toEqual([])
  await instances.deleteInstance(path)
  expect(instances.state.instances).toEqual([])
})

test.runIf(canLink)('packs that all instances shared are let go, but a link of the player stays', async () => {
  const { root, path, getPath, packs } = await start()
  const folder = join(path, 'resourcepacks')
  writeFiles(getPath('resourcepacks'), { 'a.zip': '' })
  for (const [target, isKept] of [
    [getPath('resourcepacks'), false],
    [join(root, 'images'), true],
  ] as const) {
    rmSync(folder, { recursive: true, force: true })
    mkdirSync(target, { recursive: true })
    symlinkSync(target, folder)
    await packs.watch(path)
    expect(lstatSync(folder).isSymbolicLink()).toBe(isKept)
  }
  expect(readdirSync(getPath('resourcepacks'))).toEqual(['a.zip'])
})

test('mods are known to the markets by their contents', async () => {
  const files = ['a', 'b', 'c'].map((hash) => ({ hash, path: `/${hash}.jar` }) as Resource)
  const modrinth = { getProjectVersionsByHash: async () => ({ b: { id: 'version', project_id: 'project' }, x: {} }) }
  expect(await findModrinthVersions(files, modrinth as unknown as ModrinthV2Client)).toEqual([
    { hash: 'b', metadata: { modrinth: { projectId: 'project', versionId: 'version' } } },
  ])

  const getFingerprintsMatchesByGameId = vi.fn(async () => ({
    exactMatches: [
      { file: { id: 1, modId: 10, fileFingerprint: 7, hashes: [] } },
      { file: { id: 2, modId: 20, fileFingerprint: 0, hashes: [{ algo: HashAlgo.Sha1, value: 'c' }] } },
      { file: { id: 3, modId: 30, fileFingerprint: 0, hashes: [] } },
    ],
  }))
  const getFingerprint = async ({ hash }: Resource) => (hash === 'c' ? 8 : 7)
  const logger = { log: vi.fn(), warn: vi.fn(), error: vi.fn() }
  const client = { getFingerprintsMatchesByGameId } as unknown as CurseforgeV1Client
  expect(await findCurseforgeFiles(files, client, getFingerprint, logger)).toEqual([
    { hash: 'a', metadata: { curseforge: { projectId: 10, fileId: 1 } } },
    { hash: 'c', metadata: { curseforge: { projectId: 20, fileId: 2 } } },
  ])
  expect(getFingerprintsMatchesByGameId).toHaveBeenCalledWith(432, [7, 8])
  expect(logger.warn).toHaveBeenCalledWith('Duplicated fingerprint 7 for /b.jar and /a.jar')
})
