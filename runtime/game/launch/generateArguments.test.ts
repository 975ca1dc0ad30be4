/*
 * Checks the command lines of game and server word by word, without starting Java. A small version
 * is written to a test folder once and parsed, and the tests for the game share the result and
 * vary only the options. The manifest has just enough in it to show placeholders, rules, a native
 * library and a logging configuration at work. The server needs no version, so its test passes
 * plain options.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { delimiter, join, sep } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { createTestFolder } from '#tests/support/folders'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { Version } from '../versions/Version.ts'
import { splitCommandLine } from './commandLine.ts'
import { generateArguments } from './generateArguments.ts'
import { generateArgumentsServer } from './generateArgumentsServer.ts'
import type { LaunchOption } from './LaunchOption.ts'

/**
 * Fixed, so that rules and native libraries come out the same on every machine. The delimiter of
 * the class path still follows the system that runs the tests, which is why the expected path is
 * joined with `delimiter`.
 */
const platform = { name: 'linux', version: '6.1.0', arch: 'x64' } as const

let folder: MinecraftFolder
let version: ResolvedVersion

beforeAll(async () => {
  // The name has letters outside ASCII on purpose: the test for Windows shows that they are
  // avoided, and its last line that other systems keep them.
  folder = new MinecraftFolder(join(createTestFolder(), 'Мир'))
  // `auth_xuid` has no value in the generator's tables, so its placeholder has to come out
  // unchanged. The second library has the same name but is native for Linux, so it must not show
  // up in the class path.
  const manifest = {
    id: '1.20.1',
    mainClass: 'game.Main',
    assets: '5',
    assetIndex: { id: '5', sha1: 'f00d' },
    type: 'release',
    logging: { client: { argument: '-Dlog=${path}', file: { id: 'log.xml' } } },
    arguments: {
      jvm: ['-Dnatives=${natives_directory}', '-Dbrand=${launcher_name}', '-cp', '${classpath}'],
      game: [
        '--username',
        '${auth_player_name}',
        '--index',
        '${assets_index_name}',
        '--xuid',
        '${auth_xuid}',
        { rules: [{ action: 'allow', features: { is_demo_user: true } }], value: '--demo' },
        { rules: [{ action: 'allow', features: { quick: true } }], value: ['--quick', '${quickPath}'] },
      ],
    },
    libraries: [{ name: 'a:b:1' }, { name: 'a:b:1', natives: { linux: 'natives' } }],
  }
  await mkdir(folder.getVersionRoot('1.20.1'), { recursive: true })
  await mkdir(join(folder.assets, 'indexes'), { recursive: true })
  // Works without `recursive` only because the line before has created the assets folder.
  await mkdir(join(folder.assets, 'log_configs'))
  await writeFile(folder.getVersionJson('1.20.1'), JSON.stringify(manifest))
  await writeFile(folder.getLogConfig('log.xml'), '')
  // The index is stored under its checksum and leads to the icon: the name of the icon gives the
  // hash `ab12`, from which the path for the macOS dock is made.
  await writeFile(folder.getAssetsIndex('f00d'), JSON.stringify({ objects: { 'icons/minecraft.icns': { hash: 'ab12' } } }))
  // Reads the files written above, so it has to come last.
  version = await Version.parse(folder, '1.20.1', platform)
})

/**
 * Options given by a test win even if they are undefined, which is how one test takes the version
 * away.
 */
const generate = (options: Partial<LaunchOption> = {}) =>
  generateArguments({ gamePath: '/instance', resourcePath: folder.root, javaPath: 'java', platform, version, ...options })

// Only the name of the platform changes to macOS, for the sake of the dock options. The player's
// name contains `$&`, which has a meaning in replacement strings, and something like a
// placeholder. Both must reach the game as they are.
test('the whole command line stands in the order that Java and the game need', async () => {
  const words = await generate({
    platform: { ...platform, name: 'osx' },
    minMemory: 512,
    maxMemory: 4096,
    gameProfile: { name: 'Alex $& ${x}' },
    yggdrasilAgent: { jar: '/agent.jar', server: 'https://example.com', prefetched: 'e30=' },
    launcherName: 'tarq',
    useHashAssetsIndex: true,
    features: { quick: { quickPath: 'saves/one' } },
    extraJVMArgs: ['-Dextra'],
    extraMCArgs: ['--extra'],
    quickPlayMultiplayer: 'play.example.com',
    server: { ip: 'play.example.com' },
    resolution: { width: 854, height: 480 },
    demo: true,
    prependCommand: splitCommandLine(`profile --name "two words"`),
  })
  const classPath = [folder.getLibraryByPath('a/b/1/b-1.jar'), folder.getVersionJar('1.20.1')]
  // Java takes the words before the main class, and the game takes those after it. `--demo` stands
  // at the end because it comes from the option: the rule in the manifest stays out, as no feature
  // `is_demo_user` is given.
  expect(words).toEqual([
    ...['profile', '--name', 'two words'],
    ...['java', '-Xdock:name=Minecraft', `-Xdock:icon=${folder.getAsset('ab12')}`, '-Xms512M', '-Xmx4096M'],
    ...['-javaagent:/agent.jar=https://example.com', '-Dauthlibinjector.side=client', '-Dauthlibinjector.yggdrasil.prefetched=e30='],
    ...[`-Dnatives=${folder.getNativesRoot('1.20.1')}`, '-Dbrand=tarq', '-cp', classPath.join(delimiter)],
    ...[`-Dlog=${folder.getLogConfig('log.xml')}`, `-DlibraryDirectory=${folder.libraries}`, '-Dextra', 'game.Main'],
    ...['--username', 'Alex $& ${x}', '--index', 'f00d', '--xuid', '${auth_xuid}', '--quick', 'saves/one', '--extra'],
    ...['--quickPlayMultiplayer', 'play.example.com', '--server', 'play.example.com', '--height', '480', '--width', '854', '--demo'],
  ])
})

