import { execFile } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, readFileSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { hasShell } from '#tests/support/conditions'
import { createInstallService, play } from '#tests/support/createInstallService'
import { createTestFolder } from '#tests/support/folders'
import { readGameReport } from '#tests/world/game/buildGame'
import { createJar, type JarFiles } from '#tests/world/jars'
import { serveForge } from '#tests/world/loaders/forge'
import { serveMinecraft } from '#tests/world/minecraft'
import { World } from '#tests/world/World'
import { CancelledError } from '../../../core/tasks/BaseTask.ts'
import { generateArgumentsServer } from '../../launch/generateArgumentsServer.ts'

const run = promisify(execFile)

let world: World
let minecraft: Awaited<ReturnType<typeof serveMinecraft>>

// Building the world takes long, so it is done once, with a time limit of two minutes.
beforeAll(async () => {
  world = await World.start()
  minecraft = await serveMinecraft(world, [], true)
  await serveForge(world, minecraft)
}, 120_000)
afterAll(() => world.close())

/** Folder in which the stand-ins for the installers' programs log their steps, and find files that make them wait or fail. */
let steps: string
// The programs run in other processes and learn of the folder through this variable of the
// environment.
beforeEach(() => {
  steps = createTestFolder()
  vi.stubEnv('STANDIN_STEPS', steps)
})
const order = (name: string) => writeFileSync(join(steps, name), '')
/**
 * Returns the steps logged so far and deletes the log, so that the next call reports just what ran
 * in between. Without a log, the list is empty.
 */
const takeSteps = () => {
  const file = join(steps, 'steps.txt')
  const names = existsSync(file) ? readFileSync(file, 'utf8').trim().split('\n') : []
  rmSync(file, { force: true })
  return names
}

/**
 * Creates the launcher's services and installs the plain game first, as the loaders are installed
 * on top of it.
 */
async function setUp(game = '1.20.1', settings = {}) {
  const created = await createInstallService(world, settings)
  await created.service.installMinecraft(minecraft.versions.find(({ id }) => id === game)!)
  return created
}
const FORGE = { mcversion: '1.20.1', version: '47.2.0' }
const SNAPSHOT = { minecraft: '26.4-snapshot-1', version: '26.4.0.0-alpha.10+snapshot-1' }

test.each([
  ['Forge', '1.20.1', 'installForge', FORGE, { forge: '47.2.0', neoForged: '' }, 'Made by an installer'],
  ['Forge', '1.12.2', 'installForge', { mcversion: '1.12.2', version: '14.23.5.2860' }, { forge: '14.23.5.2860' }, 'Forge for 1.12.2'],
  ['Forge', '1.5.2', 'installForge', { mcversion: '1.5.2', version: '7.8.1.738' }, { forge: '7.8.1.738' }, 'Forge for 1.5.2'],
  ['NeoForge', '1.21.1', 'installNeoForged', { minecraft: '1.21.1', version: '21.1.9' }, { neoForged: '21.1.9', forge: '' }, 'Made by an installer'],
  ['NeoForge', SNAPSHOT.minecraft, 'installNeoForged', SNAPSHOT, { neoForged: SNAPSHOT.version, forge: '' }, 'Made by an installer'],
  ['NeoForge', '1.20.1', 'installNeoForged', { minecraft: '1.20.1', version: '47.1.79' }, { neoForged: '1.20.1-47.1.79' }, 'Made by an installer'],
] as const)('%s for %s is installed, and the game starts with it', async (_loader, game, method, options, header, brand) => {
  const created = await setUp(game)
  const { service, versions, diagnosis, logger } = created
  const id = await (service[method] as (given: object) => Promise<string>)(options)
  expect(await versions.getLocalVersion(id)).toMatchObject({ minecraft: game, ...header })
  expect(await play(created, id)).toMatchObject({ brand })
  // Undefined means that the diagnosis finds nothing to repair.
  expect(await diagnosis.diagnoseProfile(id)).toBeUndefined()
  expect(logger.warn).not.toHaveBeenCalled()

  // A second install must not write the files again, as a running game may have them open.
  takeSteps()
  await service.reinstall(id)
  expect(takeSteps()).toEqual([])
})

