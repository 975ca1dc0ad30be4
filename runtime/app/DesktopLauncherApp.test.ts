/*
 * Exercises the desktop launcher from construction to exit, with a fake host and window controller
 * but real files, and checks how command line arguments name a start page. Each test gets a new
 * temporary folder, which the fake host returns for every system path. `build` constructs the app
 * around the fakes and hands them back, so a test can change the host, send an answer as a window
 * would, or hold a promise open and look at the state in between. The shared `app` variable lets
 * the cleanup reach whatever the test built.
 */
import { EventEmitter } from 'node:events'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { LauncherAppPlugin } from '../core/LauncherApp.ts'
import { kGameDataPath, kSettings, kTempDataPath } from '../core/registry/keys.ts'
import { DesktopLauncherApp } from './DesktopLauncherApp.ts'
import { getUrlFromArguments } from './startupUrl.ts'

let folder: string
let app: DesktopLauncherApp | undefined
beforeEach(async () => void (folder = await mkdtemp(join(tmpdir(), 'launcher-app-'))))
afterEach(async () => {
  vi.useRealTimers()
  // The constructor already starts listening, so a test that never calls `start` has a server to
  // close too.
  app?.server.close()
  // `start` adds its signal listeners to the test process itself. Left there, they would pile up
  // and still call `quitNow` on the apps of earlier tests.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.removeAllListeners(signal)
  // `rememberGames` may still be writing into the folder.
  await rm(folder, { recursive: true, maxRetries: 5 })
})

const manifest = { name: 'Built-in', description: '', screenshots: [], url: 'http://builtin/index.html' }

function build(...plugins: LauncherAppPlugin[]) {
  const host = Object.assign(new EventEmitter(), {
    version: '1.2.3',
    // Whatever path is asked for, the answer is the same folder, so the launcher's own data ends
    // up in `tarq` inside it.
    getPath: () => folder,
    getLocale: () => 'en',
    whenReady: async () => {},
    getWindows: (): { close(): Promise<unknown> }[] => [],
    // With true, `registerUrlScheme` returns early and never needs `setAsDefaultProtocolClient`,
    // which this host lacks.
    isDefaultProtocolClient: async () => true,
    quit: vi.fn(),
    exit: vi.fn(),
    relaunch: vi.fn(),
    refuseOtherStarts: vi.fn(),
  })
  // Keeps the handlers by channel, so that a test can call one directly in place of a window.
  const handlers = new Map<string, (...args: unknown[]) => unknown>()
  const controller = {
    handle: (channel: string, handler: () => unknown) => void handlers.set(channel, handler),
    activate: vi.fn(),
  }
  const parts = { host, builtinAppManifest: manifest, env: 'raw', plugins, createController: () => controller }
  app = new DesktopLauncherApp({ ...parts, createSecretStorage: () => ({}) } as never)
  return { app, host, controller, handlers }
}

test('a plugin that throws is skipped, and told in the log', async () => {
  const next = vi.fn()
  const { app } = build(function pluginBroken() {
    throw new Error('broken')
  }, next)
  expect(next).toHaveBeenCalledWith(app, manifest)
  // The warning was logged during construction, before this listener existed. The test therefore
  // relies on `release` delivering what was logged earlier.
  const warnings = vi.fn()
  app.logEmitter.on('warn', warnings)
  app.logEmitter.release()
  expect(warnings).toHaveBeenCalledWith('main', 'App', 'Fail to load plugin pluginBroken')
})

test('the main window waits until it is known where the games live', async () => {
  for (const path of ['tarq', 'games/temp']) await mkdir(join(folder, path), { recursive: true })
  // The stored path ends in a line break that must not appear in the path expected below. As this
  // file exists, the start is not a first one, and `activate` gets false.
  await writeFile(join(folder, 'tarq/root'), `${join(folder, 'games')}\n`)
  const { app, controller } = build()
  await app.start()
  expect(controller.activate).toHaveBeenCalledExactlyOnceWith(manifest, false)
  expect((await app.registry.get(kGameDataPath))('versions', 'a')).toBe(join(folder, 'games/versions/a'))
})

test('on a first start the window asks, and an unusable answer is replaced by the own data folder', async () => {
  const { app, controller, handlers } = build()
  const invalidGameDataPathSet = vi.fn()
  app.registry.register(kSettings, { invalidGameDataPathSet } as never)
  // Not awaited here, because `start` stays pending until the window has answered.
  const started = app.start()
  await vi.waitFor(() => expect(controller.activate).toHaveBeenCalledWith(manifest, true))
  await writeFile(join(folder, 'file'), '')
  // `file` is a regular file, so no folder can be created below it. Registering the answer fails,
  // and `setup` falls back to the launcher's own folder, which makes the temporary path
  // `tarq/temp/a`.
  handlers.get('bootstrap')!({}, join(folder, 'file/games'))
  await started
  expect((await app.registry.get(kTempDataPath))('a')).toBe(join(folder, 'tarq/temp/a'))
  await vi.waitFor(() => expect(invalidGameDataPathSet.mock.calls).toEqual([['bad']]))
})

test('the program ends once everything is saved, however often and by whomever it is asked to', async () => {
  const { app, host } = build()
  let close!: () => void
  // Replaced after construction, which works because the app asks the host for its windows only
  // when it ends.
  host.getWindows = () => [{ close: () => new Promise<void>((resolve) => (close = resolve)) }]
  let save!: () => void
  const saver = vi.fn(() => new Promise<void>((resolve) => (save = resolve)))
  // A disposer that throws must not keep the next one, `saver`, from running.
  app.registryDisposer(() => {
    throw new Error('cannot save')
  })
  app.registryDisposer(saver)
  const ends = [app.quit(), app.relaunch(['--migrate', '/games']), app.quit()]
  expect(host.refuseOtherStarts).toHaveBeenCalled()
  // Lets the pending promise callbacks run first, so that a disposal which did not wait for the
  // window would show up here.
  await new Promise((resolve) => setImmediate(resolve))
  // Pages send unsaved input when they close, so services are disposed after the windows.
  expect(app.disposed).toBe(false)
  close()
  await vi.waitFor(() => expect(app.disposed).toBe(true))
  // `saver` has been called but not resolved, and the host may not quit before that.
  expect(host.quit).not.toHaveBeenCalled()
  save()
  await Promise.all(ends)
  expect(host.relaunch).toHaveBeenCalledWith(['--migrate', '/games'])
  expect(host.quit).toHaveBeenCalledTimes(1)
  expect(saver).toHaveBeenCalledTimes(1)
})

test('an end that takes too long is forced', async () => {
  const { app, host } = build()
  vi.useFakeTimers()
  // This promise never settles, so only the time limit can move the end forward.
  app.registryDisposer(() => new Promise(() => {}))
  void app.quit()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(host.quit).toHaveBeenCalled()
  expect(host.exit).not.toHaveBeenCalled()
  // The mocked `quit` does not end the process, so a second wait of 10 seconds leads to `exit`
  // with code 1.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(host.exit).toHaveBeenCalledWith(1)
})

test.each([
  [['--url=https://a.example'], 'https://a.example'],
  [['--url=', 'tarq://launcher/app?url=https://b.example'], 'https://b.example'],
  [['tarq://launcher/other?url=https://b.example', 'tarq://elsewhere/app?url=x', 'tarq://', 'launch'], undefined],
])('the arguments %j ask for the page %s', (args, url) => {
  expect(getUrlFromArguments(args, { log: vi.fn(), warn: vi.fn(), error: vi.fn() })).toBe(url)
})