test('what is left out takes its default', async () => {
  const plain = await generate()
  expect(plain).toEqual(expect.arrayContaining(['-Xmx2G', '-XX:+UseG1GC', 'Steve', '5']))
  expect(plain).not.toContain('--demo')
  expect(await generate({ maxMemory: 4096 })).not.toContain('-Xmx2G')
  // An initial size of 8192 above the limit of 4096 is lowered to the limit, as Java would not
  // start otherwise.
  expect(await generate({ minMemory: 8192, maxMemory: 4096 })).toEqual(expect.arrayContaining(['-Xms4096M', '-Xmx4096M']))
  // An empty list counts as a choice and switches the default arguments off.
  expect(await generate({ extraJVMArgs: [] })).not.toContain('-XX:+UseG1GC')
  // Rules look at the names of the features only, so even the value `false` turns the demo on.
  expect(await generate({ features: { is_demo_user: false } })).toContain('--demo')
  expect(await generate({ resolution: { width: 1, fullscreen: true } })).toEqual(expect.arrayContaining(['--fullscreen']))
  // A width among the player's own arguments suppresses the whole resolution, including the
  // height, so those arguments stay last.
  const ownSize = await generate({ resolution: { width: 1, height: 1 }, extraMCArgs: ['--width', '9'] })
  expect(ownSize.slice(-2)).toEqual(['--width', '9'])
  await expect(generate({ extraJVMArgs: [1 as never] })).rejects.toThrow('Require extraJVMArgs be all string!')
  await expect(generate({ version: undefined })).rejects.toThrow('Version cannot be null!')
})

// The game folder lies two levels below the root. Paths relative to it climb out with two steps up
// and so name neither the game folder nor the root, both of which have letters outside ASCII.
test('on Windows, no letter stands in a path that Java could lose', async () => {
  const windows = { ...platform, name: 'windows' } as const
  const { root } = folder
  const options = { platform: windows, gamePath: join(root, 'instances', '✨ Sky'), nativeRoot: join(root, 'natives') }
  const words = (await generate({ ...options, yggdrasilAgent: { jar: join(root, 'agent.jar'), server: '' } })).join(' ')
  // The range from space to tilde covers the printable characters of ASCII.
  expect(words).toMatch(/^[ -~]*$/)
  const up = join('..', '..')
  for (const part of [`-Dlog=${join(up, 'assets/log_configs/log.xml')}`, `-javaagent:${join(up, 'agent.jar')}=`, `-Dnatives=${join(up, 'natives')}`]) {
    expect(words).toContain(part)
  }
  // The same options on Linux keep the full path, so the shortening belongs to Windows alone.
  expect((await generate({ ...options, platform })).join(' ')).toContain('Мир')
})

test('the command line of a server can be written for another system', () => {
  // The paths use the separator of the current system, as that is the one the generator replaces.
  const options = {
    javaPath: 'java',
    maxMemory: 1024,
    classPath: [`libraries${sep}a.jar`, `libraries${sep}b.jar`],
    mainClass: 'Server',
    nogui: true,
  }
  const start = ['java', '-Xmx1024M', '-cp']
  expect(generateArgumentsServer(options, ';', '\\')).toEqual([...start, 'libraries\\a.jar;libraries\\b.jar', 'Server', 'nogui'])
  // With a jar given, the main class is dropped. `nogui` follows even the extra arguments.
  expect(generateArgumentsServer({ ...options, serverExectuableJarPath: 'server.jar', extraMCArgs: ['--x'] }, ':', '/')).toEqual([
    ...start,
    'libraries/a.jar:libraries/b.jar',
    '-jar',
    'server.jar',
    '--x',
    'nogui',
  ])
})
