import { EventEmitter } from 'node:events'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { createWindowTracker, getLength } from './createWindowTracker.ts'

const unknown = { width: -1, height: -1, x: null, y: null, maximized: false }
const builtinAppManifest = {}
let folder: string
let disposers: (() => unknown)[]

beforeEach(async () => {
  folder = createTestFolder()
  disposers = []
})

const createTracker = () => {
  const app = {
    appDataPath: folder,
    builtinAppManifest,
    host: { getDisplays: async () => [{ x: 0, y: 0, width: 1000, height: 800 }] },
    registryDisposer: (disposer: () => unknown) => disposers.push(disposer),
  }
  return createWindowTracker(app as any, 'app-manager', builtinAppManifest as any)
}
const file = () => join(folder, 'app-manager-window-config.json')

test.each([
  ['{"width": 0, "height": 500}', { ...unknown, width: 0, height: 500 }],
  ['{"width": "640", "x": 1, "y": 2, "maximized": 1}', { ...unknown, x: 1, y: 2, maximized: true }],
  ['{"width": 600, "height": 400, "x": 400, "y": 400}', { ...unknown, width: 600, height: 400, x: 400, y: 400 }],
  ['{"width": 600, "height": 400, "x": 401, "y": 400}', { ...unknown, width: 600, height: 400 }],
  ['{"width": 1e9, "height": 400}', { ...unknown, height: 400 }],
  ['{"width": 600, "hei', unknown],
  ['null', unknown],
])('a file with %s is understood', async (content, expected) => {
  await writeFile(file(), content)
  expect(await createTracker().getConfig()).toEqual(expected)
})

test('a length is the remembered one, but never below the smallest', () => {
  expect([getLength(0, 800, 600), getLength(-1, 500, 600), getLength(700, 800, 600), getLength(10, 800, 600)]).toEqual([800, 600, 700, 600])
})

test('a maximized window keeps the place it had before, also when the program ends at once', async () => {
  const bounds = { x: 10, y: 20, width: 640, height: 480 }
  const state = { isMaximized: false }
  const window = Object.assign(new EventEmitter(), {
    getBounds: async () => ({ ...bounds }),
    isDestroyed: () => false,
    isMinimized: () => false,
    isFullScreen: () => false,
    isMaximized: () => state.isMaximized,
  })
  const tracker = createTracker()
  await tracker.getConfig()
  tracker.track(window as any)
  const change = async (event: string) => {
    window.emit(event)
    await new Promise(setImmediate)
  }

  await change('bounds-changed')
  state.isMaximized = true
  await change('maximize')
  Object.assign(bounds, { x: 0, y: 0, width: 1000, height: 800 })
  await change('bounds-changed')
  await Promise.all(disposers.map((dispose) => dispose()))
  expect(JSON.parse(await readFile(file(), 'utf8'))).toEqual({ x: 10, y: 20, width: 640, height: 480, maximized: true })
})
