/*
 * Checks which windows the controller opens, hides, closes and messages, by running it with its
 * real plugins on a fake desktop. `createController` puts a host into a test app, and that host
 * makes windows that keep flags for open and visible and record what is sent to them. A test plays
 * a page by calling the window's `onMessage`, `onWindowOpen` or `onNavigate` option, and plays the
 * system or a service by emitting events. Many reactions are asynchronous, so tests settle or poll
 * before they check.
 */
import { EventEmitter } from 'node:events'
import { tmpdir } from 'node:os'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { WindowOptions } from '#host/DesktopHost'
import { Settings } from '#shared/state/Settings'
import { WindowOperation } from '#shared/windows/WindowOperation'
import { createTestApp } from '#tests/support/createTestApp'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { kGameDataPath, kSettings } from '../core/registry/keys.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { kTasks } from '../core/tasks/keys.ts'
import { controllerPlugins } from './controllerPlugins.ts'
import { answerForFailures, followGames } from './gameLaunch.ts'
import { LauncherAppController } from './LauncherAppController.ts'

class TestWindow extends EventEmitter {
  isOpen = true
  shown: boolean
  send = vi.fn()
  isFocused = vi.fn(() => true)
  setProgressBar = vi.fn(async () => {})

  constructor(
    readonly host: TestHost,
    readonly options: WindowOptions,
  ) {
    super()
    // A window counts as visible unless its options say `show: false`; a missing option means
    // shown.
    this.shown = options.show !== false
  }

  isDestroyed = () => !this.isOpen
  isVisible = () => this.shown
  isMinimized = () => false
  show = async () => void (this.shown = true)
  /**
   * The flag changes only after 5 ms, which lets a test send an event while the window is still
   * being hidden.
   */
  hide = async () => {
    await sleep(5)
    this.shown = false
  }
  /**
   * `isOpen` is cleared before `closed` is emitted, so listeners no longer find this window among
   * the open ones. `window-all-closed` comes last: if a listener creates a window at once, the
   * host has one again and the event is not emitted.
   */
  close = async () => {
    this.isOpen = false
    this.emit('closed')
    if (this.host.getWindows().length === 0) this.host.app.emit('window-all-closed')
  }
}

class TestHost extends EventEmitter {
  /**
   * Keeps closed windows too, in order of creation, so tests can check the options of windows that
   * are gone.
   */
  all: TestWindow[] = []
  theme = {}
  showNotification = vi.fn(async () => {})
  whenReady = async () => {}
  createTray = async () => undefined
  getDisplays = async () => []
  getLocale = () => 'de'
  getWindows = () => this.all.filter((window) => window.isOpen)

  constructor(readonly app: EventEmitter) {
    super()
  }

  createWindow = async (options: WindowOptions) => {
    const window = new TestWindow(this, options)
    this.all.push(window)
    return window
  }
}

const manifest = { name: 'Launcher', url: 'http://tarq.runtime/index.html', description: '', screenshots: [] }

function createController() {
  const { app } = createTestApp()
  const host = new TestHost(app)
  const quit = vi.fn()
  const openInBrowser = vi.fn()
  // `satisfies` checks the names of these fields against LauncherApp but, because of `unknown`,
  // not the types of their values.
  Object.assign(app, {
    host,
    platform: { os: 'linux' },
    shell: { openInBrowser },
    appDataPath: tmpdir(),
    builtinAppManifest: manifest,
    deferredWindowOpen: false,
    quit,
    waitEngineReady: async () => {},
  } satisfies Partial<Record<keyof LauncherApp, unknown>>)
  const controller = new LauncherAppController(app, controllerPlugins)
  // 20 ms outlast the 5 ms that hiding a test window takes, and leave time for what follows from
  // it.
  const settle = () => new Promise((resolve) => setTimeout(resolve, 20))
  return { app, host, controller, quit, openInBrowser, settle }
}

test('the program ends with its last window, but not while the main window changes', async () => {
  const { host, controller, quit } = createController()
  await controller.activate(manifest)
  await controller.activate(manifest)
  // Two activations leave one open window, and the change between them must not count as the end
  // of the program.
  expect(host.getWindows()).toEqual([controller.mainWin])
  expect(quit).not.toHaveBeenCalled()
  await controller.mainWin!.close()
  expect(quit).toHaveBeenCalledOnce()
})

test('the next main page, and only that, hears of a finished move', async () => {
  const { controller, host, quit } = createController()
  await controller.startMigrate()
  controller.endMigrate({ from: '/a b', to: '/c' })
  await controller.activate(manifest, true)
  await controller.activate(manifest)
  expect(quit).not.toHaveBeenCalled()
  // The space in `/a b` becomes `+` and each slash `%2F`. The last URL has no query, so the move
  // is reported once and not again.
  expect(host.all.map(({ options }) => options.url.split('/').at(-1))).toEqual([
    'migration.html?locale=en',
    'index.html?bootstrap=true&locale=de&from=%2Fa+b&to=%2Fc',
    'index.html',
  ])
})

