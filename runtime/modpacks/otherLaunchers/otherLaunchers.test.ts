/*
 * Imports folders of other launchers into a fresh test app and checks which games, settings and
 * files arrive. The folders are either stored samples or trees that a test writes itself. A test
 * calls `start` for an app and its service, which first parses a folder and then imports the
 * parsed data; `importAll` does both steps and also requires that no game failed. Tests that
 * change something between the two steps, or expect a failure, call the service directly. The
 * spies on file functions belong to the whole file, so replaced behaviour is set for a single
 * call.
 */
import { cpSync, readFileSync, renameSync, statSync, symlinkSync } from 'node:fs'
import { statfs } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { OtherLauncher } from '#shared/services/InstanceIOService'
import { canLink } from '#tests/support/conditions'
import { createInstanceApp, writeFiles } from '#tests/support/createInstanceApp'
import { createTestFolder } from '#tests/support/folders'
import { listFiles } from '#tests/support/listFiles'
import { copyFile } from '../../files/copyFile.ts'
import { VersionService } from '../../game/versions/VersionService.ts'
import { loadSqlite } from '../../resources/database/loadSqlite.ts'
import { InstanceIOService } from '../InstanceIOService.ts'
import { getRamFromPCLRamRange } from './pcl.ts'

// With `spy`, the real functions still run, but a test can replace a single call, such as a copy
// during which the import is cancelled.
vi.mock(import('../../files/copyFile.ts'), { spy: true })
vi.mock(import('node:fs/promises'), { spy: true })

/**
 * Creates an app that already has one instance, "Pack", so tests filter it out or expect it to be
 * the only one left after a failed import.
 */
async function start() {
  const testApp = await createInstanceApp()
  const { app, instances, getPath, tasks, root } = testApp
  // Both this and the variable below lead the search for other launchers into the test folder.
  // Without them, the result would depend on what is installed on the machine.
  Object.assign(app.host, { getPath: (name: string) => join(root, name) })
  vi.stubEnv('XDG_DATA_HOME', root)
  // The empty object has no methods, so an import that called one of this service would fail.
  app.registry.register(VersionService, {} as never)
  const service = await app.registry.getOrCreate(InstanceIOService)
  return {
    ...{ app, instances, service, getPath, tasks },
    /** Imports all games, and returns the new instances with their files. */
    async importAll(folder: string, type: OtherLauncher) {
      // The listed instances are all those of the app except "Pack", so a second call on the same
      // app also returns the games of the first. `instance.json` is left out of their files, which
      // leaves what came from the other launcher.
      const data = await service.parseLauncherData(folder, type)
      // A game that fails ends the test here, before its absence could be mistaken for a wrong
      // list.
      expect(await service.importLauncherData(data)).toMatchObject({ failed: [] })
      return instances.state.instances
        .filter(({ name }) => name !== 'Pack')
        .map(({ path, ...instance }) => ({ ...instance, files: listFiles(path).filter((name) => name !== 'instance.json') }))
    },
  }
}

const json = (value: object) => JSON.stringify(value)
/** JSON with a byte order mark, as some editors write it. */
const markedJson = (value: object) => `\ufeff${json(value)}`
/**
 * Makes the two files of a minimal version, to be spread into `writeFiles`. `more` adds or
 * replaces fields of the JSON, such as `inheritsFrom`. The jar contains only the id, as no test
 * starts the game.
 */
const version = (id: string, more = {}) => ({
  [`versions/${id}/${id}.json`]: markedJson({ id, mainClass: 'Main', libraries: [], ...more }),
  [`versions/${id}/${id}.jar`]: id,
})

/** Files in the formats that different versions of these launchers have written. */
const SAMPLES = join(import.meta.dirname, 'samples')

