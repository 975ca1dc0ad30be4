import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { Settings } from '#shared/state/Settings'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { World } from '#tests/world/World'
import { serveAuthlibInjector } from '#tests/world/yggdrasil'
import { kGameDataPath, kSettings } from '../../core/registry/keys.ts'
import type { BaseTask } from '../../core/tasks/BaseTask.ts'
import { kTaskExecutor } from '../../core/tasks/keys.ts'
import { createFetch } from '../../network/createFetch.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { AuthlibInjectorService } from './AuthlibInjectorService.ts'

let world: World
let root: string
let tasks: BaseTask[]

beforeAll(async () => {
  world = await World.start()
  const agent = await serveAuthlibInjector(world)
  world.offer('https://mirror.example/mirrors/authlib-injector/artifact/53/authlib-injector-1.2.5.jar', agent)
}, 60_000)

afterAll(async () => {
  await world.close()
})

beforeEach(() => {
  root = createTestFolder()
  tasks = []
  world.calm().requests.length = 0
})

async function start() {
  const { app } = createTestApp()
  app.fetch = createFetch(world.dispatcher, 'launcher')
  const apiSets = [{ name: 'mirror', url: 'https://mirror.example/any/path' }]
  app.registry
    .register(kGameDataPath, (...parts) => join(root, ...parts))
    .register(kSettings, Object.assign(new Settings(), { apiSets }) as never)
    .register(kDownloadOptions, { dispatcher: world.dispatcher })
    .register(kTaskExecutor, (task) => {
      tasks.push(task)
      return task.startAndWait()
    })
  return app.registry.getOrCreate(AuthlibInjectorService)
}

/** Names of the hosts of all requests since the last call. */
const getHosts = () => world.requests.splice(0).map(({ url }) => url.hostname)

test('the agent is fetched once, from a mirror if need be, and mended when it is damaged', async () => {
  const service = await start()
  expect(await service.isAuthlibInjectorReady()).toBe(false)
  world.disturb(/yushi\.moe\/artifact\/53/, { body: 'something else' })
  const jar = await service.getOrInstallAuthlibInjector()
  expect(jar).toBe(join(root, 'libraries/org/vestil/authlibinjector/1.2.5/authlibinjector-1.2.5.jar'))
  expect(tasks).toMatchObject([{ path: 'installAuthlibInjector' }])
  expect(await service.isAuthlibInjectorReady()).toBe(true)
  getHosts()

  expect(await service.getOrInstallAuthlibInjector()).toBe(jar)
  expect(getHosts()).toEqual(['authlib-injector.yushi.moe'])
  expect(tasks).toHaveLength(1)
  writeFileSync(jar, 'damaged')
  expect(await service.isAuthlibInjectorReady()).toBe(false)
  await service.getOrInstallAuthlibInjector()
  expect(await service.isAuthlibInjectorReady()).toBe(true)
})

test('without its service or its latest version, the last known one does; a version without a digest never does', async () => {
  const service = await start()
  const latest = /latest\.json/
  world.disturb(latest, { status: 503 }, 1)
  await expect(service.getOrInstallAuthlibInjector()).rejects.toThrow()
  await service.getOrInstallAuthlibInjector()
  const release = { version: '2', download_url: 'https://authlib-injector.yushi.moe/artifact/53/authlib-injector-1.2.5.jar', checksums: {} }
  const gone = { ...release, download_url: 'https://authlib-injector.yushi.moe/artifact/54/gone.jar', checksums: { sha256: '0'.repeat(64) } }
  const answers = [release, gone].map((answer) => ({ body: JSON.stringify(answer) }))
  for (const change of [{ status: 503 }, { cutAfter: 5 }, { body: '<html>' }, ...answers]) {
    world.disturb(latest, change, 1)
    expect(await service.getOrInstallAuthlibInjector()).toMatch(/1\.2\.5\.jar$/)
  }
  expect(await service.isAuthlibInjectorReady()).toBe(true)
})

test('an install ends when the player does not want to wait', async () => {
  const service = await start()
  await service.abortAuthlibInjectorInstall()
  world.disturb(/jar$/, { delay: 60_000 }, 1)
  const install = service.getOrInstallAuthlibInjector()
  await expect.poll(() => tasks).toHaveLength(1)
  await service.abortAuthlibInjectorInstall()
  await expect(install).rejects.toMatchObject({ name: 'CancelledError' })
  expect(tasks).toHaveLength(1)

  // The user may also cancel while the launcher still waits for the latest version.
  world.calm()
  await service.getOrInstallAuthlibInjector()
  getHosts()
  world.disturb(/latest\.json/, { delay: 60_000 }, 1)
  const second = service.getOrInstallAuthlibInjector()
  await expect.poll(getHosts).toEqual(['authlib-injector.yushi.moe'])
  await service.abortAuthlibInjectorInstall()
  await expect(second).rejects.toMatchObject({ name: 'AbortError' })
})