test.each([
  ['patched game', 'client-1.20.1-20230612.114412-47.2.0', 'patched', 'patch'],
  // Forge publishes no digest for this file.
  ['renamed game', 'client-1.20.1-20230612.114412', 'srg', 'rename'],
])('the %s is missed when it is cut or gone, also below OptiFine, and made again', async (_what, version, kind, step) => {
  const { service, diagnosis, folder } = await setUp()
  const id = await service.installForge(FORGE)
  // This version has no files of its own and just inherits from Forge. The diagnosis must follow
  // the inheritance to find the damage.
  const above = JSON.stringify({ id: 'above', inheritsFrom: id })
  mkdirSync(folder.getVersionRoot('above'))
  writeFileSync(folder.getVersionJson('above'), above)
  // For the patched game, the folder is `1.20.1-20230612.114412-47.2.0`, which is the version
  // without its leading `client-`.
  const file = folder.getLibraryByPath(`net/minecraft/client/${version.slice('client-'.length)}/${version}-${kind}.jar`)
  takeSteps()
  for (const [type, damage] of [
    ['corrupted', () => truncateSync(file, 100)],
    ['missing', () => rmSync(file)],
  ] as const) {
    damage()
    const report = (await diagnosis.diagnoseProfile('above'))!
    expect(report.issues).toMatchObject([{ type, role: 'processor', file }])
    await service.installByProfile({ profile: report.installProfile })
    // One step means that the outputs of the other processors were recognized and left alone.
    expect(takeSteps()).toEqual([step])
    expect(await diagnosis.diagnoseProfile('above')).toBeUndefined()
  }
})

test('builds of a loader share what they have made, whoever made it last', async () => {
  const { service, diagnosis, folder } = await setUp()
  const ids = [await service.installForge(FORGE)]
  const renamed = folder.getLibraryByPath('net/minecraft/client/1.20.1-20230612.114412/client-1.20.1-20230612.114412-srg.jar')
  // Inode and time of change together reveal whether the file was replaced or written again, even
  // with the same content.
  const { ino, mtimeMs } = statSync(renamed)
  takeSteps()
  ids.push(await service.installNeoForged({ minecraft: '1.20.1', version: '47.1.79' }))
  // NeoForge finds the downloaded, split and renamed files of Forge, so just its own patch is left
  // to do.
  expect(takeSteps()).toEqual(['patch'])
  expect(statSync(renamed)).toMatchObject({ ino, mtimeMs })

  // The file is made again through the second loader's profile, and both loaders have to accept
  // the result.
  rmSync(renamed)
  await service.installByProfile({ profile: (await diagnosis.diagnoseProfile(ids[1]!))!.installProfile })
  for (const id of ids) expect(await diagnosis.diagnoseProfile(id)).toBeUndefined()
})

test('a pause ends the program at hand, and the next run goes on with it', async () => {
  const { service, tasks, diagnosis } = await setUp()
  // The patch program now waits, which leaves time to pause the install in the middle of its last
  // step.
  order('hold-patch')
  const install = service.installForge(FORGE)
  // Waits until the patch step has been logged this often. While the log does not exist yet,
  // reading it throws, and `waitFor` tries again.
  const reach = (count: number) => vi.waitFor(() => expect(readFileSync(join(steps, 'steps.txt'), 'utf8').match(/patch/g)).toHaveLength(count))
  await reach(1)
  await tasks.at(-1)!.pause()
  await tasks.at(-1)!.resume()
  await reach(2)
  // The patch was started twice, but the three steps before it ran once, as the task remembers
  // across the pause what is finished.
  expect(takeSteps()).toEqual(['DOWNLOAD_MOJMAPS', 'split', 'rename', 'patch', 'patch'])
  // The expectation is attached before the cancel takes effect, so that the rejection of the
  // install does not go unhandled.
  await Promise.all([expect(install).rejects.toThrow(CancelledError), tasks.at(-1)!.cancel()])

  const report = (await diagnosis.diagnoseProfile('1.20.1-forge-47.2.0'))!
  // The patched game is the one thing missing. The outputs of the earlier steps survive the
  // cancel.
  expect(report.issues.map(({ type }) => type)).toEqual(['missing'])
  const again = service.installByProfile({ profile: report.installProfile })
  await reach(1)
  await Promise.all([expect(again).rejects.toThrow(CancelledError), tasks.at(-1)!.cancel()])
  // Without this file, the patch program no longer waits and the last install can finish.
  rmSync(join(steps, 'hold-patch'))
  await service.installByProfile({ profile: report.installProfile })
  // The log now covers both installs since the cancel, and neither of them split the game again.
  expect(takeSteps()).not.toContain('split')
  expect(await diagnosis.diagnoseProfile('1.20.1-forge-47.2.0')).toBeUndefined()
})

test.each([
  ['fail-patch', /The step patch is out of order/],
  ['skip-patch', /org.standin:patcher:1.0 did not make .*patched.jar/],
])('a program that does not do its work (%s) is told with its reason', async (fault, reason) => {
  const { service } = await setUp()
  order(fault)
  await expect(service.installForge(FORGE)).rejects.toThrow(reason)
})