// Each row has a folder of samples, the launcher's type and the expected games. The spread objects
// only group fields by line. Playtimes are in ms: the 7_200_000 of the second game are 7200
// seconds in MultiMC's settings. Fields listed as undefined are checked too, for example that
// MultiMC's window settings are not taken over where they do not apply.
test.for([
  [
    'MultiMC',
    'mmc',
    [
      {
        ...{ name: 'Sky Islands', description: 'with Kim\nand Alex', runtime: { minecraft: '1.12.2', forge: '14.23.5.2768' }, playtime: 345_600_000 },
        ...{ assignMemory: true, minMemory: 512, maxMemory: 6144, java: '' },
        ...{ resolution: undefined, showLog: undefined, vmOptions: undefined },
      },
      {
        ...{ name: 'Hafen über See', runtime: { minecraft: '1.21.1', neoForged: '21.1.77' }, playtime: 7_200_000, assignMemory: undefined },
        ...{ resolution: { width: 1280, height: 720, fullscreen: false }, showLog: false, vmOptions: ['-Dharbour.title=Old Harbour', '-Xss2M'] },
        server: { host: 'play.harbour.example', port: 25566 },
      },
    ],
  ],
  [
    'curseforge/Instances',
    'curseforge',
    [
      { name: 'Bees', runtime: { minecraft: '1.20.1', fabricLoader: '0.15.11' }, assignMemory: 'auto', lastPlayedDate: 0 },
      { name: 'Mine', runtime: { minecraft: '1.10.2', forge: '12.18.3.2185' } },
      { name: 'Quiet Valley', author: 'kim', runtime: { minecraft: '1.16.5', forge: '36.2.42' }, assignMemory: true, maxMemory: 6144 },
    ],
  ],
  ['ModrinthApp/profiles', 'modrinth', [{ name: 'Castle', runtime: { minecraft: '1.20.4', quiltLoader: '0.23.1' } }]],
  [
    'PCL',
    'vanilla',
    [
      { name: '1.8.9', runtime: { minecraft: '1.8.9', forge: '' }, assignMemory: 'auto', minMemory: undefined },
      {
        ...{ name: 'Workshop', runtime: { minecraft: '1.20.1', forge: '47.1.0' }, assignMemory: true, maxMemory: 6000 },
        ...{ prependCommand: undefined, preExecuteCommand: 'cd "." && java -jar backup.jar', vmOptions: ['-XX:+UseG1GC', '-Dnote=two words'] },
        server: { host: 'play.workshop.example' },
      },
    ],
  ],
] as const)('games of %s come with their loaders and settings', async ([folder, type, games]) => {
  const { importAll } = await start()
  const found = await importAll(join(SAMPLES, folder), type)
  // Both sides are sorted by name, so the order of import does not matter. The match ignores
  // fields that a row does not list, but the number of games must be the same.
  expect(found.sort((a, b) => a.name.localeCompare(b.name))).toMatchObject([...games].sort((a, b) => a.name.localeCompare(b.name)))
})

// Checks how the files of one shared folder are divided: options and resource packs go to each
// game that uses it, mods only to those with a loader, and worlds only to the one played last.
test('games that have one folder together all get what suits them, and the one played last its worlds', async () => {
  const root = join(createTestFolder(), '.minecraft')
  cpSync(join(SAMPLES, '.minecraft'), root, { recursive: true })
  const common = ['options.txt', 'resourcepacks/stones.zip', 'servers.dat']
  const mods = ['config/bees.toml', 'mods/bees.jar']
  const worlds = ['saves/Village/level.dat', 'screenshots/a.png']
  // These worlds lie in subfolders with a game of their own. "Ship" belongs to the profile
  // "Harbour", while "Beach" belongs to none of the imported games and must not appear in any list
  // below.
  const own = ['profiles/harbour/saves/Ship/level.dat', 'instances/Island/saves/Beach/level.dat']
  writeFiles(root, Object.fromEntries([...common, ...mods, ...worlds, ...own].map((name) => [name, name])))

  // Starts a new app for each selection, so the games of one import cannot affect the next. It
  // passes the folder around `.minecraft`, from which the launcher's folder must be found. The
  // `folder` from the parsed data goes back unchanged, and only the list of instances is
  // shortened.
  const importSome = async (isChosen: (name: string) => boolean) => {
    const { service, instances } = await start()
    const { instances: all, folder } = await service.parseLauncherData(dirname(root), 'vanilla')
    const chosen = all.filter(({ options }) => isChosen(options.name!))
    expect(await service.importLauncherData({ folder, instances: chosen })).toMatchObject({ failed: [] })
    const games = instances.state.instances.filter(({ name }) => name !== 'Pack')
    const getFiles = (path: string) => listFiles(path).filter((name) => name !== 'instance.json')
    return { games, files: Object.fromEntries(games.map(({ name, path }) => [name, getFiles(path)])) }
  }
  // Merges groups of files into one list in the order of `listFiles`, as `toEqual` compares the
  // order too.
  const sort = (...names: string[][]) => names.flat().sort()

  const { games, files } = await importSome(() => true)
  // An exact comparison, so it also fails if a game gets too much. Here "fabric-loader-1.20.1" was
  // played last and is the only one with the worlds of the shared folder.
  expect(files).toEqual({
    'fabric-loader-1.20.1': sort(common, mods, worlds),
    forge: sort(common, mods),
    Minecraft: common,
    Harbour: ['saves/Ship/level.dat'],
    ...{ '1.20.1': common, '1.12.2': common, '1.7.10': common },
  })
  const modded = games.filter(({ name }) => files[name]!.includes('mods/bees.jar'))
  // Hard links to one file have the same inode number. Two games have `bees.jar`, so separate
  // copies would give a set of two numbers, and links give one.
  const copies = new Set(modded.map(({ path }) => statSync(join(path, 'mods/bees.jar')).ino))
  if (canLink) expect(copies.size, 'mods take no more room for each game').toBe(1)

  // A selected game gets the common worlds if it was played last of the selection, but nothing of games that were not selected.
  const some = await importSome((name) => ['Minecraft', 'forge'].includes(name))
  // "Minecraft" had no worlds in the first import, because a game played later was selected with
  // it. Without that game, it is the latest and gets them, while "forge" still gets none.
  expect(some.files).toEqual({ Minecraft: sort(common, worlds), forge: sort(common, mods) })
})

