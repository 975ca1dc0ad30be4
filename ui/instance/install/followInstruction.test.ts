/*
 * Checks which installation steps run, in which order and with which arguments, both for direct
 * calls of the installer and for instructions that are followed. The real installer runs on fake
 * services that write each installation into one shared list, `calls`, and the tests compare that
 * list and the returned version id. The fakes never change the installed versions or the Java
 * list, so a second call in the same test starts from the same state.
 */
import { expect, test, vi } from 'vitest'
import type { Instance, RuntimeVersions } from '#shared/instances/Instance'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { EMPTY_VERSION } from '#shared/versions/VersionHeader'
import { LibraryInfo } from '#runtime/game/versions/libraries'
import { createInstaller, type InstallerTools } from './createInstaller.ts'
import { followInstruction } from './followInstruction.ts'
import type { InstallInstruction } from './InstallInstruction.ts'

const GAME = { ...EMPTY_VERSION, id: 'game', minecraft: '1.20.1' }
const FORGE = { ...GAME, id: 'forge', forge: '47.2.0' }
const BOTH = { ...FORGE, id: 'both', optifine: 'HD_U_I6' }
const GAMMA = { component: 'gamma', majorVersion: 17, arch: 'x64' }
/**
 * Has no `arch`, and still counts as suitable for `GAMMA`. The test with `x86` shows that a
 * different processor does not.
 */
const java17: JavaRecord = { path: '/java17', version: '17', majorVersion: 17, valid: true }

/**
 * Builds an installer on fakes, and a test passes only what differs from the defaults: three
 * installed versions, one suitable Java and nothing damaged. `unfinished` is the id of the version
 * whose Forge installation was cut off. The libraries in `broken` are reported for whatever
 * version is diagnosed.
 */
function setUp({ versions = [GAME, FORGE, BOTH], javas = [java17], instances = [] as Partial<Instance>[], unfinished = '', broken = [] as string[] } = {}) {
  const calls: unknown[][] = []
  // Logs the name and arguments first and then resolves to `result`, so the log follows the order
  // in which the calls begin.
  const record = (name: string, result?: unknown) => vi.fn(async (...args: unknown[]) => (calls.push([name, ...args]), result))
  const tools = {
    diagnoseService: {
      diagnoseProfile: async (id: string) => (id === unfinished ? { installProfile: id } : undefined),
      diagnoseLibraries: async () => broken.map((name) => ({ library: LibraryInfo.resolve(name) })),
    },
    installService: {
      installByProfile: record('rest of forge'),
      installGame: record('whole game'),
      installMinecraft: record('game'),
      installMinecraftJar: record('jar'),
      installDependencies: record('dependencies'),
      installForge: record('forge', 'new forge'),
      installNeoForged: record('neoforge', 'new neoforge'),
      installOptifine: record('optifine', 'new optifine'),
      installFabric: record('fabric', 'new fabric'),
      installLibraries: record('libraries'),
      installAssetsForVersion: record('assets'),
    },
    versionService: {
      // Every version asks for the same Java, so the second Java check at the end of `install`
      // never adds a call.
      resolveLocalVersion: async (id: string) => ({ id, javaVersion: GAMMA }),
      refreshVersion: async () => {},
      refreshServerVersion: async () => {},
    },
    javaService: { installJava: record('java', { path: '/new java' }), refreshLocalJava: record('find java') },
    // Tells the lists apart by their cache key. Any key other than that of the game versions gets
    // the Forge list, whose empty `sha1` the installer has to turn into undefined.
    read: async ({ key }: { key: unknown }) => {
      if (key === '/minecraft-versions') return { versions: [{ id: '1.20.1' }] }
      return [{ version: '47.2.0', installer: { path: 'https://forge/installer.jar', sha1: '' } }]
    },
    versions,
    servers: [{ id: 'server', type: 'fabric', minecraft: '1.20.1', version: '0.15' }],
    javas,
    instances,
  } as unknown as InstallerTools
  const installer = createInstaller(tools)
  const follow = async (instruction: Partial<InstallInstruction>) => {
    // The given fields come last, so an explicit `resolvedVersion: undefined` replaces `'game'`
    // and describes a version that is not installed.
    const whole = { instance: '/one', version: '', runtime: { minecraft: '1.20.1' }, resolvedVersion: 'game', ...instruction }
    return followInstruction(whole, installer, tools)
  }
  return { calls, installer, follow, tools, names: () => calls.map(([name]) => name) }
}

const forge: RuntimeVersions = { minecraft: '1.20.1', forge: '47.2.0' }
const both: RuntimeVersions = { ...forge, optifine: '1.20.1_HD_U_I6' }

test('puts OptiFine on the Forge that is there', async () => {
  // `BOTH` stands first and has the same Forge, so this fails if a search for Forge alone accepts
  // a version with OptiFine.
  const { calls, installer } = setUp({ versions: [BOTH, FORGE, GAME] })
  expect(await installer.install(forge)).toBe('forge')
  expect(await installer.install({ ...both, optifine: 'HD_U_J1' })).toBe('new optifine')
  // The last call installs the dependencies, so the one for OptiFine is second to last.
  expect(calls.at(-2)).toEqual(['optifine', { mcversion: '1.20.1', type: 'HD_U', patch: 'J1', inheritFrom: 'forge', java: '/java17' }])
  // The runtime writes OptiFine with the game version in front and the installed version writes it
  // without. They still have to match, or OptiFine would be installed again.
  expect(await installer.install(both)).toBe('both')
})

test('a game with Fabric stays one, though it asks for OptiFine too', async () => {
  expect(await setUp().installer.install({ minecraft: '1.20.1', fabricLoader: '0.15', optifine: 'HD_U_I6' })).toBe('new fabric')
})

