import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import type { LibraryEntry, VersionManifest } from '#shared/versions/VersionManifest'
import { createTestFolder } from '#tests/support/folders'
import { getGameJar } from './getGameJar.ts'
import { MinecraftFolder } from './MinecraftFolder.ts'
import type { Platform } from './platform.ts'
import { Version } from './Version.ts'

const windows: Platform = { name: 'windows', version: '10.0.19045', arch: 'x64' }
const linux: Platform = { name: 'linux', version: '6.1.0', arch: 'arm64' }

let root: string

beforeEach(async () => {
  root = createTestFolder()
})

async function install(manifest: VersionManifest | string, id = (manifest as VersionManifest).id) {
  await mkdir(join(root, 'versions', id), { recursive: true })
  const text = typeof manifest === 'string' ? manifest : JSON.stringify(manifest)
  await writeFile(join(root, 'versions', id, `${id}.json`), text)
}

const game: VersionManifest = {
  id: '1.20.1',
  mainClass: 'game.Main',
  type: 'release',
  assets: '5',
  minimumLauncherVersion: 21,
  javaVersion: { component: 'java-runtime-gamma', majorVersion: 17 },
  downloads: { client: { sha1: 'aa', size: 1, url: 'https://example.com/client.jar' } },
  arguments: { game: ['--username', '${auth_player_name}'], jvm: ['-cp', '${classpath}'] },
  libraries: [
    { name: 'org.ow2.asm:asm:9.6' },
    { name: 'org.lwjgl:lwjgl:3.3.1' },
    { name: 'org.lwjgl:lwjgl:3.3.1', natives: { windows: 'natives-windows' } },
    { name: 'org.lwjgl:lwjgl:3.3.1:natives-windows', rules: [{ action: 'allow', os: { name: 'windows' } }] },
  ],
}

test('a loader extends the game: its libraries take the place of older ones, natives come last', async () => {
  const logging = { client: { argument: '-Dlog=${path}', type: 'log4j2-xml', file: { id: 'log.xml', sha1: 'aa', size: 1, url: '' } } }
  await install({ ...game, logging })
  await install({
    id: 'loader',
    inheritsFrom: '1.20.1',
    mainClass: 'loader.Main',
    logging: {},
    arguments: { game: ['--loader'], jvm: ['-Dloader=1'] },
    libraries: [{ name: 'net.loader:loader:1', url: 'https://example.com/maven/' }, { name: 'org.ow2.asm:asm:9.7' }],
  })
  const version = await Version.parse(root, 'loader', windows)
  expect(version).toMatchObject({
    id: 'loader',
    minecraftVersion: '1.20.1',
    inheritances: ['loader', '1.20.1'],
    pathChain: [join(root, 'versions/loader'), join(root, 'versions/1.20.1')],
    mainClass: 'loader.Main',
    type: 'release',
    minimumLauncherVersion: 21,
    javaVersion: { majorVersion: 17 },
    downloads: game.downloads,
    logging,
    arguments: { game: ['--username', '${auth_player_name}', '--loader'], jvm: ['-cp', '${classpath}', '-Dloader=1'] },
    minecraftDirectory: root,
  })
  expect(version.libraries.map(({ name, isNative }) => [name, isNative])).toEqual([
    ['org.ow2.asm:asm:9.7', false],
    ['org.lwjgl:lwjgl:3.3.1', false],
    ['org.lwjgl:lwjgl:3.3.1:natives-windows', false],
    ['net.loader:loader:1', false],
    ['org.lwjgl:lwjgl:3.3.1:natives-windows', true],
  ])
})

test.each([
  [{ id: '1.6.4-Forge9.11.1.1345' }, '1.6.4', '1.6.4-Forge9.11.1.1345'],
  [
    {
      id: 'My pack',
      patches: [
        { id: 'forge', version: '14.23.5' },
        { id: 'game', version: '1.12.2' },
      ],
    },
    '1.12.2',
    'My pack',
  ],
  [{ id: 'My pack', clientVersion: '1.20.1' }, '1.20.1', '1.20.1'],
  [{ id: '1.14-pre1' }, '1.14-pre1', '1.14-pre1'],
  [{ id: 'My Survival', libraries: [{ name: 'net.minecraftforge:forge:1.7.10-10.13.4.1614-1.7.10' }] }, '1.7.10', 'My Survival'],
  [{ id: 'My Survival', libraries: [{ name: 'net.fabricmc:intermediary:1.14-pre1' }] }, '1.14-pre1', 'My Survival'],
  [{ id: '26.1', libraries: [{ name: 'net.fabricmc:intermediary:0.0.0' }] }, '26.1', '26.1'],
])('a version that stands alone, as %j, tells its game and keeps its jar', async (manifest, minecraft, jar) => {
  await install({ ...game, ...manifest })
  const folder = new MinecraftFolder(root)
  const parse = () => Version.parse(root, manifest.id, linux)
  // Without its own jar, the version uses the jar of the game's version.
  expect(getGameJar(folder, await parse())).toBe(folder.getVersionJar(minecraft))
  await writeFile(folder.getVersionJar(manifest.id), '')
  const version = await parse()
  expect(version.minecraftVersion).toBe(minecraft)
  expect(getGameJar(folder, version)).toBe(folder.getVersionJar(jar))
})

