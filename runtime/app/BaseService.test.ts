/*
 * Tests `BaseService` on a test app whose updater, shell and relaunch are mocks, while settings,
 * tasks, files and the protocol handler are real. Each test gets its own set from `createService`
 * and steers it through the returned objects, for instance by changing `games` or the answers of
 * `updater`. The last test leaves the service aside and starts `pluginClientToken` twice on one
 * folder.
 */
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { Settings } from '#shared/state/Settings'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kLogRoot } from '../core/logs/keys.ts'
import { LauncherProtocolHandler } from '../core/protocol/LauncherProtocolHandler.ts'
import { kClientToken, kIsNewClient } from '../core/registry/clientToken.ts'
import { kGameDataPath, kSettings } from '../core/registry/keys.ts'
import { type FindService, kFindService } from '../core/services/findService.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { task } from '../core/tasks/TaskRoutine.ts'
import { open, readAllEntries, readEntry } from '../files/zip.ts'
import { BaseService } from './BaseService.ts'
import { pluginClientToken } from './pluginClientToken.ts'

const argv = [...process.argv]
// The migration test replaces `process.argv`. A fresh copy is put back each time, so no test can
// change the saved one.
afterEach(() => void (process.argv = [...argv]))

function createService() {
  const { app, logger } = createTestApp()
  const updater = { checkUpdateTask: vi.fn(), downloadUpdateTask: vi.fn(() => task('download', async () => {})), installUpdateAndQuit: vi.fn() }
  const shell = { showItemInFolder: vi.fn() }
  Object.assign(app, { shell, protocol: new LauncherProtocolHandler(), platform: { os: 'linux' }, relaunch: vi.fn() })
  const settings = new ServiceStateManager(app).registerStatic(new Settings(), 'settings')
  app.registry.register(kSettings, settings)
  const games: object[] = []
  // The closure returns this very array, so a test starts or ends a "game" by `push` and `pop`.
  app.registry.register(kFindService, (async () => ({ getGameProcesses: async () => games })) as unknown as FindService)
  // In place of the app's task executor, this runs a submitted task directly and passes on its
  // result or error.
  const service = new BaseService(app, (root) => root.startAndWait(), updater)
  return { app, service, settings, updater, shell, logger, games }
}

test('an update is found, fetched and installed; one that the user installs is never ready', async () => {
  const { service, settings, updater, logger } = createService()
  const info = { name: '2.0', newUpdate: true, operation: 'asar' }
  // `info` is handed out by reference: setting `newUpdate` to false further down changes what the
  // next check finds.
  updater.checkUpdateTask.mockImplementation(() => task('checkUpdate', async () => info))
  await expect(service.downloadUpdate()).rejects.toThrow("if we don't check")
  await service.quitAndInstall()
  expect(logger.warn).toHaveBeenCalledWith('There is no update available!')

  // The second call comes while the first still runs and joins it, so the updater is asked once.
  await Promise.all([service.checkUpdate(), service.checkUpdate()])
  expect(updater.checkUpdateTask).toHaveBeenCalledTimes(1)
  expect(settings.updateStatus).toBe('pending')
  // Downloading a manual update succeeds but leaves the status at `pending`, because the launcher
  // cannot install it.
  settings.updateInfoSet({ ...info, operation: 'manual' } as never)
  await service.downloadUpdate()
  expect(settings.updateStatus).toBe('pending')
  settings.updateInfoSet(info as never)
  await service.downloadUpdate()
  expect(settings.updateStatus).toBe('ready')
  await service.quitAndInstall()
  expect(updater.installUpdateAndQuit).toHaveBeenCalledWith(info)

  // The check finds 2.0 again, which is already downloaded, so `ready` must not fall back to
  // `pending`.
  await service.checkUpdate()
  expect(settings.updateStatus).toBe('ready')
  // The release was withdrawn meanwhile.
  info.newUpdate = false
  await service.checkUpdate()
  expect(settings.updateStatus).toBe('none')
})

test('a check that finds no source of updates is no failure, every other one is', async () => {
  const { service, updater } = createService()
  const failWith = (error: Error) => updater.checkUpdateTask.mockImplementation(() => task('checkUpdate', () => Promise.reject(error)))
  // This exact message is what `checkUpdate` compares, so changing it in one place only would turn
  // the quiet case into a failure.
  failWith(new Error('No update info found'))
  await service.checkUpdate()
  failWith(new Error('broken'))
  await expect(service.checkUpdate()).rejects.toMatchObject({ name: 'CheckUpdateError', message: 'broken' })
  // A `TypeError` has a name of its own and keeps it; only plain errors become `CheckUpdateError`.
  failWith(new TypeError('broken'))
  await expect(service.checkUpdate()).rejects.toMatchObject({ name: 'TypeError' })
})