test('games that the disk has no room for are named, and nothing of them is copied', async () => {
  const { service, instances } = await start()
  const data = await service.parseLauncherData(join(SAMPLES, 'ModrinthApp'), 'modrinth')
  // One block of one byte is free, which the error reports as "1 MB". The answer is set after
  // parsing and holds for one call, so it is the import that meets the full disk.
  vi.mocked(statfs).mockResolvedValueOnce({ bavail: 1, bsize: 1 } as never)
  vi.mocked(copyFile).mockClear()
  expect(await service.importLauncherData(data)).toMatchObject({ games: [], failed: [{ name: 'Castle', reason: { name: 'NoRoomError', free: '1 MB' } }] })
  // Only "Pack" is left, so the failed game has not left an empty instance behind.
  expect(instances.state.instances).toHaveLength(1)
})

test('games of MultiMC come with their settings, mods and worlds', async () => {
  const root = createTestFolder()
  // The total time is in seconds and becomes 3_600_000 ms, while the last launch is already in ms
  // and stays as it is.
  const times = ['totalTimePlayed=3600', 'lastTimePlayed=60', 'lastLaunchTime=1700000000000']
  // The values are in the escaped form of the settings file: `\xf6` must become "ö", and the inner
  // quotes keep "a bar" in one argument. `JavaPath` must be ignored, since its override is
  // "false". The Java arguments have no override setting at all and still count, whereas memory
  // needs an explicit "true".
  const settings = [
    'name="Schl\\xf6sser"',
    ...times,
    'JavaPath=C:/jre/bin/javaw.exe',
    'OverrideJavaLocation=false',
    'JvmArgs="-Dfoo=\\"a bar\\" -Xss1M"',
    'JoinServerOnLaunch=true',
    'JoinServerOnLaunchAddress=a.example:25566',
    'OverrideMemory=true',
    'MaxMemAlloc=2048',
  ]
  const components = [
    { uid: 'net.minecraft', version: '1.20.1' },
    { uid: 'org.quiltmc.quilt-loader', version: '0.20.0' },
  ]
  // `store` lies outside the instance and is reached only through the links below. The assets lie
  // in the launcher's folder, also outside the instance, but are expected to come along.
  writeFiles(root, {
    'instances/one/instance.cfg': settings.join('\n'),
    'instances/one/mmc-pack.json': json({ formatVersion: 1, components }),
    'instances/one/.minecraft/mods/a.jar': 'a',
    'instances/one/.minecraft/saves/World/level.dat': 'level',
    'instances/instgroups.json': '',
    'assets/objects/aa/aa': 'asset',
    'store/b.jar': 'b',
    'store/packs/c.zip': 'c',
    'store/far/level.dat': 'far',
  })
  // Each key is a link in the game folder, each value its target below the root. An empty target
  // is the root itself, which contains the instance, so following "region" or "again" would never
  // end. "No world" leads to a folder without its own `level.dat`, and "private" is not a folder
  // of the game; neither may be copied.
  const links = {
    'mods/b.jar': 'store/b.jar',
    resourcepacks: 'store/packs',
    'saves/World/region': '',
    'saves/World/again': '',
    'saves/Far': 'store/far',
    'saves/No world': 'store',
    private: 'store',
  }
  // Where links cannot be created, the test still runs with plain files, and the expected list
  // below is shorter.
  if (canLink) for (const [link, target] of Object.entries(links)) symlinkSync(join(root, target), join(root, 'instances/one/.minecraft', link))
  const { importAll, getPath } = await start()
  // The chosen folder is a single instance, not the launcher's folder, so its parents must be
  // searched for the launcher.
  expect(await importAll(join(root, 'instances/one'), 'mmc')).toMatchObject([
    {
      name: 'Schlösser',
      java: '',
      playtime: 3_600_000,
      lastPlayedDate: 1_700_000_000_000,
      runtime: { minecraft: '1.20.1', quiltLoader: '0.20.0' },
      vmOptions: ['-Dfoo=a bar', '-Xss1M'],
      server: { host: 'a.example', port: 25566 },
      assignMemory: true,
      maxMemory: 2048,
      files: ['mods/a.jar', ...(canLink ? ['mods/b.jar', 'resourcepacks/c.zip', 'saves/Far/level.dat'] : []), 'saves/World/level.dat'],
    },
  ])
  // The asset is looked up in the app's own folder, because assets are shared there and do not
  // belong to an instance.
  expect(readFileSync(getPath('assets/objects/aa/aa'), 'utf8')).toBe('asset')
})