test('who has closed the progress of a move sees it again by another start', async () => {
  const { app, controller, host, settle } = createController()
  await controller.startMigrate()
  await controller.migrationRef!.close()
  app.emit('second-instance', [])
  await vi.waitFor(() => expect(host.getWindows()).toHaveLength(1))
  // The end of the move has to close the reopened window, not the one that the user closed before.
  await controller.endMigrate({ from: '/a', to: '/b' })
  await settle()
  expect(host.getWindows()).toEqual([])
})

test('a second start brings the main window forward, and opens one when there is none', async () => {
  const { app, controller, host, settle } = createController()
  // Nothing has been activated yet, and a second start must not open a window by itself then.
  app.emit('second-instance', [])
  await settle()
  expect(host.all).toEqual([])

  await controller.activate(manifest)
  await controller.mainWin!.hide()
  app.emit('second-instance', [])
  await vi.waitFor(() => expect(controller.mainWin!.isVisible()).toBe(true))

  await controller.mainWin!.close()
  // The second event is emitted before the first has had time to finish opening a window, yet both
  // together may produce only one.
  app.emit('second-instance', [])
  app.emit('second-instance', [])
  await vi.waitFor(() => expect(host.getWindows()).not.toEqual([]))
  await settle()
  expect(host.getWindows()).toHaveLength(1)
})

test('every main window asks where the games are to live, until that is known', async () => {
  const { app, controller, host } = createController()
  await controller.activate(manifest, true)
  await controller.mainWin!.close()
  await controller.showMainWindow()
  // From here on the folder of the games is known, so the third window is the first without
  // `bootstrap=true`.
  app.registry.register(kGameDataPath, (...parts) => parts.join('/'))
  await controller.mainWin!.close()
  await controller.showMainWindow()
  expect(host.all.map(({ options }) => options.url.includes('bootstrap=true'))).toEqual([true, true, false])
})

test('a first start has the colours of the system before its page is there, and later starts have those of the settings', async () => {
  const { app, controller, host, settle } = createController()
  app.registry.register(kSettings, new ServiceStateManager(app).registerStatic(new Settings(), 'settings'))
  await controller.activate(manifest)
  await settle()
  // Without the second argument, the theme comes from the registered settings. With `true`, as on
  // a first start, it has to be that of the system, even though settings are registered here.
  expect(host.theme).toEqual({ source: 'dark' })
  await controller.activate(manifest, true)
  await settle()
  expect(host.theme).toEqual({ source: 'system' })
})

test('windows make room for a game, and the main window comes back after it, even when it was closed', async () => {
  const { controller, host, quit, settle } = createController()
  let running = [1, 2]
  // `getProcesses` reads `running` at each call, so assigning a new array below changes which
  // games count as alive.
  const games = Object.assign(new EventEmitter(), { getProcesses: async () => running })
  followGames(controller, games as any)
  await settle()
  // No start event has been emitted: the games that already ran when `followGames` was called are
  // enough.
  expect(controller.parking).toBe(true)
  const tell = async (event: string, payload: object) => {
    games.emit(event, payload)
    await settle()
  }

  await controller.activate(manifest)
  // Three starts ask for the log, the first two without a pause between them, but only one monitor
  // window may open.
  games.emit('minecraft-start', { showLog: true })
  await tell('minecraft-start', { showLog: true })
  await tell('minecraft-start', { showLog: true })
  await expect.poll(() => host.getWindows().map(({ options }) => options.title)).toEqual(['Launcher', 'TamBlore Monitor'])
  await tell('minecraft-window-ready', { hideLauncher: true })
  expect(controller.mainWin!.send).toHaveBeenCalledWith('minecraft-window-ready')
  await expect.poll(() => controller.mainWin!.isVisible()).toBe(false)

  // One of two games is left. The main window returns, while `parking` and the window of the log
  // have to stay.
  running = [2]
  await tell('minecraft-exit', { code: 0, crashReport: '' })
  await expect.poll(() => [controller.mainWin!.isVisible(), controller.parking]).toEqual([true, true])
  expect(controller.getLoggerWindow()).toBeDefined()

  // This game crashes before the launcher's window is hidden.
  games.emit('minecraft-window-ready', { hideLauncher: true })
  // Hiding takes 5 ms, so this exit arrives while it is under way. The window must end up visible,
  // not be hidden by the late end of that step.
  await tell('minecraft-exit', { code: 1, crashReport: '' })
  await settle()
  expect(controller.mainWin!.isVisible()).toBe(true)

  await controller.getLoggerWindow()!.close()
  // This closes the last open window while a game still runs, which must not end the program;
  // `quit` is checked at the end.
  await controller.mainWin!.close()
  await controller.showMainWindow()
  await controller.mainWin!.close()
  await controller.createMonitorWindow()
  running = []
  await tell('minecraft-exit', { code: 0, crashReport: '' })
  // With the last game gone, the monitor window is closed and a main window opened, although the
  // user had closed it.
  await expect.poll(() => host.getWindows().map((window) => Object.is(window, controller.mainWin))).toEqual([true])
  await expect.poll(() => controller.parking).toBe(false)
  expect(quit).not.toHaveBeenCalled()
})