test('the game data moves only to a free folder, while no game runs, by a new start', async () => {
  const { app, service, games } = createService()
  const root = createTestFolder()
  const check = () => service.validateDataDictionary(join(root, 'new'))
  // Checks of the same missing folder at the same time must not get in each other's way, so all
  // three find no problem.
  expect(await Promise.all([check(), check(), check()])).toEqual([undefined, undefined, undefined])
  // `used` looks like a former game data folder, `other` holds something foreign. Both are refused
  // as `exists`.
  for (const name of ['versions', 'libraries', 'instances']) await mkdir(join(root, 'used', name), { recursive: true })
  await mkdir(join(root, 'other', 'thing'), { recursive: true })
  for (const name of ['used', 'other']) {
    const exception = { type: 'migrationInvalidDestiantion', code: 'exists', destination: join(root, name) }
    await expect(service.migrate({ destination: join(root, name) })).rejects.toMatchObject({ exception })
  }
  games.push({ pid: 1 })
  await expect(service.migrate({ destination: join(root, 'new') })).rejects.toMatchObject({ exception: { code: 'gameRuns' } })
  games.pop()
  // The copy stays open until `end` is called, which keeps `works` from being empty while the
  // migration is tried.
  let end!: () => void
  const copying = task('copy', () => new Promise<void>((resolve) => (end = resolve)))
  const copy = app.works.run(copying, { reads: [root] }, () => copying.startAndWait())
  await vi.waitFor(() => expect(app.works.isEmpty).toBe(false))
  await expect(service.migrate({ destination: join(root, 'new') })).rejects.toMatchObject({ exception: { code: 'workRuns' } })
  end()
  await copy
  // The launch arguments of this start must not appear in the relaunch, which gets only
  // `--migrate` and the folder.
  process.argv = [...argv.slice(0, 2), 'launch', 'me', '/games/one']
  await service.migrate({ destination: join(root, 'new') })
  expect(vi.mocked(app.relaunch).mock.calls).toEqual([[['--migrate', join(root, 'new')]]])
})

test('a report holds all logs and what is known of the machine', async () => {
  const { app, service, shell } = createService()
  const root = createTestFolder()
  await mkdir(join(root, 'logs'))
  await writeFile(join(root, 'logs', 'main.log'), 'line')
  app.registry.register(kLogRoot, join(root, 'logs')).register(kClientToken, 'client')
  const destination = join(root, 'report.zip')
  await service.reportItNow({ destination })
  expect(shell.showItemInFolder).toHaveBeenCalledWith(destination)

  const zip = await open(destination)
  const entries = await readAllEntries(zip)
  // The order counts: logs are added first and `device.json` last, so `entries[1]` is the device.
  expect(entries.map((entry) => entry.fileName)).toEqual(['logs/main.log', 'device.json'])
  expect(JSON.parse(String(await readEntry(zip, entries[1])))).toMatchObject({ sessionId: 'client', platform: process.platform })
  zip.close()
})

test('an address is told to all, and taken when a route answers it', async () => {
  const { app, service } = createService()
  const drops: string[] = []
  service.on('url-drop', (url) => drops.push(url))
  // Only `/known` gets a status from 200 to 299. The other address is not taken, yet both are
  // emitted as `url-drop`.
  app.protocol.registerHandler('tarq', ({ request, response }) => void (response.status = request.url.pathname === '/known' ? 204 : undefined))
  expect([await service.handleUrl('tarq://launcher/known'), await service.handleUrl('tarq://launcher/other')]).toEqual([true, false])
  expect(drops).toHaveLength(2)
  // The expected path comes from the fallback: `kGameDataPath` called without any parts.
  app.registry.register(kGameDataPath, (...parts) => join('/games', ...parts))
  expect(await service.getGameDataDirectory()).toBe(join('/games'))
})

test('an installation gets its text once', async () => {
  // Both starts share this folder but have separate apps, so the token can only survive through
  // the file `client_session`.
  const appDataPath = createTestFolder()
  const start = async () => {
    const { app } = createTestApp()
    await pluginClientToken(Object.assign(app, { appDataPath }))
    return [await app.registry.get(kClientToken), await app.registry.get(kIsNewClient)]
  }
  const [token, isNew] = await start()
  expect([isNew, await readFile(join(appDataPath, 'client_session'), 'utf8')]).toEqual([true, token])
  expect(await start()).toEqual([token, false])
})