test.each([
  ['a web page', '<html>Please sign in</html>', /checksum not match|Invalid zip/],
  ['an installer with a path that leads outside', { 'version.json': '{"id":"a"}', 'install_profile.json': '{}', 'maven/aa/aa/x': 'x' }, /maven\/..\/..\/x/],
  ['an installer of another kind', { 'install_profile.json': '{}' }, /Bad forge installer/],
])('%s is refused', async (_what, content, reason) => {
  const { service, root } = await setUp()
  // The entry is created under a harmless name and renamed in the finished bytes. Both names have
  // 7 characters, so the offsets within the zip stay valid, and latin1 maps each byte to one
  // character and back.
  const jar = async (files: JarFiles) => Buffer.from((await createJar(files)).toString('latin1').replaceAll('/aa/aa/', '/../../'), 'latin1')
  const body = typeof content === 'string' ? content : await jar(content)
  // Game 1.20.1 and version 1 make up the artifact version `1.20.1-1`, which is the address that
  // the install below asks for.
  const url = 'https://maven.minecraftforge.net/net/minecraftforge/forge/1.20.1-1/forge-1.20.1-1-installer.jar'
  world.offer(url, body)
  await expect(service.installForge({ mcversion: '1.20.1', version: '1' })).rejects.toThrow(reason)
  // The path with `..` would lead to this place in the root. Nothing may have been written there.
  expect(existsSync(join(root, 'x'))).toBe(false)
})

test.runIf(hasShell)('a Java that is too old leaves the work to the next one', async () => {
  const { service, javas } = await setUp()
  const old = join(steps, 'java')
  // This script acts like a Java that cannot load newer classes: it prints the error and exits
  // with 1.
  writeFileSync(old, '#!/bin/sh\necho java.lang.UnsupportedClassVersionError >&2\nexit 1\n')
  chmodSync(old, 0o755)
  // Both unusable Javas come before the working one, one that fails and one that does not exist.
  // The install has to get past them.
  javas.unshift({ path: old, version: '17', majorVersion: 17, valid: true }, { path: '/gone/java', version: '17', majorVersion: 17, valid: true })
  expect(await service.installForge(FORGE)).toBe('1.20.1-forge-47.2.0')
  // Now just the outdated Java is left, so its error has to reach the caller.
  javas.splice(1)
  await expect(service.installNeoForged({ minecraft: '1.20.1', version: '47.1.79' })).rejects.toThrow('UnsupportedClassVersionError')
})

test('an installer sets up a server, beside the game of the player', async () => {
  const { service, versions, diagnosis, root } = await setUp()
  const id = await service.installForge(FORGE)
  await service.installMinecraft(minecraft.versions[0]!, 'server')
  // Client and server share one id, so the server must not damage the installed client. The last
  // line of the test checks that.
  expect(await service.installForge({ ...FORGE, side: 'server' })).toBe(id)
  expect(versions.state.servers).toContainEqual({ id, type: 'forge', minecraft: '1.20.1', version: '47.2.0' })
  await service.installDependencies(id, 'server')
  const { arguments: words, mainClass } = await versions.resolveServerVersion(id)
  // The first word is the path of Java, the rest are its arguments. The server really starts and
  // reports its brand.
  const [java, ...args] = generateArgumentsServer({ javaPath: 'java', extraJVMArgs: words.jvm, extraMCArgs: words.game, mainClass } as never)
  expect(readGameReport((await run(java!, args, { cwd: root })).stdout).brand).toBe('Made by an installer')
  expect(await diagnosis.diagnoseProfile(id)).toBeUndefined()
})

test('a jar of a server that only the installer contains is missed when it is cut or gone, and unpacked again', async () => {
  const { service, diagnosis, folder } = await setUp('1.12.2')
  await service.installMinecraft(
    minecraft.versions.find(({ id }) => id === '1.12.2')!,
    'server',
  )
  const id = await service.installForge({ mcversion: '1.12.2', version: '14.23.5.2860', side: 'server' })
  const jar = folder.getLibraryByPath('net/minecraftforge/forge/1.12.2-14.23.5.2860/forge-1.12.2-14.23.5.2860.jar')
  // The size of the intact jar is noted before the damage, to compare it with the repaired one.
  const { size } = statSync(jar)
  // First the jar is cut to 100 bytes, then it is deleted. Each time, the profile from the
  // diagnosis has to bring it back.
  for (const damage of [() => truncateSync(jar, 100), () => rmSync(jar)]) {
    damage()
    const report = await diagnosis.diagnoseProfile(id, 'server')
    await service.installByProfile({ profile: report!.installProfile, side: 'server' })
    expect([statSync(jar).size, await diagnosis.diagnoseProfile(id, 'server')]).toEqual([size, undefined])
  }
})