test('a game that fails while the main window is closed is told to the next one, once', async () => {
  const { controller } = createController()
  const tellEnd = answerForFailures(controller) as (exit: object) => void
  const ask = () => (controller.mainWin as any).options.onMessage('take-unheard-failure', [], controller.mainWin)

  await controller.activate(manifest)
  expect(ask()).toBeUndefined()
  // The main window is open at this time, so this failure is not kept for the next one.
  tellEnd({ pid: 1, code: 1 })
  await controller.mainWin!.close()
  tellEnd({ pid: 2, code: 1 })
  tellEnd({ pid: 3, code: 0 })
  await controller.activate(manifest)
  // Game 2 failed while no main window was open, and game 3 ended with code 0, which is no
  // failure. Asking removes the answer, hence `undefined` the second time.
  expect([ask(), ask()]).toEqual([{ pid: 2, code: 1 }, undefined])
})

test('the window of the log is told what the games of now have written before it opened, as far as that is kept', async () => {
  const { controller } = createController()
  const games = Object.assign(new EventEmitter(), { getProcesses: async () => [] })
  followGames(controller, games as any)
  await controller.createMonitorWindow()
  const window = controller.loggerWin as any
  const ask = () => {
    window.options.onMessage('follow-games', [], window)
    // The last message to the window carries a list of past events. Each is shortened to the
    // process and the first nine characters of its output, or `ended` if it has none.
    return window.send.mock.lastCall[1].map(({ args: [{ pid, stdout, stderr }] }: any) => `${pid} ${(stdout ?? stderr ?? 'ended').slice(0, 9)}`)
  }

  games.emit('minecraft-start', { pid: 1 })
  games.emit('minecraft-stdout', { pid: 1, stdout: 'first' })
  games.emit('minecraft-stderr', { pid: 1, stderr: 'second' })
  games.emit('minecraft-exit', { pid: 1 })
  // The start itself is not repeated, only output and end, in the order in which they came.
  expect(ask()).toEqual(['1 first', '1 second', '1 ended'])

  games.emit('minecraft-start', { pid: 2 })
  // Each text is 2 + (2^20 - 2) = 1,048,576 characters long. Of the six, the last four are kept,
  // so `a` and `b` are missing below. The lines of game 1 are gone as well, since it had ended
  // before game 2 started.
  for (const letter of 'abcdef') games.emit('minecraft-stdout', { pid: 2, stdout: `${letter} ${'-'.repeat(2 ** 20 - 2)}` })
  expect(ask()).toEqual(['2 c -------', '2 d -------', '2 e -------', '2 f -------'])
})

test('pages open windows of the launcher for launcher pages alone', async () => {
  const { controller, host, openInBrowser } = createController()
  await controller.activate(manifest)
  const { onWindowOpen, onNavigate } = host.all[0]!.options
  const open = (url: string, frameName = '') => onWindowOpen!({ url, frameName, features: 'width=700' }, {} as any)

  // The width comes from the `features` text. The new window gets its own `onWindowOpen`, so
  // windows opened from it are decided on as well.
  expect(open('http://tarq.runtime/app.html')).toMatchObject({ bridge: 'main', width: 700, onWindowOpen: expect.any(Function) })
  // The frame name `app` makes no difference: the address decides, and this one goes to the
  // browser.
  expect(open('https://example.org/', 'app')).toBeUndefined()
  expect(open('file:///etc/passwd')).toBeUndefined()
  expect(onNavigate!('http://tarq.runtime/index.html#/store', {} as any)).toBe(true)
  // The same host with https instead of http is another origin, so the page may not go there.
  expect(onNavigate!('https://tarq.runtime/index.html', {} as any)).toBe(false)
  // The file address is absent: it is neither opened in a window nor handed to the browser.
  expect(openInBrowser.mock.calls.flat()).toEqual(['https://example.org/', 'https://tarq.runtime/index.html'])
})