test('the apps of the two markets know where their games came from', async () => {
  const root = createTestFolder()
  // The loader "neoforge" has another name in this launcher, so the result must have its version
  // under `neoForged`.
  const metadata = {
    name: 'Castle',
    icon: join(root, 'castle.svg'),
    game_version: '1.20.4',
    loader: 'neoforge',
    loader_version: { id: '20.4.1' },
    linked_data: { project_id: 'p', version_id: 'v' },
  }
  // The instance "Village" names neither a game version nor a loader of its own, so both come from
  // this manifest: "forge-43.2.0" becomes version "43.2.0" of `forge`.
  const manifest = { name: 'x', version: '1', author: 'me', minecraft: { version: '1.19.2', modLoaders: [{ id: 'forge-43.2.0' }] } }
  // Several entries are odd on purpose. A profile has the number 5 as its name and must arrive as
  // "5". "broken" is not valid JSON and "Unknown" has no game version, and neither may stop the
  // others. "stored" has no `profile.json`, since its description is only in the database created
  // next.
  writeFiles(root, {
    'castle.svg': '<svg/>',
    'modrinth/profiles/one/profile.json': json({ metadata }),
    'modrinth/profiles/one/config/a.txt': '',
    'modrinth/profiles/5/profile.json': json({ metadata: { name: 5, game_version: '1.20.4' } }),
    'curseforge/Instances/one/minecraftinstance.json': json({ name: 'Village', manifest, projectID: 1, fileID: 2, allocatedMemory: 4096 }),
    'curseforge/Instances/own/minecraftinstance.json': json({
      name: 'Own',
      manifest: null,
      gameVersion: '26.1',
      baseModLoader: { name: 'neoforge-26.1.0.5' },
      lastPlayed: '0001-01-01T00:00:00',
    }),
    'curseforge/Instances/broken/minecraftinstance.json': '{',
    'curseforge/Instances/unknown/minecraftinstance.json': json({ name: 'Unknown' }),
    'modrinth/profiles/stored/config/b.txt': '',
  })
  // SQLite creates the file but not its folder, so the database must come after `writeFiles`.
  const database = (await loadSqlite())(join(root, 'modrinth/app.db'))
  const columns = ['path', 'name', 'icon_path', 'game_version', 'mod_loader', 'mod_loader_version', 'linked_project_id', 'linked_version_id']
  // The array of columns turns into a list with commas inside the template. The missing icon is
  // null, as the app would store it.
  database.exec(`create table profiles (${columns}); insert into profiles values ('stored', 'Tower', null, '1.21.1', 'fabric', '0.16.0', 'q', 'w')`)
  database.close()
  const { service, importAll } = await start()
  await importAll(join(root, 'modrinth'), 'modrinth')
  // The app is the same for both imports, so this result begins with the three games of Modrinth.
  // "Village" has no memory override, so its 4096 MB are only the minimum. "Own" was last played
  // in the year 1, which is before 1970 and therefore ends as 0, not as a negative time.
  expect(await importAll(join(root, 'curseforge'), 'curseforge')).toMatchObject([
    { name: '5', runtime: { minecraft: '1.20.4' }, files: ['profile.json'] },
    {
      name: 'Castle',
      icon: expect.stringContaining('/image/'),
      runtime: { minecraft: '1.20.4', neoForged: '20.4.1' },
      upstream: { type: 'modrinth-modpack', projectId: 'p', versionId: 'v' },
      files: ['config/a.txt', 'profile.json'],
    },
    {
      name: 'Tower',
      runtime: { minecraft: '1.21.1', fabricLoader: '0.16.0' },
      upstream: { type: 'modrinth-modpack', projectId: 'q', versionId: 'w' },
      files: ['config/b.txt'],
    },
    { name: 'Village', runtime: { minecraft: '1.19.2', forge: '43.2.0' }, upstream: { type: 'curseforge-modpack', modId: 1, fileId: 2 }, minMemory: 4096 },
    { name: 'Own', runtime: { minecraft: '26.1', neoForged: '26.1.0.5' }, lastPlayedDate: 0 },
  ])
  // This folder is one level above those of both apps and contains no `profiles` itself, so it is
  // rejected with its path.
  await expect(service.parseLauncherData(root, 'modrinth')).rejects.toMatchObject({ name: 'BadInstance', path: root })
})

