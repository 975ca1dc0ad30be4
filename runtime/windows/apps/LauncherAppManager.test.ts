/*
 * Runs the app manager against a local HTTP server and a temporary folder, so that pages are
 * really fetched and records and shortcuts really written. Before each test, the folder, the
 * answers by path and the server are created anew, and `createManager` builds a manager on them
 * with a mocked controller and dialog. Links go through a real protocol handler, on which the
 * manager registers itself when it is constructed.
 */
import { once } from 'node:events'
import { mkdir, readdir, readFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { LauncherProtocolHandler } from '../../core/protocol/LauncherProtocolHandler.ts'
import { createI18n } from '../createI18n.ts'
import type { LauncherAppController } from '../LauncherAppController.ts'
import { definedLocales } from '../messages.ts'
import { LauncherAppManager } from './LauncherAppManager.ts'

const builtin = { name: 'built in', url: 'http://tarq.runtime/index.html' }
/**
 * Has two manifest links, of which the one in the head has to win: the server has no answer for
 * `/other`.
 */
const page = `<!DOCTYPE html><html><head><meta charset="utf-8"><link rel="icon" href="/icon">
  <link rel="launcher-manifest" href="manifest.json"></head><body><link rel="launcher-manifest" href="/other"></body></html>`

let folder: string
let server: Server
let origin: string
let answers: Record<string, [type: string, body: string]>

beforeEach(async () => {
  folder = createTestFolder()
  await mkdir(join(folder, 'desktop'))
  await mkdir(join(folder, 'Microsoft/Windows/Start Menu/Programs'), { recursive: true })
  // The manifest of `/ui/` has a name with a slash and a line break, a width that is no number,
  // and a `vibrancy` that the installed app must not get. The install test expects `800` and
  // `false` for the last two.
  answers = {
    '/ui/': ['text/html; charset=utf-8', page],
    '/ui/manifest.json': ['application/json', '{"name": "My/ UI\\nURL=file", "minWidth": "wide", "vibrancy": true}'],
    '/json': ['application/json', '{}'],
    '/plain': ['text/html', '<link rel="launcher-manifest" href="manifest.json">'],
  }
  server = createServer((request, response) => {
    const [type, body] = answers[request.url!]!
    response.setHeader('content-type', type).end(body)
  }).listen(0, '127.0.0.1')
  // The system picks the port, so it is known only once the server listens.
  await once(server, 'listening')
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterEach(async () => {
  server.closeAllConnections()
  server.close()
})

function createManager(os = 'windows') {
  // Unless a test changes it, the user answers with the first button, which cancels.
  const showQuestion = vi.fn(async () => ({ response: 0 }))
  const activate = vi.fn(async () => {})
  const protocol = new LauncherProtocolHandler()
  const { app } = createTestApp()
  const controller = { handle: () => {}, activate, i18n: createI18n(definedLocales, 'en') }
  // Has to come before the manager is created, as its constructor already uses the app to get its
  // folder and to register the link handler.
  Object.assign(app, {
    platform: { os },
    appDataPath: folder,
    builtinAppManifest: builtin,
    host: { dialogs: { showQuestion }, getPath: () => folder, findUserFolder: async (name: string) => join(folder, name) },
    protocol,
    fetch,
  })
  return { manager: new LauncherAppManager(app, controller as unknown as LauncherAppController), protocol, showQuestion, activate }
}

test('an app is installed from what its page says, started, and removed', async () => {
  const { manager, activate } = createManager()
  const url = `${origin}/ui/`
  const app = await manager.installApp(url)
  expect(app).toMatchObject({ name: 'My/ UI URL=file', url, minWidth: 800, defaultHeight: 600, vibrancy: false })
  // The colon of the port and the slash before the path become `@`: `host:5000/ui/` gives
  // `host@5000@ui`. There is no `apps.json` yet, since installing an app does not make it the
  // default.
  expect(await readdir(manager.root)).toEqual([`${origin.slice('http://'.length).replace(':', '@')}@ui`])
  expect(await manager.getInstalledApps()).toEqual([builtin, JSON.parse(JSON.stringify(app))])

  await manager.bootAppByUrl(url)
  expect(activate).toHaveBeenCalledWith(app)
  expect(await manager.getDefaultApp()).toBe(url)

  await manager.createShortcut(url)
  const shortcut = join(folder, 'desktop', 'My! UI URL=file.url')
  const isWritten = async () => expect(await readFile(shortcut, 'utf8')).toContain('IconFile=')
  // `createShortcut` does not wait for its files, so the test polls until the last line is there.
  await vi.waitFor(isWritten)
  expect((await readFile(shortcut, 'utf8')).split('\n  ')).toEqual([
    '[InternetShortcut]',
    `URL=tarq://launcher/app?url=${url}`,
    'WorkingDirectory=.',
    'IconIndex=0',
    'IconFile=',
  ])

  await manager.uninstallApp(url)
  expect(await readdir(join(folder, 'desktop'))).toEqual([])
  expect(await manager.getInstalledApps()).toEqual([builtin])
  expect(await manager.getDefaultApp()).toBe(builtin.url)
})

test.each([
  ['/json', 'NonHTML'],
  ['/plain', 'InvalidHTML'],
])('%s is no launcher page', async (path, message) => {
  const { manager } = createManager()
  await expect(manager.installApp(origin + path)).rejects.toThrow(message)
  // `fetch` could load this address, and its type and manifest link would pass, so it is the
  // scheme that gets it refused.
  await expect(manager.installApp(`data:text/html,${page}`)).rejects.toThrow('NonHTML')
  expect(await manager.getInstalledApps()).toEqual([builtin])
})

test('a link installs a page only after the user has seen and accepted its address', async () => {
  const { manager, protocol, showQuestion, activate } = createManager()
  const url = `${origin}/ui/`
  const follow = () => protocol.handle({ url: `tarq://launcher/app?url=${encodeURIComponent(url)}` })

  expect(await follow()).toMatchObject({ status: 200 })
  await vi.waitFor(() => expect(showQuestion).toHaveBeenCalledTimes(1))
  expect(showQuestion).toHaveBeenCalledWith(expect.objectContaining({ message: expect.stringContaining(url) }), undefined)
  // Lets the code after the user's answer run, so that an unwanted install would have had a chance
  // to start.
  await new Promise(setImmediate)
  expect(await manager.getInstalledApps()).toEqual([builtin])

  showQuestion.mockResolvedValue({ response: 1 })
  await follow()
  await vi.waitFor(() => expect(activate).toHaveBeenCalledTimes(1))
  // The app is installed now, so this third link starts it without a question, and the count stays
  // at two.
  await follow()
  await vi.waitFor(() => expect(activate).toHaveBeenCalledTimes(2))
  expect(showQuestion).toHaveBeenCalledTimes(2)
})
