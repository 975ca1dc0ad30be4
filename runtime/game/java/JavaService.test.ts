/*
 * Exercises `JavaService` on real files, with runtimes from a simulated internet and with shell
 * scripts that pose as Java. Each test has an empty folder, and `start` builds a new app and
 * service on it, so a second call after `quit` acts as a restart that sees what was saved. The
 * world is shared by all tests, so `getRequests` empties its list of requests to mark where a step
 * begins. Tests that need scripts run only where there is a shell.
 */
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { chmodSync, mkdirSync, readdirSync, readlinkSync, realpathSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { symlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import { pack, type Header } from 'tar-stream'
import { fetch as send } from 'undici'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { ZipFile } from 'yazl'
import { JavaPathState } from '#shared/services/JavaService'
import { Settings } from '#shared/state/Settings'
import { hasFileModes, hasShell, isWindows } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { findProgram } from '#tests/support/findProgram'
import { createTestFolder } from '#tests/support/folders'
import { listEntries } from '#tests/support/listFiles'
import { serveJavaRuntimes } from '#tests/world/javaRuntimes'
import { World } from '#tests/world/World'
import { kFlights, type Flights } from '../../core/registry/flights.ts'
import { kGameDataPath, kSettings } from '../../core/registry/keys.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import type { BaseTask } from '../../core/tasks/BaseTask.ts'
import { kTaskExecutor } from '../../core/tasks/keys.ts'
import { GFW, kGFW } from '../../network/GFW.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { installJavaRuntimeWithJsonTask } from './installOfficialJava.ts'
import { JavaService } from './JavaService.ts'

// Wraps the real `symlink` in a spy and leaves the other functions alone. Links work as usual
// until a test makes the spy reject, which imitates a disk without links.
vi.mock(import('node:fs/promises'), async (load) => {
  const real = await load()
  return { ...real, symlink: vi.fn(real.symlink) }
})

const GAMMA = { component: 'java-runtime-gamma', majorVersion: 17 }
const JAVA = isWindows ? 'bin/java.exe' : 'bin/java'

let world: World
/**
 * The build that the world offers. `offerArchive` uses it as a template and replaces the URL, size
 * and digest.
 */
let zuluBuild: Awaited<ReturnType<typeof serveJavaRuntimes>>

beforeAll(async () => {
  world = await World.start()
  zuluBuild = await serveJavaRuntimes(world)
}, 60_000)

afterAll(async () => {
  await world.close()
})

/**
 * `beforeEach` renews these values. `start` passes `flights` by reference, so a test can still
 * change a flag after the service exists.
 */
let root: string
let flights: Flights
let tasks: BaseTask[]
/** Disposes the app, and waits until everything is saved. */
let quit: () => Promise<unknown>

beforeEach(() => {
  root = createTestFolder()
  flights = {}
  tasks = []
})

/** Creates a new app and service on the same files, like a restart of the launcher. */
async function start() {
  const { app, disposers } = createTestApp()
  quit = () => Promise.all(disposers.map((dispose) => dispose()))
  Object.assign(app, {
    appDataPath: join(root, 'data'),
    // Sends the app's requests to the test's internet. Downloads do not pass through here, which
    // is why the same dispatcher is also registered with the download options.
    fetch: (url: string, options: object) => send(url, { ...options, dispatcher: world.dispatcher }),
  })
  app.registry
    .register(kGameDataPath, (...parts) => join(root, 'games', ...parts))
    .register(ServiceStateManager, new ServiceStateManager(app))
    .register(kGFW, new GFW(async () => 'global'))
    .register(kSettings, Object.assign(new Settings(), { apiSets: [] }) as never)
    .register(kFlights, flights)
    .register(kDownloadOptions, { dispatcher: world.dispatcher })
    .register(kTaskExecutor, (task) => {
      // The task is recorded before it starts, so a failed one is in the list as well.
      tasks.push(task)
      return task.startAndWait()
    })
  return app.registry.getOrCreate(JavaService)
}

/** Makes this build the only one in the launcher's list of Zulu builds. It replaces the game's oldest runtime. */
function offerBuild(build: object) {
  write('data/zulu.json', JSON.stringify({ modified: 'Wed, 01 Jan 2098 00:00:00 GMT', 'jre-legacy': [build] }))
}

/** Packs a Zulu archive with the script `java` in place of Java, and with further entries. */
async function packRuntime(java: string, others: (Partial<Header> & { name: string })[] = []) {
  // The archive has one top folder, as `bin/java` is expected directly in the runtime's folder
  // after the installation.
  const name = 'zulu8-ca-jre8-linux_x64'
  const archive = pack()
  archive.entry({ name: `${name}/`, type: 'directory' })
  archive.entry({ name: `${name}/bin/java`, mode: 0o755 }, java)
  // Entries with a type, such as links, have no content. The others hold the word "content", so a
  // `release` file made here names no version.
  for (const header of others) archive.entry({ ...header, name: `${name}/${header.name}` }, header.type ? '' : 'content')
  archive.finalize()
  return offerArchive(`${name}.tar.gz`, gzipSync(await buffer(archive)))
}

function offerArchive(name: string, content: Buffer) {
  const { url, size } = world.offer(`https://cdn.azul.com/zulu/bin/${name}`, content)
  // Size and digest are those of the new content. With the template's values, the archive would
  // not match its description.
  return { ...zuluBuild, url, size, sha256: createHash('sha256').update(content).digest('hex') }
}

/**
 * True if anyone may execute the file: 0o755 & 0o111 is 0o111, but 0o644 & 0o111 is 0.
 */
const isExecutable = (path: string) => (statSync(path).mode & 0o111) !== 0
/** Names of the files that were requested since the last call. */
const getRequests = () => [...new Set(world.requests.splice(0).map(({ url }) => url.pathname.split('/').at(-1)))]

function write(path: string, content: string, mode = 0o755) {
  const file = join(root, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
  // The mode is set in a separate step because the process's umask would reduce a mode given at
  // creation, and an existing file would keep its old one.
  chmodSync(file, mode)
  return file
}

test('a runtime of the game installs, goes on where it was cut off, and runs', async () => {
  const service = await start()
  world.disturb(/\/modules$/, { status: 503 }, 2)
  await expect(service.installJava(GAMMA)).rejects.toThrow()
  const folder = join(root, 'games/jre/java-runtime-gamma')
  // An unfinished runtime stays in a folder with a leading dot. The final name does not exist yet,
  // so nothing can take the runtime for a complete one.
  expect(readdirSync(dirname(folder))).toEqual(['.java-runtime-gamma'])
  getRequests()

  // Both calls run at once and must share one installation. The requests below show that neither
  // the manifest nor the files that had already arrived are fetched again.
  const [java, same] = await Promise.all([service.installJava(GAMMA), service.installJava(GAMMA)])
  expect(getRequests()).toEqual(['all.json', 'modules'])
  expect(same).toBe(java)
  expect(java).toMatchObject({ path: join(folder, JAVA), majorVersion: 17, valid: true, arch: 'x64' })
  expect(execFileSync(java.path, ['--list-modules'], { encoding: 'utf8' })).toMatch(/^java.base@17/)
  if (hasFileModes) expect([isExecutable(join(folder, 'lib/jspawnhelper')), isExecutable(join(folder, 'release'))]).toEqual([true, false])
  expect(tasks.at(-1)).toMatchObject({ path: 'installJre', param: { version: 17 } })
  expect(service.state.all).toContainEqual(java)

  // Earlier launchers left such incomplete runtimes. `java -version` still works with them.
  rmSync(join(folder, 'lib/tzdb.dat'))
  // The refresh has to compare the runtime's files, as running Java would not reveal the missing
  // one.
  await service.refreshLocalJava()
  expect(service.state.all).toContainEqual({ ...java, valid: false })
  getRequests()
  expect(await service.installJava(GAMMA)).toEqual(java)
  // A repair fetches the manifest and the one missing file, and leaves the rest in place.
  expect(getRequests()).toEqual(['all.json', 'manifest.json', 'tzdb.dat'])
  expect(readdirSync(dirname(folder))).toEqual(['java-runtime-gamma'])
})

test('Zulu stands in for a runtime that the game does not offer, or when it is asked for', async () => {
  offerBuild(zuluBuild)
  const service = await start()
  // The first installation must use up the failures, so that the second one succeeds and can be
  // checked for leftovers.
  world.disturb(/zulu/, { status: 503 }, 2)
  await expect(service.installJava()).rejects.toThrow()
  const { path } = await service.installJava()
  expect(path).toBe(join(root, 'games/jre/jre-legacy-zulu', JAVA))
  if (hasFileModes) expect(isExecutable(join(path, '../../lib/jspawnhelper'))).toBe(true)
  expect(readdirSync(join(root, 'games/jre'))).toEqual(['jre-legacy-zulu'])

  flights.forceZuluJre = true
  // Without the saved list, the service falls back to its built-in one. The installation then
  // fails, but the URL in the error tells which build was chosen.
  rmSync(join(root, 'data/zulu.json'))
  // The URLs in the launcher's built-in list of Zulu builds do not exist on the test's internet.
  const url = expect.stringMatching(isWindows ? /\/zulu17.*-win_x64.zip$/ : /\/zulu17.44.15-ca-fx-jre17.0.8-linux_x64.tar.gz$/)
  await expect(service.installJava(GAMMA)).rejects.toMatchObject({ url })
})

/**
 * Writes the version to the error output, as `java -version` does.
 */
const WORKING_JAVA = '#!/bin/sh\necho \'openjdk version "1.8.0_452"\' >&2'
/**
 * Prints a proper version but exits with 1, so a check that looked at the text alone would accept
 * it.
 */
const BROKEN_JAVA = `${WORKING_JAVA}\nexit 1`

test.runIf(hasShell)('a runtime that does not run is not installed, and can be mended', async () => {
  offerBuild(await packRuntime(BROKEN_JAVA, [{ name: 'release' }]))
  const service = await start()
  await expect(service.installJava()).rejects.toMatchObject({ name: 'InstallDefaultJavaError' })
  const path = join(root, 'games/jre/jre-legacy-zulu/bin/java')
  // The broken runtime stays in the list as invalid. Its `release` file contains no version, hence
  // the empty string and 0.
  expect(service.state.all).toContainEqual({ path, version: '', majorVersion: 0, valid: false })
  expect(await service.resolveJava(path)).toBeUndefined()

  // The mended build goes to the same path, so the invalid entry must become valid.
  offerBuild(await packRuntime(WORKING_JAVA))
  expect(await service.installJava()).toMatchObject({ path, version: '1.8.0_452', valid: true })
  expect(await service.getPreferredJava()).toMatchObject({ path })
})

test.runIf(hasShell)('a runtime may come as a zip archive', async () => {
  const archive = new ZipFile()
  for (const name of ['bin/java', 'lib/jspawnhelper']) {
    // The mode combines the type bits of a regular file, 0o100000, with the permissions 0o755.
    archive.addBuffer(Buffer.from(WORKING_JAVA), `zulu8-ca-jre8/${name}`, { mode: 0o100755 })
  }
  archive.end()
  offerBuild(offerArchive('zulu8-ca-jre8.zip', await buffer(archive.outputStream)))
  const { path } = await (await start()).installJava()
  expect(isExecutable(join(path, '../../lib/jspawnhelper'))).toBe(true)
})

test.runIf(hasShell)('nothing of an archive gets out of the folder of its runtime', async () => {
  // Targets are relative to the link's own folder: from `lib`, `../bin/java` stays in the runtime,
  // while `../..` ends one level above it.
  const links = {
    'lib/link': '../bin/java',
    'lib/absolute': '/etc',
    'lib/above': '../..',
    // `lib/top` is harmless by itself, but `lib/through` leads through it to the outside of the folder.
    'lib/top': '..',
    'lib/through': 'top/../secret',
  }
  offerBuild(
    await packRuntime(WORKING_JAVA, [
      { name: '../../../../outside' },
      ...Object.entries(links).map(([name, linkname]) => ({ name, linkname, type: 'symlink' as const })),
    ]),
  )
  const service = await start()
  await service.installJava()
  // Apart from the launcher's two folders the root is empty, so the entry with the climbing name
  // was not written there.
  expect(readdirSync(root)).toEqual(['data', 'games'])
  const folder = join(root, 'games/jre/jre-legacy-zulu/lib')
  // `through` is kept with the shortened target `secret`. The literal `top/../secret` would follow
  // `top` to the runtime's folder and then step out of it.
  const kept = readdirSync(folder).map((name) => [name, readlinkSync(join(folder, name))])
  expect(kept).toEqual([
    ['link', '../bin/java'],
    ['through', 'secret'],
    ['top', '..'],
  ])

  // Without links, a link to a file becomes a copy of that file. `top` leads to a folder and
  // `through` to nothing, so both are left out.
  vi.mocked(symlink).mockRejectedValue(Object.assign(new Error('This disk has no links'), { code: 'EPERM' }))
  await service.installJava().finally(() => vi.mocked(symlink).mockRestore())
  expect(readdirSync(folder, { withFileTypes: true }).map((entry) => [entry.name, entry.isFile()])).toEqual([['link', true]])
})

test.each([
  ['a file', { '../../outside': { type: 'file', downloads: { raw: {} } } }],
  ['a link', { link: { type: 'link', target: '../../outside' } }],
])('%s of a runtime of the game that leads outside is refused', async (_what, files) => {
  // The target exists: two steps up from `jre/evil` is the test's root. The refusal therefore
  // cannot come from a missing file.
  write('outside', 'private')
  const manifest = world.offer('https://evil.example/manifest', JSON.stringify({ files }))
  const folder = join(root, 'jre/evil')
  const install = installJavaRuntimeWithJsonTask({ manifest, version: { name: '1' } }, folder, [], { dispatcher: world.dispatcher })
  await expect(install.startAndWait()).rejects.toMatchObject({ name: 'PathOutsideError' })
  // The manifest alone was written, so the refusal came before any file or link was created.
  expect(listEntries(join(root, 'jre'))).toEqual(['.evil', '.evil/manifest.json'])
})

/**
 * Real paths are compared because the program on the search path is often a link to the actual
 * Java.
 */
const isSystemJava = ({ path }: { path: string }) => realpathSync(path) === realpathSync(findProgram('java')!)

test("the machine's own Java is found, and a file that is no program is no Java", async () => {
  const service = await start()
  const { all } = await service.getJavaState()
  expect(all.find(isSystemJava)).toMatchObject({ valid: true, arch: 'x64' })
  const path = write(`jre/${JAVA}`, '\0')
  expect(await service.resolveJava(path)).toBeUndefined()
  // `all` is the service's own array, so it shows the entry added after it was read. The rejected
  // file is remembered as invalid.
  expect(all.at(-1)).toMatchObject({ path, valid: false })
})

test.runIf(hasShell)('a Java that hangs keeps nobody from the others', async () => {
  write('hanging/bin/java', '#!/bin/sh\nsleep 60')
  // Makes the hanging script a candidate for the machine's Java. It sleeps for 60 seconds, far
  // longer than `waitFor` waits, so checking one candidate after the other would fail here.
  vi.stubEnv('JAVA_HOME', join(root, 'hanging'))
  onTestFinished(() => void vi.unstubAllEnvs())
  const state = await (await start()).getJavaState()
  await vi.waitFor(() => expect(state.all.find(isSystemJava)).toMatchObject({ valid: true }))
})

test.runIf(hasShell)('known runtimes are checked again at each start', async () => {
  const first = await start()
  const { all } = await first.getJavaState()
  const found = all.find(isSystemJava)
  const installed = write('games/jre/java-runtime-alpha/bin/java', WORKING_JAVA)
  // This path lies outside the folders of the launcher, so the service learns of it through
  // `resolveJava`.
  const own = write('own/bin/java', WORKING_JAVA)
  await first.refreshLocalJava()
  expect(all).toContainEqual(expect.objectContaining({ path: installed, valid: true }))
  await first.resolveJava(own)
  await first.removeJava(found!.path)
  // The file vanishes after it was found valid. The next start must notice this, but keep the
  // entry and its known major version 8.
  rmSync(own)
  // The second service reads what the first one saved, so saving has to end before it starts.
  await quit()

  const second = await start()
  await second.getJavaState()
  await second.refreshLocalJava()
  expect(second.state.all).toContainEqual(expect.objectContaining({ path: own, majorVersion: 8, valid: false }))
  // The machine still has this Java, but the user's removal outlasts the restart and a new search.
  expect(second.state.all).not.toContainEqual(expect.objectContaining({ path: found!.path }))

  rmSync(installed)
  await second.refreshLocalJava(true)
  expect(second.state.all).toContainEqual(expect.objectContaining({ path: installed, valid: false }))
})

test.runIf(hasShell)('a path that the user picks is looked at without harm', async () => {
  const service = await start()
  await service.getJavaState()
  const known = service.state.all.length
  // A folder or a missing path adds no entry, unlike the existing files below.
  expect(await service.resolveJava(root)).toBeUndefined()
  expect(await service.resolveJava(join(root, 'nothing'))).toBeUndefined()
  expect(service.state.all).toHaveLength(known)

  const letter = write('letter.txt', 'private', 0o600)
  expect(await service.resolveJava(letter)).toBeUndefined()
  // The check adds the execute bit for the owner alone: 0o600 becomes 0o700, and group and others
  // gain no access to the private file.
  expect(statSync(letter).mode & 0o777).toBe(0o700)
  const broken = write('jdk/bin/java', BROKEN_JAVA, 0o644)
  // The version comes from the `JAVA_VERSION` line when Java itself fails. The number in the line
  // above it must not be mistaken for the version.
  write('jdk/release', 'IMPLEMENTOR="Somebody 1.2.3"\nJAVA_VERSION="21"\n')
  expect(await service.resolveJava(broken)).toBeUndefined()
  expect(service.state.all.slice(known)).toMatchObject([
    { path: letter, version: '', majorVersion: 0, valid: false },
    { path: broken, version: '21', majorVersion: 21, valid: false },
  ])

  // The script starts without an execute bit, so it can run only after the service has added one.
  // Its version "1.8.0_452" counts as major version 8.
  const java = write('jre/bin/java', WORKING_JAVA, 0o644)
  expect(await service.resolveJava(java)).toMatchObject({ majorVersion: 8 })
  rmSync(java)
  // Validation does more than report: it also marks the known entry as invalid.
  expect(await service.validateJavaPath(java)).toBe(JavaPathState.Missing)
  expect(service.state.all.at(-1)).toMatchObject({ path: java, valid: false })
})