// Both launchers keep their games on `disk` and only a reference to it in their own folder. The
// games must be found whether the user chooses the launcher's folder or the one on the disk.
test('games that a launcher keeps on another disk are found from both sides', async () => {
  const { service } = await start()
  const root = createTestFolder()
  const disk = createTestFolder()
  const app = await service.getGameDefaultPath('modrinth')
  // The path has forward slashes because a backslash starts an escape sequence in such settings.
  // The usual `instances` folder exists too but has no game, so it must not end the search before
  // the other place is read.
  writeFiles(root, { 'launcher.cfg': `[General]\nInstanceDir=${disk.replaceAll('\\', '/')}/Große Spiele\n`, 'instances/instgroups.json': '' })
  writeFiles(disk, {
    'Große Spiele/burg/instance.cfg': 'name=Burg',
    'Große Spiele/burg/mmc-pack.json': json({ formatVersion: 1, components: [] }),
    'profiles/tower/saves/World/level.dat': '',
  })
  // An app folder is recognized by `profiles`, even without a game in it. This line also creates
  // the folder in which the database is placed.
  writeFiles(app, { 'profiles/old.txt': '' })
  const database = (await loadSqlite())(join(app, 'app.db'))
  // The table lacks the columns for icon, loader and origin. Reading a whole row allows for that,
  // as they are simply undefined then.
  database.exec('create table settings (custom_dir); create table profiles (path, name, game_version)')
  database.prepare('insert into settings values (?)').run(disk)
  database.exec("insert into profiles values ('tower', 'Tower', '1.21.1')")
  database.close()

  const getNames = async (folder: string, type: OtherLauncher) => (await service.parseLauncherData(folder, type)).instances.map(({ options }) => options.name)
  // The launcher's folder leads to the game through its settings, the second folder contains the
  // instance, and the third is the instance itself, from which the search goes up one level.
  for (const folder of [root, join(disk, 'Große Spiele'), join(disk, 'Große Spiele/burg')]) expect(await getNames(folder, 'mmc'), folder).toEqual(['Burg'])
  // From the disk, only the database in the app's default folder can describe "tower", because
  // there is no `profile.json` beside its world.
  for (const folder of [app, disk]) expect(await getNames(folder, 'modrinth'), folder).toEqual(['Tower'])
})