test('arguments of the old form are complete and replace inherited ones', async () => {
  await install(game)
  await install({ id: 'old', inheritsFrom: '1.20.1', minecraftArguments: '${auth_player_name} --old' })
  const { arguments: words, mainClass } = await Version.parse(root, 'old', linux)
  expect(mainClass).toBe('game.Main')
  expect(words.game).toEqual(['${auth_player_name}', '--old'])
  expect(words.jvm).toEqual([
    '-Djava.library.path=${natives_directory}',
    '-Dminecraft.launcher.brand=${launcher_name}',
    '-Dminecraft.launcher.version=${launcher_version}',
    '-cp',
    '${classpath}',
  ])
  expect((await Version.parse(root, 'old', windows)).arguments.jvm).toContainEqual(
    expect.objectContaining({ value: ['-Dos.name=Windows 10', '-Dos.version=10.0'] }),
  )
})

test('what cannot be resolved says why', async () => {
  await install('{ "id": ', 'torn')
  await install({ id: 'idle' })
  await install({ id: 'a', inheritsFrom: 'b', mainClass: 'Main' })
  await install({ id: 'b', inheritsFrom: 'a' })
  await install({ id: 'other name', inheritsFrom: 'renamed' }, 'renamed')
  await install({ id: 'stray', inheritsFrom: '../../secret' })
  const cases: [id: string, error: object][] = [
    ['absent', { name: 'MissingVersionJson', version: 'absent', path: join(root, 'versions/absent/absent.json') }],
    ['stray', { name: 'MissingVersionJson', version: '../../secret', path: '' }],
    ['torn', { name: 'CorruptedVersionJson', error: 'CorruptedVersionJson', version: 'torn', json: '{ "id": ' }],
    ['idle', { name: 'BadVersionJson', version: 'idle', missing: 'MainClass' }],
    ['a', { name: 'CircularDependenciesError', version: 'a', chain: ['a', 'b', 'a'] }],
    ['renamed', { name: 'CircularDependenciesError', version: 'renamed' }],
  ]
  for (const [id, error] of cases) await expect(Version.parse(root, id), id).rejects.toMatchObject(error)
})

test('rules: the last one that applies decides', () => {
  const noMac = [{ action: 'allow' }, { action: 'disallow', os: { name: 'osx' } }]
  const cases: [allowed: boolean, rules: Parameters<typeof Version.checkAllowed>[0], platform: Platform, features?: string[]][] = [
    [true, undefined, linux],
    [true, noMac, linux],
    [false, noMac, { ...linux, name: 'osx' }],
    [false, [{ action: 'disallow' }], linux],
    [false, [{ action: 'allow', os: { arch: 'arm64' } }], linux],
    [true, [{ action: 'allow', os: { name: 'windows', version: '^10\\.', arch: 'x86' } }], { ...windows, arch: 'ia32' }],
    [false, [{ action: 'allow', os: { name: 'windows', version: '^6\\.' } }], windows],
    [false, [{ action: 'allow', features: { demo: true } }], linux],
    [true, [{ action: 'allow', features: { demo: true, quick: false } }], linux, ['demo']],
  ]
  for (const [allowed, ...args] of cases) expect(Version.checkAllowed(...args), JSON.stringify(args)).toBe(allowed)
})

test('libraries of every form know their file and where it comes from', () => {
  const natives = { windows: 'natives-windows-${arch}' }
  const cases: [entry: Omit<LibraryEntry, 'name'>, platform: Platform, download: object | undefined][] = [
    [{}, linux, { path: 'a/b/c/1/c-1.jar', sha1: '', size: -1, url: 'https://libraries.minecraft.net/a/b/c/1/c-1.jar' }],
    [{ url: 'https://example.com/', checksums: ['f0'] }, linux, { sha1: 'f0', url: 'https://example.com/a/b/c/1/c-1.jar' }],
    [{ downloads: { artifact: { path: 'x.jar', url: '' } } }, linux, { path: 'x.jar', url: 'https://libraries.minecraft.net/x.jar' }],
    [{ natives }, linux, undefined],
    [{ natives }, windows, { path: 'a/b/c/1/c-1-natives-windows-64.jar' }],
    [{ natives }, { ...windows, arch: 'arm64' }, { path: 'a/b/c/1/c-1-natives-windows-64.jar' }],
    [{ natives }, { ...windows, arch: 'ia32' }, { path: 'a/b/c/1/c-1-natives-windows-32.jar' }],
    [{ natives, downloads: { classifiers: { 'natives-windows-64': { sha1: 'f1', url: 'u' } } } }, windows, { sha1: 'f1', url: 'u' }],
  ]
  for (const [entry, platform, download] of cases) {
    const library = Version.resolveLibrary({ name: 'a.b:c:1', ...entry }, platform)
    if (download) expect(library?.download, JSON.stringify(entry)).toMatchObject(download)
    else expect(library).toBeUndefined()
  }
  expect(() => Version.resolveLibrary({ name: 'a.b:c:1', downloads: {} })).toThrow('Corrupted library: {"name"')
})

test('a version file extends another one of the same form', () => {
  const parent = { ...game, arguments: undefined, minecraftArguments: '--username ${name} --tweakClass a' }
  const child = { ...game, arguments: undefined, minecraftArguments: '--tweakClass b --tweakClass a --username x --demo' }
  child.libraries = [...game.libraries!, { name: 'new:one:1' }]
  expect(Version.inherits('both', parent, child)).toMatchObject({
    id: 'both',
    inheritsFrom: '1.20.1',
    minecraftArguments: '--username ${name} --tweakClass a --tweakClass b',
    libraries: [{ name: 'new:one:1' }],
  })
  expect(() => Version.inherits('both', parent, game)).toThrow('same format')
})