test('ends the install of Forge that was cut off, whatever else is to be done', async () => {
  const forgeAlone = setUp({ versions: [GAME, FORGE], unfinished: 'forge' })
  expect(await forgeAlone.installer.install(forge)).toBe('forge')
  expect(forgeAlone.names()).toEqual(['game', 'rest of forge', 'dependencies'])
  const { installer, names } = setUp({ versions: [GAME, FORGE], unfinished: 'forge' })
  // No installed version has both loaders, so Forge is found as the base and completed before
  // OptiFine is put on it.
  expect(await installer.install(both)).toBe('new optifine')
  expect(names()).toEqual(['game', 'rest of forge', 'optifine', 'dependencies'])
  // Here the cut-off version is the combined one. Its Forge part is finished first, and only then
  // does the damaged OptiFine library lead to a new installation on `forge`.
  const damaged = setUp({ unfinished: 'both', broken: ['optifine:Optifine:1.20.1_HD_U_I6'] })
  await damaged.follow({ runtime: both, resolvedVersion: 'both', profile: {} as never })
  expect(damaged.names()).toEqual(['rest of forge', 'optifine', 'dependencies'])
})

test('installs Java before the loader that needs it, unless there is one for the same processor', async () => {
  const { calls, installer } = setUp({ versions: [GAME], javas: [{ ...java17, arch: 'x86' }] })
  expect(await installer.install(forge)).toBe('new forge')
  const installerJar = { path: 'https://forge/installer.jar', sha1: undefined }
  // Skips the game's own installation. The path of the new Java has to reach the Forge installer,
  // which is why Java comes first.
  expect(calls.slice(1)).toEqual([
    ['java', GAMMA],
    ['forge', { mcversion: '1.20.1', version: '47.2.0', installer: installerJar, java: '/new java' }],
    ['dependencies', 'new forge', 'client'],
  ])
})

test('installs a game without loaders in one go', async () => {
  const { follow, names } = setUp({ javas: [] })
  expect(await follow({ resolvedVersion: undefined })).toBe('1.20.1')
  // Java comes after the game, because the version has to be resolved before its Java is known.
  expect(names()).toEqual(['whole game', 'java'])
})

test('runs the installers of loaders with the Java that the player has chosen', async () => {
  const { calls, follow } = setUp({ versions: [GAME], javas: [], instances: [{ path: '/one', java: '/chosen' }] })
  await follow({ runtime: forge, resolvedVersion: undefined })
  // Index 0 is the game. Forge follows directly, as a chosen Java is used even if the Java list is
  // empty.
  expect(calls[1]).toMatchObject(['forge', { java: '/chosen' }])
})

test('keeps Forge when OptiFine is broken, and OptiFine when Forge is', async () => {
  // Both cases share this instruction, although only the first has a broken OptiFine. What gets
  // installed again thus depends on the new diagnosis in `repair`.
  const instruction = { runtime: both, resolvedVersion: 'both', optifine: {} as never }
  const optifine = setUp({ broken: ['optifine:Optifine:1.20.1_HD_U_I6'] })
  expect(await optifine.follow(instruction)).toBe('new optifine')
  expect(optifine.calls[0]).toMatchObject(['optifine', { inheritFrom: 'forge' }])
  const forge = setUp({ broken: ['net.minecraftforge:forge:1.20.1-47.2.0'] })
  expect(await forge.follow(instruction)).toBe('new optifine')
  // A broken Forge is installed anew although `forge` is among the installed versions, and
  // OptiFine has to build on the new id instead of the old one.
  expect(forge.calls).toMatchObject([
    ['forge', {}],
    ['optifine', { inheritFrom: 'new forge' }],
    ['dependencies', 'new optifine', 'client'],
  ])
})

test('repairs files, and fetches the others again when many are broken', async () => {
  const { calls, follow, names } = setUp({ javas: [], instances: [{ path: '/one', java: '/chosen' }] })
  const issues = (count: number, content: object) => Array.from({ length: count }, () => content) as never[]
  await follow({ jar: {} as never, libriares: issues(16, { library: 'a' }) })
  expect(names()).toEqual(['jar', 'libraries', 'assets'])
  // The game's jar is installed for the version that the instance starts with. The game without loaders may not be installed.
  expect(calls[0]![1]).toBe('game')
  // Compares only the last argument of each call, in the order jar, libraries, assets.
  expect(calls.map((call) => call.at(-1))).toEqual(['client', true, []])
})

test('uses a server that is there, and installs one that is not', async () => {
  const { installer, calls } = setUp()
  expect(await installer.installServer({ minecraft: '1.20.1', fabricLoader: '0.15' })).toBe('server')
  // The installed server has Fabric 0.15, so asking for 0.16 finds no match and runs the
  // installer.
  expect(await installer.installServer({ minecraft: '1.20.1', fabricLoader: '0.16' })).toBe('new fabric')
  expect(calls.at(-1)).toEqual(['fabric', { loader: '0.16', minecraft: '1.20.1', side: 'server' }])
  expect(await installer.installServer({ minecraft: '1.20.1' })).toBe('1.20.1')
})

// Covers both loaders whose server installers need a Java. The Java call has to stand between the
// game, which tells the version needed, and the loader.
test.each([{ forge: '47.2.0' }, { neoForged: '47.1.79' }])('installs Java for the installer of a server if there is none: %j', async (loader) => {
  const { installer, names } = setUp({ javas: [] })
  await installer.installServer({ minecraft: '1.20.1', ...loader })
  expect(names()).toEqual(['game', 'java', loader.forge ? 'forge' : 'neoforge'])
})