test('games with worlds that cannot be read are named', async () => {
  const root = createTestFolder()
  const profile = { name: 'Harbour', lastVersionId: 'gone', gameDir: join(root, 'harbour') }
  // The version "gone" does not exist, so none of these profiles can be read. Only "Harbour" has a
  // world in its own folder. "Never played" would lose nothing, and the folder of "Shared" is the
  // root, whose world comes along with version 1.12.2.
  const profiles = { a: profile, b: { ...profile, name: 'Never played', gameDir: join(root, 'empty') }, c: { name: 'Shared', lastVersionId: 'gone' } }
  writeFiles(root, {
    'launcher_profiles.json': json({ profiles }),
    'saves/Here/level.dat': '',
    'harbour/saves/Ship/level.dat': '',
    'versions/damaged/damaged.json': '{',
    'versions/damaged/saves/Beside/level.dat': '',
    ...version('1.12.2'),
    'instances/half gone/.minecraft/saves/Rest/level.dat': '',
    'instances/_TEMP/a.txt': '',
  })
  const { service } = await start()
  // Versions are registered before profiles, hence the order "damaged", "Harbour".
  expect(await service.parseLauncherData(root, 'vanilla')).toMatchObject({ instances: [{ options: { name: '1.12.2' } }], unreadable: ['damaged', 'Harbour'] })
  // "half gone" has a world but no settings, so it is named. `_TEMP` contains no game and is
  // passed over in silence.
  expect(await service.parseLauncherData(root, 'mmc')).toMatchObject({ instances: [], unreadable: ['half gone'] })
})

test("the game's own launcher keeps worlds in a profile's folder, in its own, or beside a version", async () => {
  const root = createTestFolder()
  const other = createTestFolder()
  // The profiles cover the ways to name a game folder. "Mine" was used last in the root and gets
  // its worlds; "Elsewhere" and "Same folder" share another folder, where 2022 wins over 2021. The
  // null entry and the numeric `gameDir` are invalid and must not hide the rest. The Windows path
  // of "From another PC" does not exist here, so its part after `.minecraft` is applied to the
  // root, which gives `versions/harbour`.
  const profiles = {
    a: { type: 'latest-release', lastUsed: '2020' },
    b: { type: 'custom', name: 'Mine', lastVersionId: '1.12.2', lastUsed: '2024' },
    c: { type: 'custom', name: 'Elsewhere', lastVersionId: '1.8.9', gameDir: other, lastUsed: '2022' },
    d: { type: 'custom', name: 'Gone', lastVersionId: 'gone' },
    e: null,
    f: { type: 'custom', name: 'Damaged', lastVersionId: '1.8.9', gameDir: 5 },
    g: { type: 'custom', name: 'From another PC', lastVersionId: '1.8.9', gameDir: 'C:\\Users\\Alex\\AppData\\Roaming\\.minecraft\\versions\\harbour' },
    h: { type: 'custom', name: 'Inside', lastVersionId: '1.8.9', gameDir: join(root, 'modpacks/Kim') },
    i: { type: 'custom', name: 'Same folder', lastVersionId: '1.8.9', gameDir: other, lastUsed: '2021' },
  }
  writeFiles(other, { 'saves/There/level.dat': '' })
  // The files with "token" stand for sign-in data and must not reach any instance. "modded" has no
  // profile, but its own mods and settings of PCL, so it is a game with a folder of its own.
  writeFiles(root, {
    'launcher_profiles.json': markedJson({ profiles }),
    'launcher_accounts.json': 'token',
    'accounts.txt': 'token',
    'webcache2/Cookies': 'token',
    'scripts/recipes.zs': '',
    'journeymap/data/map.png': '',
    'modpacks/Kim/saves/Tree/level.dat': '',
    'saves/Here/level.dat': '',
    'versions/harbour/saves/Ship/level.dat': '',
    'options.txt': '',
    ...version('1.12.2'),
    ...version('1.8.9'),
    ...version('modded'),
    'versions/modded/PCL/Setup.ini': 'VersionOriginal:1.16.5\nVersionRamType:1\nVersionRamCustom:13\nVersionAdvanceGame:--demo "a b"',
    'versions/modded/mods/a.jar': '',
    'versions/modded/modded-natives-657211009018800/liblwjgl.so': '',
  })
  const { importAll, getPath } = await start()
  const games = await importAll(root, 'vanilla')
  // In the shared versions folder, only a jar or JSON named like its folder is allowed, such as
  // "1.12.2/1.12.2.jar". Worlds, mods or the natives of "modded" would show up in this list.
  expect(listFiles(getPath('versions')).filter((name) => !/^([^/]+)\/\1\.(jar|json)$/.test(name))).toEqual([])
  expect(Object.fromEntries(games.map(({ name, files }) => [name, files]))).toEqual({
    Minecraft: ['options.txt'],
    Mine: ['journeymap/data/map.png', 'options.txt', 'saves/Here/level.dat', 'scripts/recipes.zs'],
    Elsewhere: ['saves/There/level.dat'],
    'From another PC': ['saves/Ship/level.dat'],
    Inside: ['saves/Tree/level.dat'],
    'Same folder': [],
    modded: ['mods/a.jar'],
  })
  expect(games.find(({ name }) => name === 'Mine')?.vmOptions, 'without arguments, those of all games count').toBeUndefined()
  // The memory setting 13 in `Setup.ini` stands for 210 MB, and the quotes there keep "a b" as one
  // argument.
  expect(games.find(({ name }) => name === 'modded')).toMatchObject({ assignMemory: true, minMemory: 210, mcOptions: ['--demo', 'a b'] })
  // The inputs lie on both sides of the points where the step size changes. From 0 to 12 it is 10
  // MB on average, from 13 to 25 it is 60 MB, and from 26 to 33 it is 100 MB.
  expect([0, 12, 13, 25, 26, 33, 34].map(getRamFromPCLRamRange)).toEqual([30, 150, 210, 930, 900, 1600, 1800])
})

