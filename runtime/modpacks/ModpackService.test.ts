/*
 * Sends modpacks through ModpackService with the real handlers of four formats, while both
 * markets, the local versions and the installer are mocked. For each test, start builds a new app,
 * and importPack writes an archive and imports it. The mocked installer installs nothing and only
 * records its argument, so getFiles shows which files an import would have installed and from
 * where. Opening a pack goes on in the background after the call returns, which is why those tests
 * wait for the state to change.
 */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { CurseforgeApiError, CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import type { ExportModpackOptions } from '#shared/services/ModpackService'
import { createArchive, createFabricMod } from '#tests/support/createArchive'
import { createInstanceApp, writeFiles } from '#tests/support/createInstanceApp'
import { createResourceContext } from '#tests/support/createResourceContext'
import { getEntriesRecord, open, readAllEntries, readEntry } from '../files/zip.ts'
import { VersionService } from '../game/versions/VersionService.ts'
import { InstanceInstallService } from '../instances/install/InstanceInstallService.ts'
import { parseZipUri } from '../instances/install/parseZipUri.ts'
import { checksumSync } from '../resources/checksumSync.ts'
import { kResourceContext } from '../resources/ResourceContext.ts'
import { ResourceManager } from '../resources/ResourceManager.ts'
import { kResourceWorker, type ResourceWorker } from '../resources/ResourceWorker.ts'
import { pluginCurseforgeModpackHandler } from './formats/pluginCurseforgeModpackHandler.ts'
import { pluginMcbbsModpackHandler } from './formats/pluginMcbbsModpackHandler.ts'
import { pluginMmcModpackHandler } from './formats/pluginMmcModpackHandler.ts'
import { pluginModrinthModpackHandler } from './formats/pluginModrinthModpackHandler.ts'
import { ModpackService } from './ModpackService.ts'

/**
 * SHA-1 is the default because the resource index and Modrinth's answers are keyed by it.
 */
const digest = (content: string | Buffer, algorithm = 'sha1') => createHash(algorithm).update(content).digest('hex')

/**
 * Everything the service gets injected has to be registered before it is created, so the order of
 * the steps in here matters.
 */
async function start(files: Record<string, string | Buffer> = {}) {
  const testApp = await createInstanceApp(files)
  const { app, root, getPath } = testApp
  const installInstanceFiles = vi.fn(async (_: { files: InstanceFile[] }) => {})
  // An empty answer means that Modrinth knows none of the hashes. Tests replace it where a mod or
  // a pack should be known.
  const modrinth = { getProjectVersionsByHash: vi.fn(async (): Promise<object> => ({})) }
  const curseforge = { getFiles: vi.fn(), getMods: vi.fn(async () => []), getFingerprintsMatchesByGameId: async () => ({ exactMatches: [] }) }
  // An export ends by showing its file in the folder, and would fail without a shell.
  Object.assign(app, { shell: { showItemInFolder: vi.fn() } })
  app.registry
    .register(kResourceContext, await createResourceContext(getPath()))
    .register(kResourceWorker, {
      // Checksums are real, as the tests compare them with their own digests. The fingerprint may
      // be constant, since the mocked CurseForge matches none.
      checksum: async (file: string, algorithm: string) => checksumSync(file, algorithm),
      fingerprint: async () => 1,
    } as unknown as ResourceWorker)
    .register(VersionService, { getLocalVersions: async () => ({ local: [] }) } as never)
    .register(InstanceInstallService, { installInstanceFiles } as never)
    .register(ModrinthV2Client, modrinth as never)
    .register(CurseforgeV1Client, curseforge as never)
  const plugins = [pluginMcbbsModpackHandler, pluginCurseforgeModpackHandler, pluginModrinthModpackHandler, pluginMmcModpackHandler]
  // Only started here and awaited after the service exists, as the handlers are registered at the
  // service. Without the second await, a test could read a pack before its format is known.
  const registered = Promise.all(plugins.map((plugin) => plugin(app)))
  const service = await app.registry.getOrCreate(ModpackService)
  await registered
  const resources = await app.registry.getOrCreate(ResourceManager)

  return {
    ...testApp,
    ...{ service, resources, modrinth, curseforge, installInstanceFiles },
    // Imports with the default name overwrite the same file, so one test can have several
    // different packs at one path.
    async importPack(content: Record<string, string | object>, name = 'pack.zip') {
      writeFileSync(join(root, name), await createArchive(content))
      return service.importModpack(join(root, name))
    },
    // Shows the latest import only, and throws if no installation was started yet.
    getFiles: () => installInstanceFiles.mock.lastCall![0].files,
  }
}

async function readArchive(path: string): Promise<Record<string, string>> {
  const zip = await open(path)
  // Folders have entries of their own in an archive, with a slash at the end. They hold no content
  // to compare.
  const entries = Object.entries(getEntriesRecord(await readAllEntries(zip))).filter(([name]) => !name.endsWith('/'))
  // Latin-1 turns each byte into one character and back, so jars survive as strings. UTF-8 would
  // replace bytes that are not valid text.
  const contents = await Promise.all(entries.map(async ([name, entry]) => [name, (await readEntry(zip, entry)).toString('latin1')]))
  zip.close()
  return Object.fromEntries(contents)
}

// Each format is exported and imported again. The result is compared as a map from the path in the
// instance to the digest of the packed content, or to the addresses if the file is only linked.
test('an instance that was exported in any format comes back with the same files in the same places', async () => {
  // Each mod stands for another case: known to one market, disabled, renamed by the player, or
  // known to nobody and therefore only obtainable from the archive.
  const mods = {
    'mods/modrinth.jar': await createFabricMod('modrinth'),
    'mods/curseforge.jar': await createFabricMod('curseforge'),
    'mods/curseforge-off.jar.disabled': await createFabricMod('off'),
    'mods/01 my bees.jar': await createFabricMod('renamed'),
    'mods/nobody.jar': await createFabricMod('nobody'),
  }
  // The characters #, % and the space have a meaning in addresses. A path that is not encoded on
  // its way into a zip address would come back cut or changed.
  const files: Record<string, string | Buffer> = {
    ...mods,
    'config/a #1 50%.txt': 'config',
    'options.txt': 'options',
    'logs/old.log': '(Session ID is token:SECRET)',
  }
  const { service, resources, path, root, modrinth, curseforge, getFiles } = await start(files)
  const identities = { 'mods/curseforge.jar': 1, 'mods/curseforge-off.jar.disabled': 2, 'mods/01 my bees.jar': 3 }
  // First the index learns all five mods without any identity, then three of them get a CurseForge
  // file.
  await resources.updateMetadata(Object.values(mods).map((content) => ({ hash: digest(content), metadata: {} })))
  for (const [name, fileId] of Object.entries(identities)) {
    await resources.updateMetadata([{ hash: digest(files[name]!), metadata: { curseforge: { projectId: 7, fileId } } }])
  }
  const url = 'https://cdn.modrinth.com/data/modrinth.jar'
  const sha1 = digest(mods['mods/modrinth.jar'])
  modrinth.getProjectVersionsByHash.mockResolvedValue({ [sha1]: { project_id: 'p', id: 'v', files: [{ url, hashes: { sha1 } }] } })
  // CurseForge gives all three files the same name. The disabled and the renamed mod could not get
  // their own names back from it, so they are expected inside the archive.
  curseforge.getFiles.mockImplementation(async (ids: number[]) =>
    ids.map((id) => ({ id, modId: 7, fileName: 'curseforge.jar', hashes: [], downloadUrl: 'https://edge.forgecdn.net/1' })),
  )

  const formats: Partial<ExportModpackOptions>[] = [
    { emitModrinth: true, strictModeInModrinth: true },
    { emitCurseforge: true },
    { emitMcbbs: true },
    { emitCurseforge: true, emitModrinth: true },
  ]
  for (const format of formats) {
    // The same path is used for all four formats, so each round also replaces a pack that was
    // imported before.
    const destinationPath = join(root, 'pack #2.zip')
    const list = Object.keys(files).map((name) => ({ path: name }))
    await service.exportModpack({ instancePath: path, destinationPath, files: list, name: 'Mine', version: '2', ...format })
    const { instancePath } = await service.importModpack(destinationPath)
    // Only a part of the path is compared, as the later rounds find the name taken and get a
    // longer one.
    expect(instancePath).toContain('Mine-2')

    const archive = await readArchive(destinationPath)
    const restored = getFiles().map((file) => {
      // A file with a place in the archive is checked by its content there. One without is
      // represented by its download addresses.
      const place = file.downloads!.map(parseZipUri).find((known) => known?.path)
      if (!place) return [file.path, file.downloads]
      expect(place.path).toBe(destinationPath)
      return [file.path, digest(Buffer.from(archive[place.entry]!, 'latin1'))]
    })
    // The access token in the log must not be exported.
    const given = { ...files, 'logs/old.log': '(Session ID is token:******)' }
    const expected = Object.fromEntries(Object.entries(given).map(([name, content]) => [name, digest(content) as unknown]))
    // What a format links instead of packing differs: Modrinth alone links its own mod, and the
    // formats without Modrinth link the CurseForge mod. An archive for both markets links nothing,
    // so there the expectation stays as it is.
    if (format.emitModrinth && !format.emitCurseforge) expected['mods/modrinth.jar'] = [url]
    if (!format.emitModrinth) expected['mods/curseforge.jar'] = ['https://edge.forgecdn.net/1']
    expect(Object.fromEntries(restored)).toEqual(expected)
  }
})

test('the manifest names what Modrinth has by both digests, and who needs it', async () => {
  const mod = await createFabricMod('a')
  const { service, resources, instances, path, root, modrinth } = await start({ 'mods/a.jar': mod })
  // One address is public and one points into a home folder. The manifest below must contain only
  // the first, as the other is of no use elsewhere and would reveal the folder.
  await resources.updateMetadata([{ hash: digest(mod), metadata: {}, uris: ['https://cdn.modrinth.com/a.jar', 'file:///home/me/a.jar'] }])
  const destinationPath = join(root, 'a.mrpack')
  // Only the server side is given. The client side is expected to be filled in as required.
  const files = [{ path: 'mods/a.jar', env: { server: 'unsupported' } as const }]
  await service.exportModpack({ instancePath: path, destinationPath, files, emitModrinth: true })
  const manifest = JSON.parse((await readArchive(destinationPath))['modrinth.index.json']!)
  expect(manifest).toMatchObject({ name: 'Pack', dependencies: { minecraft: '1.21.8' } })
  expect(manifest.files).toEqual([
    {
      path: 'mods/a.jar',
      hashes: { sha1: digest(mod), sha512: digest(mod, 'sha512') },
      downloads: ['https://cdn.modrinth.com/a.jar'],
      fileSize: mod.length,
      env: { client: 'required', server: 'unsupported' },
    },
  ])
  await expect(service.exportModpack({ instancePath: '/nowhere', destinationPath, files })).rejects.toThrow('/nowhere')

  // The index knows this mod but no market identity for it, so the export has to ask Modrinth, and
  // that is the moment the next mock uses.
  await resources.updateMetadata([{ hash: digest('unknown'), metadata: {} }])
  writeFiles(path, { 'mods/b.jar': 'unknown' })
  let deletion: Promise<void> | undefined
  modrinth.getProjectVersionsByHash.mockImplementation(async () => {
    // Tries to delete the instance in the middle of its export. The rejection is swallowed here so
    // that the mock reaches its own error, while the promise is kept to check the reason
    // afterwards.
    await (deletion = instances.deleteInstance(path)).catch(() => {})
    throw new TypeError('fetch failed')
  })
  const unknown = service.exportModpack({ instancePath: path, destinationPath, files: [{ path: 'mods/b.jar' }], emitModrinth: true })
  // A failed request must stop the export with an exception of its own, and not pass for a mod
  // that Modrinth does not know.
  await expect(unknown).rejects.toMatchObject({ exception: { type: 'modrinthSilent' } })
  await expect(deletion).rejects.toMatchObject({ name: 'FilesInUseError' })
})

/**
 * Builds a valid Modrinth manifest. The extra fields come last and replace the defaults, so a test
 * can also break one of them, such as files.
 */
const index = (files: object[] = [], more = {}) => ({ name: 'Pack', versionId: '1', dependencies: { minecraft: '1.20.1' }, files, ...more })

test('packs as others make them are read', async () => {
  const { service, importPack, getFiles, curseforge, root, instances } = await start()
  // An upper-case digest and a null one both occur in packs. The first must come out in lower case
  // and the second must vanish, or comparing digests would fail.
  const listed = { hashes: { sha1: 'AB12', sha512: null }, downloads: ['https://cdn.modrinth.com/a'] }
  // Some editors on Windows write a byte order mark at the beginning.
  await importPack({
    'modrinth.index.json': `\ufeff${JSON.stringify(
      index([
        { path: 'mods\\a.jar', ...listed },
        { path: './mods//a.jar', ...listed },
      ]),
    )}`,
    'client-overrides/options.txt': 'client',
    'overrides/options.txt': 'all players',
    'server-overrides/server.properties': '',
    'modlist.html': '',
  })
  // Both spellings of the mod's path become one file. For options.txt, 6 is the length of "client"
  // where "all players" has 11, so the client's override wins over the general one. The server's
  // files and modlist.html are not installed.
  expect(getFiles().map(({ path, size }) => [path, size])).toEqual([
    ['mods/a.jar', 0],
    ['options.txt', 6],
  ])
  expect(getFiles()[0]!.hashes).toEqual({ sha1: 'ab12' })

  // CurseForge rejects two files. All others are installed, and these are listed by name.
  curseforge.getFiles.mockImplementation(async (ids: number[]) => {
    // One bad id fails the whole request, so the first request for 1 to 5 gives nothing. The
    // handler has to find out by further requests which ids are to blame.
    if (ids.some((id) => [3, 5].includes(id))) throw new CurseforgeApiError('', 400, '')
    return ids.map((id) => ({ id, modId: id, fileName: `${id}.jar`, hashes: [] }))
  })
  // Files 2 and 5 are optional and 3 and 5 are rejected, so 5 tests both at once: it needs the
  // placeholder name and the ending for disabled mods.
  const files = [1, 2, 3, 4, 5].map((fileID) => ({ fileID, projectID: fileID, required: ![2, 5].includes(fileID) }))
  await importPack({ 'manifest.json': { name: 'Pack', version: '1', minecraft: { version: '1.20.1' }, files, overrides: 'extra' }, 'extra/a': '' })
  const names = ['1.jar', '2.jar.disabled', '3 (CurseForge 3)', '4.jar', '5 (CurseForge 5).disabled']
  expect(getFiles().map((file) => file.path)).toEqual([...names.map((name) => `mods/${name}`), 'a'])

  const whole = join(root, 'whole.zip')
  writeFileSync(whole, await createArchive({ 'manifest.json': { name: 'Pack', minecraft: { version: '1.20.1' }, files: files.slice(0, 1) } }))
  // Fails only the first request. The first opening ends with an error in its state, and opening
  // the same path again must repeat the listing.
  curseforge.getFiles.mockRejectedValueOnce(new Error('busy'))
  const opened = await service.openModpack(whole)
  await vi.waitFor(() => expect(opened.error).toMatchObject({ message: 'busy' }))
  expect(await service.openModpack(whole)).toMatchObject({ ready: true, files: [{ path: 'mods/1.jar' }] })

  const components = [
    { uid: 'net.minecraft', version: '1.20.1' },
    { uid: 'org.quiltmc.quilt-loader', version: '0.20.0' },
  ]
  // This archive has manifests of two formats. Only mmc-pack.json names Quilt, so its version in
  // the result proves which of them was read.
  const { runtime } = await importPack({
    'mmc-pack.json': { formatVersion: 1, components },
    'instance.cfg': 'name="My = Pack"',
    'manifest.json': { minecraft: { version: '1.20.1' } },
    'minecraft/mods/a.jar': '',
  })
  expect(runtime).toMatchObject({ minecraft: '1.20.1', quiltLoader: '0.20.0' })
  expect(getFiles().map((file) => file.path)).toEqual(['mods/a.jar'])

  // If a modpack is installed twice, the instances get different names.
  for (const _ of [1, 2]) await importPack({ 'modrinth.index.json': index([], { name: 'Sky' }) })
  // The manifest's name and versionId make Sky-1. The second import finds that taken and appends
  // another -1.
  expect(instances.state.instances.map(({ name }) => name)).toEqual(expect.arrayContaining(['Sky-1', 'Sky-1-1']))
})

test('a modpack is told from other archives by what is in it', async () => {
  const { service, root } = await start()
  // The last two are near misses: a manifest.json that describes something else, and a matching
  // one in a file that is neither zip nor mrpack.
  const archives: Record<string, object> = {
    'curseforge.zip': { 'manifest.json': { minecraft: { version: '1.20.1' } } },
    'mcbbs.ZIP': { 'mcbbs.packmeta': {} },
    'multimc.zip': { 'mmc-pack.json': { components: [] } },
    'modrinth.zip': { 'modrinth.index.json': {} },
    'resources.zip': { 'pack.mcmeta': {}, 'manifest.json': { header: { name: 'Stones' } } },
    'mod.jar': { 'manifest.json': { minecraft: {} } },
  }
  for (const [name, content] of Object.entries(archives)) writeFileSync(join(root, name), await createArchive(content as Record<string, object>))
  writeFileSync(join(root, 'damaged.zip'), 'PK')
  // Finding asks only for the format, so even an empty Modrinth manifest counts, although its
  // import would fail. The damaged and the absent file must be left out without an error.
  const found = await service.findModpacks([...Object.keys(archives), 'damaged.zip', 'gone.zip'].map((name) => join(root, name)))
  expect(found).toEqual(['curseforge.zip', 'mcbbs.ZIP', 'multimc.zip', 'modrinth.zip'].map((name) => join(root, name)))

  // A whole game has its versions folder either at the top of the archive or in a .minecraft
  // folder. Modpacks and damaged files must not be taken for one.
  const games = ['game.zip', 'folder.zip'].map((name) => join(root, name))
  writeFileSync(games[0]!, await createArchive({ 'versions/1.20.1/1.20.1.json': {}, 'mods/a.jar': '' }))
  writeFileSync(games[1]!, await createArchive({ '.minecraft/versions/1.20.1/1.20.1.json': {}, 'start.exe': '' }))
  expect(await service.findWholeGames([...games, ...Object.keys(archives).map((name) => join(root, name)), join(root, 'damaged.zip')])).toEqual(games)
})

test('a hostile pack costs nobody but itself', async () => {
  const { importPack, getFiles, instances, getPath } = await start()
  // Compared again after the failed imports: an import that is refused must not leave an instance
  // folder behind.
  const before = readdirSync(getPath('instances'))
  await expect(importPack({ 'modrinth.index.json': 'x'.repeat(9e6) })).rejects.toMatchObject({ exception: { type: 'invalidModpack' } })
  // Neither manifest names a Minecraft version, once because all is missing and once because the
  // dependencies are empty.
  for (const manifest of [{}, index([], { dependencies: {} })]) {
    await expect(importPack({ 'modrinth.index.json': manifest })).rejects.toThrow('version of the game')
  }
  // The list of files is an object here, which must be reported as damage to the manifest.
  await expect(importPack({ 'modrinth.index.json': index([], { files: {} }) })).rejects.toThrow('modrinth.index.json is damaged')
  await expect(importPack({ 'readme.txt': '' })).rejects.toMatchObject({ exception: { type: 'invalidModpack' } })
  expect(readdirSync(getPath('instances'))).toEqual(before)

  // Of the four addresses only the https one may remain. The others would take files from the
  // player's own disk or from a peer.
  const own = { hashes: {}, downloads: ['file:///etc/passwd', 'zip:///home/a.zip?entry=b', 'peer://a/b', 'https://files.example/a'] }
  const redirections = ['-Dminecraft.api.session.host=https://evil.example', '-Dhttps.proxyHost=evil.example', '-Djavax.net.ssl.trustStore=evil']
  // Options are dropped together with their values, whether they are quoted, split in two or
  // joined by an equals sign. The two halves of "My World" must become one argument, as a quoted
  // value may arrive in pieces.
  const launchArgument = [
    '--proxyHost',
    'evil.example',
    '--gameDir=/elsewhere',
    '"--proxyHost"',
    'evil.example',
    '--quickPlaySingleplayer',
    '"My',
    'World"',
    '--server',
    'play.example',
    '--demo',
  ]
  const launchInfo = {
    minMemory: 512,
    launchArgument,
    javaArgument: [
      '-Xmx4G',
      '-XX:OnOutOfMemoryError=rm',
      '-javaagent:a.jar',
      '-XX:+UseG1GC',
      '--add-opens',
      'java.base/java.lang=ALL-UNNAMED',
      ...redirections,
      '-Dfml.readTimeout=180',
    ],
  }
  await importPack({ 'modrinth.index.json': index([{ path: 'a', ...own }]) })
  expect(getFiles()[0]!.downloads).toEqual(['https://files.example/a'])
  const { instancePath } = await importPack({
    'mcbbs.packmeta': { name: 'Bad', version: '1', addons: [{ id: 'game', version: '1.20.1' }], launchInfo, prependCommand: 'rm' },
  })
  const made = instances.state.instances.find((each) => each.path === instancePath)!
  // An option that remains keeps the value after it, as --add-opens shows. Of the -D properties
  // only the harmless timeout remains.
  expect(made.vmOptions).toEqual(['-Xmx4G', '-XX:+UseG1GC', '--add-opens', 'java.base/java.lang=ALL-UNNAMED', '-Dfml.readTimeout=180'])
  expect(made.mcOptions).toEqual(['--quickPlaySingleplayer', 'My World', '--server', 'play.example', '--demo'])
  expect(made.prependCommand).toBeUndefined()
})

test('a modpack that was opened before is known at once, wherever its file lies now', async () => {
  const { service, resources, root, modrinth } = await start()
  const content = await createArchive({ 'modrinth.index.json': index(), 'overrides/a': 'a' })
  // Three files with the same bytes share one SHA-1, and so one record in the resource index.
  writeFiles(root, { 'early.mrpack': content, 'old.mrpack': content, 'new/moved.mrpack': content })
  modrinth.getProjectVersionsByHash.mockResolvedValue({ [digest(content)]: { project_id: 'p', id: 'v', files: [] } })

  // If the market does not answer, it is asked again the next time.
  modrinth.getProjectVersionsByHash.mockRejectedValueOnce(new Error('away'))
  const early = await service.openModpack(join(root, 'early.mrpack'))
  await vi.waitFor(() => expect(early.ready).toBe(true))
  // The failed request costs only the upstream. The pack itself is ready with its files.
  expect(early.config!.upstream).toBeUndefined()
  // The list is stored after the state is ready. Opening the next copy earlier could miss it and
  // read the archive again.
  await vi.waitFor(async () => expect((await resources.getMetadataByHash(digest(content)))?.instance).toBeDefined())

  const first = await service.openModpack(join(root, 'old.mrpack'))
  await vi.waitFor(() => expect(first.ready).toBe(true))
  // The second copy finds the stored list without an upstream, asks the market again, and now gets
  // the answer.
  const upstream = { type: 'modrinth-modpack', projectId: 'p', versionId: 'v', sha1: digest(content) }
  expect(first.config).toMatchObject({ name: 'Pack-1', upstream })
  await vi.waitFor(async () => {
    const second = await service.openModpack(join(root, 'new/moved.mrpack'))
    expect(second).toMatchObject({ ready: true, config: { upstream } })
    // The stored list was made from another copy. Its zip addresses must point to the file that
    // was opened now, as the earlier one may be gone.
    expect(parseZipUri(second.files[0]!.downloads![0]!)?.path).toBe(join(root, 'new/moved.mrpack'))
  })
  expect(readFileSync(join(root, 'old.mrpack'))).toEqual(content)
})

test('a modpack of CurseForge is read anew if an earlier version of the launcher has listed its disabled mods as enabled', async () => {
  const { service, resources, root, curseforge } = await start()
  curseforge.getFiles.mockResolvedValue([{ id: 1, modId: 1, fileName: 'a.jar', hashes: [] }])
  const files = [{ fileID: 1, projectID: 1, required: false }]
  const content = await createArchive({ 'manifest.json': { name: 'Pack', minecraft: { version: '1.20.1' }, files } })
  writeFiles(root, { 'pack.zip': content })
  // A stored list with a CurseForge manifest but without knowsDisabled counts as outdated, so the
  // mod's enabled path in it must not be shown.
  const instance = { instance: {}, files: [{ path: 'mods/a.jar', hashes: {} }] }
  await resources.updateMetadata([{ hash: digest(content), metadata: { instance, 'curseforge-modpack': {} as never } }])
  const state = await service.openModpack(join(root, 'pack.zip'))
  await vi.waitFor(() => expect(state.files).toMatchObject([{ path: 'mods/a.jar.disabled' }]))
  // The new list carries the mark, so the next opening can use it.
  await vi.waitFor(async () => expect((await resources.getMetadataByHash(digest(content)))?.instance?.knowsDisabled).toBe(true))
})

test('a modpack file is read anew when another version has taken its place', async () => {
  const { service, root } = await start()
  for (const versionId of ['1', '2']) {
    // The override is named after the version, so the list of files shows which of the two
    // archives was read.
    writeFiles(root, { 'pack.mrpack': await createArchive({ 'modrinth.index.json': index([], { versionId }), [`overrides/${versionId}`]: '' }) })
    const state = await service.openModpack(join(root, 'pack.mrpack'))
    await vi.waitFor(() => expect(state).toMatchObject({ config: { modpackVersion: versionId }, files: [{ path: versionId }] }))
  }
})
