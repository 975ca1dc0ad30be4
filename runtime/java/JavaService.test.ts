/*
 * Installs Java runtimes through the real service and checks the files, their modes and the
 * requests made. One `World` serves all tests through its proxy, while folder, flights and task
 * list are new for each test. `start` reads these when it builds the service, so a test must write
 * prepared files before it calls `start`.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fetch as send, ProxyAgent } from 'undici'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { JavaPathState } from '#shared/services/JavaService'
import { Settings } from '#shared/state/Settings'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { serveJavaRuntimes } from '#tests/world/javaRuntimes'
import { World } from '#tests/world/World'
import { kFlights, type Flights } from '../flights/flights.ts'
import { GFW, kGFW } from '../network/GFW.ts'
import { kDownloadOptions } from '../network/keys.ts'
import { kGameDataPath, kSettings } from '../registry/keys.ts'
import { ServiceStateManager } from '../state/ServiceStateManager.ts'
import type { BaseTask } from '../tasks/BaseTask.ts'
import { kTaskExecutor } from '../tasks/keys.ts'
import { JavaService } from './JavaService.ts'

const GAMMA = { component: 'java-runtime-gamma', majorVersion: 17 }

let world: World
let dispatcher: ProxyAgent
let zuluBuild: Awaited<ReturnType<typeof serveJavaRuntimes>>

beforeAll(async () => {
  world = await World.start()
  // `requestTls` applies to the connection to the requested host, so its certificate is checked
  // against that of the world.
  dispatcher = new ProxyAgent({ uri: world.proxy, requestTls: { ca: readFileSync(world.certificate) } })
  zuluBuild = await serveJavaRuntimes(world)
}, 60_000)

afterAll(async () => {
  await dispatcher.close()
  await world.close()
})

let root: string
let flights: Flights
let tasks: BaseTask[]

beforeEach(() => {
  root = createTestFolder()
  // `start` registers this very object, so a flag set later reaches the running service. A new one
  // for each test keeps flags from carrying over.
  flights = {}
  tasks = []
})

/** Starts the service as a new start of the launcher does. */
async function start() {
  const { app } = createTestApp()
  Object.assign(app, {
    appDataPath: join(root, 'data'),
    platform: { os: 'linux' },
    fetch: (url: string, options: object) => send(url, { ...options, dispatcher }),
  })
  app.registry
    .register(kGameDataPath, (...parts) => join(root, 'games', ...parts))
    .register(ServiceStateManager, new ServiceStateManager(app))
    .register(kGFW, new GFW(Promise.resolve('global')))
    .register(kSettings, Object.assign(new Settings(), { apiSets: [] }) as never)
    .register(kFlights, flights)
    .register(kDownloadOptions, { dispatcher })
    .register(kTaskExecutor, (task) => {
      // Recorded before it starts, so a task that fails is in the list too.
      tasks.push(task)
      return task.startAndWait()
    })
  return app.registry.getOrCreate(JavaService)
}

/**
 * The mask holds the execute bits of owner, group and others: 0o755 gives 0o111, and 0o644 gives
 * 0.
 */
const isExecutable = (path: string) => (statSync(path).mode & 0o111) !== 0
/** The names of the files that were asked for since the last call. */
const getRequests = () => [...new Set(world.requests.splice(0).map(({ url }) => url.pathname.split('/').at(-1)))]

function write(path: string, content: string, mode = 0o755) {
  const file = join(root, path)
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, content)
  // Set separately, as the mode of a newly created file is reduced by the umask of the process.
  chmodSync(file, mode)
  return file
}

test('a runtime of the game installs, goes on where it was cut off, and runs', async () => {
  const service = await start()
  world.disturb(/\/modules$/, { cutAfter: 1_000_000 }, 1)
  await expect(service.installJava(GAMMA)).rejects.toThrow()
  const folder = join(root, 'games/jre/java-runtime-gamma')
  // The launcher binary is already there after the failed download, so its presence alone does not
  // show a complete runtime.
  expect(existsSync(join(folder, 'bin/java'))).toBe(true)
  // Drops the requests of the failed attempt, so that the next call returns only those of the
  // second.
  getRequests()

  const [java, same] = await Promise.all([service.installJava(GAMMA), service.installJava(GAMMA)])
  // Files finished in the first attempt are not requested again. As names are listed once, this
  // does not count repeated requests for `modules`.
  expect(getRequests()).toEqual(['all.json', 'modules'])
  expect(same).toBe(java)
  expect(java).toMatchObject({ path: join(folder, 'bin/java'), majorVersion: 17, valid: true, arch: 'x64' })
  expect(execFileSync(java.path, ['--list-modules'], { encoding: 'utf8' })).toMatch(/^java.base@17/)
  expect([isExecutable(join(folder, 'lib/jspawnhelper')), isExecutable(join(folder, 'release'))]).toEqual([true, false])
  expect(tasks.at(-1)).toMatchObject({ path: 'installJre', param: { version: 17 } })
  expect(service.state.all).toContainEqual(java)
})

test('Zulu stands in for a runtime that the game does not offer, or when it is asked for', async () => {
  write('data/zulu.json', JSON.stringify({ modified: 'Wed, 01 Jan 2098 00:00:00 GMT', 'java-runtime-gamma': [zuluBuild], 'jre-legacy': [zuluBuild] }))
  const service = await start()
  world.disturb(/zulu/, { cutAfter: 1_000_000 }, 4)
  await expect(service.installJava()).rejects.toThrow()
  const { path } = await service.installJava()
  expect(path).toBe(join(root, 'games/jre/jre-legacy-zulu/bin/java'))
  // The first `..` removes `java` and the second `bin`, which leads to the runtime's own folder.
  expect(isExecutable(join(path, '../../lib/jspawnhelper'))).toBe(true)
  // Neither the failed attempt nor the successful one may leave anything else beside the runtime.
  expect(readdirSync(join(root, 'games/jre'))).toEqual(['jre-legacy-zulu'])

  flights.forceZuluJre = true
  expect((await service.installJava(GAMMA)).path).toBe(join(root, 'games/jre/java-runtime-gamma-zulu/bin/java'))
})