test('the worlds beside a version stay apart from those of the profile that plays it', async () => {
  const root = createTestFolder()
  const profiles = { a: { name: 'Last', lastVersionId: '1.12.2', lastUsed: '2024' }, b: { name: 'Earlier', lastVersionId: '1.8.9', lastUsed: '2023' } }
  // Both worlds are called "New World", so a merge would mix a region of one into the other. They
  // must become two games: "Last" with the root's world, and the version's folder under the name
  // "1.12.2".
  writeFiles(root, {
    'launcher_profiles.json': json({ profiles }),
    'saves/New World/level.dat': '',
    ...version('1.12.2'),
    ...version('1.8.9'),
    'versions/1.12.2/saves/New World/region/r.0.0.mca': '',
    'versions/1.8.9/mods/a.jar': '',
  })
  const { importAll } = await start()
  const games = await importAll(root, 'vanilla')
  expect(Object.fromEntries(games.map(({ name, files }) => [name, files]))).toEqual({
    Last: ['saves/New World/level.dat'],
    Earlier: [],
    '1.12.2': ['saves/New World/region/r.0.0.mca'],
    '1.8.9': ['mods/a.jar'],
  })
})

test('where no profile can be played, the worlds of the folder come along with a version', async () => {
  const root = createTestFolder()
  // The first profile names no version and the second a missing one, so both fail. Version 1.12.2
  // has no folder of its own and takes over the root's world, while "own" keeps the one beside it.
  writeFiles(root, {
    'launcher_profiles_microsoft_store.json': json({ profiles: { a: { name: '(Default)' }, b: { name: 'Deleted', lastVersionId: 'gone', lastUsed: '2024' } } }),
    'launcher_accounts_microsoft_store.json': 'token',
    'accounts.txt': 'token',
    'saves/Here/level.dat': '',
    ...version('1.12.2'),
    ...version('own'),
    'versions/own/saves/Beside/level.dat': '',
  })
  const { importAll } = await start()
  const games = await importAll(root, 'vanilla')
  expect(Object.fromEntries(games.map(({ name, files }) => [name, files]))).toEqual({ '1.12.2': ['saves/Here/level.dat'], own: ['saves/Beside/level.dat'] })
})