test('requests of pages reach their handler, and pushes every window', async () => {
  const { controller, host } = createController()
  await controller.activate(manifest)
  // With `true` as the last argument, the handler answers a single request. The next one throws an
  // error that names the channel.
  controller.handle('greet', ({ sender }, name) => [sender, name], true)
  const window = host.all[0]! as any
  const ask = (channel: string) => window.options.onMessage(channel, ['you'], window)
  expect(ask('greet')).toEqual([window, 'you'])
  expect(() => ask('greet')).toThrow('greet')

  await controller.createMonitorWindow()
  // The first window fails on every message, and the broadcast still has to reach the second.
  window.send.mockImplementation(() => {
    throw new Error('gone')
  })
  controller.broadcast('news', 1, 2)
  expect(host.all[1]!.send).toHaveBeenCalledWith('news', 1, 2)
})

test('an event of a service goes to the windows whose pages listen to it', async () => {
  const { controller, host } = createController()
  await controller.activate(manifest)
  await controller.createMonitorWindow()
  const [main, log] = host.all as any[]
  const ask = (window: any, channel: string, event: string) => window.options.onMessage(channel, ['LaunchService', event], window)
  // Clears the counts first, so the result is the number of messages that this one event caused,
  // as [main, log].
  const tell = (event: string) => {
    for (const window of [main, log]) window.send.mockClear()
    controller.tellPages('LaunchService', event, [event])
    return [main, log].map((window) => window.send.mock.calls.length)
  }
  ask(main, 'follow-event', 'minecraft-exit')
  for (const event of ['minecraft-stdout', 'minecraft-exit']) ask(log, 'follow-event', event)
  // Only the log follows the output, both follow the exit, and nobody follows the start.
  expect([tell('minecraft-stdout'), tell('minecraft-exit'), tell('minecraft-start')]).toEqual([
    [0, 1],
    [1, 1],
    [0, 0],
  ])
  expect(log.send).not.toHaveBeenCalled()

  ask(log, 'forget-event', 'minecraft-stdout')
  // A new page in the window has no listeners yet.
  main.emit('page-started')
  // The log has given up the output but still follows the exit. The main window gets neither, as
  // its new page has lost what the old one followed.
  expect([tell('minecraft-stdout'), tell('minecraft-exit')]).toEqual([
    [0, 0],
    [0, 1],
  ])
})

test('a page closes its window, or hides it while a game runs', async () => {
  const { controller, host } = createController()
  await controller.activate(manifest)
  const window = host.all[0]! as any
  const control = (operation: WindowOperation) => window.options.onMessage('control', [operation], window)
  controller.hasRunningGames = true
  expect(await control(WindowOperation.Close)).toBe(true)
  // While a game runs, closing only hides: the window is still open, but not visible.
  expect([window.isOpen, window.isVisible()]).toEqual([true, false])
  // The answer tells whether anything changed: hiding a hidden window gives false, and so does
  // showing a visible one.
  expect(await control(WindowOperation.Hide)).toBe(false)
  expect(await control(WindowOperation.Show)).toBe(true)
  expect(await control(WindowOperation.Show)).toBe(false)
  controller.hasRunningGames = false
  await control(WindowOperation.Close)
  expect(window.isOpen).toBe(false)
})

test('the taskbar follows the active task alone, and a user who looks elsewhere hears of its end', async () => {
  const { app, controller, host, settle } = createController()
  const emitter = new EventEmitter()
  // The test changes this same object throughout, since the active task is recognized by identity:
  // the equally valid update with 1 of 2 is ignored.
  const active = { progress: 50, total: 200 }
  app.registry.register(kTasks, { emitter, getActiveTask: () => active } as any)
  await controller.activate(manifest)
  await settle()

  const { setProgressBar, isFocused } = host.all[0]!
  emitter.emit('update', '', active)
  emitter.emit('update', '', { progress: 1, total: 2 })
  emitter.emit('update', '', Object.assign(active, { progress: 51 }))
  emitter.emit('update', '', Object.assign(active, { progress: 300 }))
  emitter.emit('update', '', Object.assign(active, { progress: 0, total: 0 }))
  emitter.emit('update', '', Object.assign(active, { total: -1 }))
  // 50 of 200 gives 0.25, and 51 of 200 is 0.255, rounded to 0.26. The last three updates, with
  // 300 of 200, 0 of 0 and a total of -1, have no usable fraction and lead to a single -1, as an
  // unchanged value is not sent again.
  expect(setProgressBar.mock.calls.flat()).toEqual([0.25, 0.26, -1])

  emitter.emit('success', '', active)
  expect(host.showNotification).not.toHaveBeenCalled()
  isFocused.mockReturnValue(false)
  emitter.emit('cancel', '', active)
  emitter.emit('fail', '', active)
  // The success came while the window had the focus, and a cancelled task is not announced even
  // without it, so only the failure remains.
  expect(host.showNotification.mock.calls).toEqual([[expect.objectContaining({ title: 'One Task Failed' })]])
})
