/*
 * Checks how the settings are loaded, corrected and saved, using real files in a temporary folder.
 * The helper starts the plugin on optional file content and offers a quit, which runs the app's
 * disposers, and a read of the saved JSON. A restart is played by starting again with the content
 * that the first run saved.
 */
import { readFile, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { Schema } from '#shared/schemas/parts'
import { SettingSchema } from '#shared/schemas/setting'
import { hasFileModes } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kSettings } from '../../core/registry/keys.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { pluginSettings } from './pluginSettings.ts'

afterEach(() => vi.useRealTimers())

async function start(content?: string, systemLocale = 'en-GB') {
  const folder = createTestFolder()
  const path = join(folder, 'setting.json')
  // Undefined means that no file exists, which differs from an empty one.
  if (content !== undefined) await writeFile(path, content)
  const { app, disposers } = createTestApp()
  Object.assign(app, { appDataPath: folder, host: { getLocale: () => systemLocale } })
  // Not awaited, because the plugin waits for the state manager that is registered on the next
  // line. Awaiting it here would never end.
  void pluginSettings(app)
  app.registry.register(ServiceStateManager, new ServiceStateManager(app))
  const quit = () => Promise.all(disposers.map((dispose) => dispose()))
  const read = async () => JSON.parse(await readFile(path, 'utf8'))
  return { app, path, quit, read }
}

// A stored locale goes before the system's: "en-US" in the file gives "en" although the system
// says "de". A value of the wrong type, such as the number for httpProxy, is dropped without
// losing the valid ones beside it. A language without texts keeps its full locale.
test.each([
  ['no file', undefined, 'en-GB', { locale: 'en', theme: 'dark', maxSockets: 64, globalHideLauncher: true }],
  ['no file in another language', undefined, 'pt-BR', { locale: 'pt-BR' }],
  ['no file in a language of a region', undefined, 'ru-RU', { locale: 'ru' }],
  ['no file in a language without texts', undefined, 'sv-SE', { locale: 'sv-SE' }],
  ['a file', '{"locale":"en-US","httpProxy":7,"globalEnv":{"A":"b"}}', 'de', { locale: 'en', httpProxy: '', globalEnv: { A: 'b' } }],
  ['a broken file', '{"locale":"d', 'de', { locale: 'de', theme: 'dark' }],
])('settings begin from %s', async (_from, content, systemLocale, expected) => {
  const { app } = await start(content, systemLocale)
  expect(await app.registry.get(kSettings)).toMatchObject(expected)
})

/** Returns a value that fits the schema and differs from the default. */
function getOther({ type, enum: values, default: initial, items, properties, additionalProperties }: Schema): unknown {
  // Comes before the checks of the type, since "other" would not be an allowed value of an enum of
  // strings.
  if (values) return values.find((value) => value !== initial)
  if (type === 'boolean') return !initial
  if (type === 'number') return (initial ?? 0) + 1
  if (type === 'string') return 'other'
  if (type === 'array') return [getOther(items!)]
  // A free map gets an invented key, while an object with fixed properties is filled one by one
  // below.
  if (additionalProperties) return { other: 'other' }
  return Object.fromEntries(Object.entries(properties!).map(([name, schema]) => [name, getOther(schema)]))
}

test('every setting that a window changes outlives a restart', async () => {
  const first = await start()
  const settings: any = await first.app.registry.get(kSettings)
  // The list of mirrors is part of the launcher, and is not saved.
  const { apiSets: _mirrors, ...saved } = Object.fromEntries(SettingSchema.required!.map((name) => [name, getOther(SettingSchema.properties![name]!)]))
  // Goes through the setters, such as themeSet, because the plugin saves what the shared state
  // holds.
  for (const [name, value] of Object.entries(saved)) settings[`${name}Set`](value)
  await first.quit()
  const second = await start(await readFile(first.path, 'utf8'))
  expect(await second.app.registry.get(kSettings)).toMatchObject(saved)
})

test('a burst of changes is saved once, a second after the last', async () => {
  const { app, path, read } = await start()
  const settings = await app.registry.get(kSettings)
  // Faked only after the start, and only these two functions, so that loading and file access
  // still run normally.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  settings.themeSet('light')
  vi.advanceTimersByTime(900)
  settings.maxAPISocketsSet(3)
  vi.advanceTimersByTime(900)
  // 1800 ms have passed since the first change but only 900 since the last, which restarted the
  // delay of 1000. Another 100 ms complete it.
  await expect(stat(path)).rejects.toMatchObject({ code: 'ENOENT' })
  vi.advanceTimersByTime(100)
  // The write is asynchronous, so the file is polled. The 3 set above comes out as 16.
  await vi.waitFor(async () => expect(await read()).toMatchObject({ theme: 'light', maxAPISockets: 16 }))
  expect(await read()).not.toHaveProperty('updateStatus')
})

test('a quit saves at once, and never before the file was read', async () => {
  const { quit, read, path } = await start('{"theme":"light"}')
  // Quits while the file may still be loading. A save that did not wait would replace "light" with
  // the default theme.
  await quit()
  expect(await read()).toMatchObject({ theme: 'light', locale: 'en' })
  // The settings may contain the password of a proxy.
  if (hasFileModes) expect((await stat(path)).mode & 0o777).toBe(0o600)
})