test('a whole game that a friend has packed comes with its worlds and mods, and alone', async () => {
  const root = createTestFolder()
  writeFiles(root, {
    ...version('1.12.2'),
    ...version('modded', { inheritsFrom: '1.12.2' }),
    'mods/a.jar': '',
    'saves/Here/level.dat': '',
  })
  const { importAll, service } = await start()
  // "modded" inherits from 1.12.2, which is therefore only its base and no game of its own. The
  // root's mods and worlds go to "modded".
  expect(await importAll(root, 'vanilla')).toMatchObject([{ name: 'modded', files: ['mods/a.jar', 'saves/Here/level.dat'] }])

  // A world beside the base version makes it a played game, so from now on it is listed although
  // another version inherits from it.
  writeFiles(root, { 'versions/1.12.2/saves/Alone/level.dat': '' })
  const { instances } = await service.parseLauncherData(root, 'vanilla')
  expect(instances.map(({ options }) => options.name).sort(), 'the version below it was played, too').toEqual(['1.12.2', 'modded'])
})

test.for(['', 'launcher'])('games come out of a folder in which this launcher keeps its own, also in a folder there ("%s")', async (place) => {
  const { importAll, getPath } = await start()
  // An empty `place` keeps the app's own folder as the source. With "launcher", the source is its
  // parent, so the app's folder lies inside the one being imported.
  const root = join(getPath(), place && '..')
  writeFiles(root, { ...version('1.12.2'), 'saves/Here/level.dat': '' })
  expect(await importAll(root, 'vanilla')).toMatchObject([{ name: '1.12.2', files: ['saves/Here/level.dat'] }])
})

test('a game in the lists of both launchers of the game comes once, and a damaged list hides nothing of the other', async () => {
  const root = createTestFolder()
  const castle = { name: 'Castle', lastVersionId: '1.12.2', lastUsed: '2023' }
  const list = (profiles: object) => json({ profiles })
  // The two entries of "Castle" differ only in their last use, which does not count for the
  // comparison, so the later one stays. "Tower" has the same version but another name and is a
  // separate game.
  writeFiles(root, {
    'launcher_profiles.json': list({ a: castle }),
    'launcher_profiles_microsoft_store.json': list({ b: { ...castle, lastUsed: '2024' }, c: { ...castle, name: 'Tower' } }),
    ...version('1.12.2'),
  })
  const { service } = await start()
  const getNames = async () => (await service.parseLauncherData(root, 'vanilla')).instances.map(({ options }) => options.name)
  expect(await getNames()).toEqual(['Castle', 'Tower'])
  // An empty file is not valid JSON. The list from the other file is enough to go on, and it
  // contains both games.
  writeFiles(root, { 'launcher_profiles.json': '' })
  expect(await getNames()).toEqual(['Castle', 'Tower'])
})

test('games whose disk has been pulled out are named, not made without their worlds', async () => {
  const root = createTestFolder()
  writeFiles(root, { 'profiles/one/profile.json': json({ metadata: { name: 'Island', game_version: '1.20.4' } }) })
  const { service } = await start()
  const data = await service.parseLauncherData(root, 'modrinth')
  // The folder disappears between parsing and importing, as with a disk that is removed while the
  // user still selects games.
  renameSync(join(root, 'profiles'), join(root, 'away'))
  expect(await service.importLauncherData(data)).toMatchObject({ games: [], failed: [{ name: 'Island', reason: { name: 'FolderMissingError' } }] })
})

test('an import that is cancelled brings no more games, also not the one whose last files were on their way', async () => {
  const root = createTestFolder()
  writeFiles(root, { 'profiles/one/profile.json': json({ metadata: { name: 'Island', game_version: '1.20.4' } }), 'profiles/one/saves/a/level.dat': '' })
  const { app, service, instances, tasks } = await start()
  const data = await service.parseLauncherData(root, 'modrinth')
  // The first copy cancels the running task and then ends normally, without an error of its own.
  // The import must therefore notice the cancellation after the copy, not through a failed file.
  vi.mocked(copyFile).mockImplementationOnce(async () => void tasks[0]!.cancel())
  await expect(service.importLauncherData(data)).rejects.toThrow('Cancelled')
  // Waits for remaining work first, so that an instance added late would still be seen by the
  // check below.
  await app.works.finish()
  expect(instances.state.instances.map(({ name }) => name)).toEqual(['Pack'])
})
