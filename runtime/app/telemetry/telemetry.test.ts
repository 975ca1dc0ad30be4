/*
 * Checks telemetry from the launcher's events down to the request bodies. `createLauncher` runs
 * the real plugin, client, settings and protocol handler, and replaces only the services around
 * them and `fetch`, which collects each sent line. A test calls `start` to let the plugin go on,
 * causes events, and then calls `quit`, which flushes and returns a short name for each item. The
 * last tests use the client, the stack parser and the home folder filter directly.
 */
import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'
import { NetworkException } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import { Settings } from '#shared/state/Settings'
import { parseStack } from '#shared/telemetry/exceptionDetails'
import { TelemetryClient } from '#shared/telemetry/TelemetryClient'
import { isWindows } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { LogEmitter } from '../../core/logs/Logger.ts'
import { LauncherProtocolHandler } from '../../core/protocol/LauncherProtocolHandler.ts'
import { kClientToken, kIsNewClient } from '../../core/registry/clientToken.ts'
import { BUILTIN_FLIGHTS, kFlights } from '../../core/registry/flights.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { kResourceContext } from '../../resources/ResourceContext.ts'
import { createHomeFolderFilter } from './hideHomeFolder.ts'

// Vitest moves these mocks above the imports. The two keys have different endpoints, so the
// address of an item shows which client sent it.
vi.mock('../../network/services.ts', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  APP_INSIGHT_KEY: 'InstrumentationKey=1-2;IngestionEndpoint=https://insights.example/;ApplicationId=a',
  RESOURCE_TELEMETRY_CLIENT_STRING: 'InstrumentationKey=3-4;IngestionEndpoint=https://resources.example',
}))
vi.mock('node:os', async (importOriginal) => ({ ...(await importOriginal<object>()), homedir: () => '/home/alex' }))
const { pluginTelemetry } = await import('./pluginTelemetry.ts')

/** Creates a launcher with both telemetry keys, and collects the items that it sends. */
async function createLauncher({ disableTelemetry = false } = {}) {
  const { app, disposers } = createTestApp()
  const sent: any[] = []
  const fetch = vi.fn(async (address: string, { body }: { body: string }) => {
    for (const line of body.split('\n')) sent.push({ address, ...JSON.parse(line) })
    return new Response()
  })
  const parts = {
    fetch,
    logEmitter: new LogEmitter(),
    protocol: new LauncherProtocolHandler(),
    platform: { arch: 'x64' },
    env: 'raw',
    version: '1.0.0',
    build: 0,
  }
  Object.assign(app, parts)
  const settings = new ServiceStateManager(app).registerStatic(Object.assign(new Settings(), { disableTelemetry }), 'settings')
  const [launchService, eventBus] = [Object.assign(new EventEmitter(), { registerMiddleware: vi.fn() }), new EventEmitter()]
  app.registry
    .register(kClientToken, 'token')
    .register(kIsNewClient, true)
    .register(kFlights, BUILTIN_FLIGHTS)
    .register(LaunchService, launchService as never)
    .register(kResourceContext, { eventBus } as never)
  // Not awaited here: the plugin waits for `kSettings`, which only `start` registers. A test can
  // therefore quit while the settings are still loading.
  const starting = pluginTelemetry(app)
  const quit = async () => {
    await Promise.all(disposers.map((dispose) => dispose()))
    // Events and page views have a name and traces a message. Exceptions have neither, so they
    // appear as `ExceptionData Error`.
    return sent.map(({ data: { baseType, baseData } }) => baseData.name ?? baseData.message ?? `${baseType} ${baseData.exceptions?.[0].typeName}`)
  }
  return { app, settings, sent, launchService, eventBus, quit, start: async () => (app.registry.register(kSettings, settings), await starting) }
}

const game = {
  pid: 7,
  operationId: 'launch',
  minecraft: '1.20',
  version: '1.20-forge',
  gameDirectory: '/home/alex/games',
  user: { username: 'alex@example.com' },
}

test('the maker learns how the launcher is used, and not by whom', async () => {
  const { app, sent, launchService, eventBus, quit, start } = await createLauncher()
  expect(sent).toEqual([])
  await start()
  launchService.emit('launch-performance', { id: 'launch', name: 'parse-version', duration: 5, success: true })
  launchService.emit('minecraft-start', game)
  launchService.emit('minecraft-exit', { ...game, code: 1, crashReport: 'broken' })
  eventBus.emit('resourceParsed', 'abc', 'mods', { fabric: [{ id: 'one', version: '1' }], resourcepack: {} })
  // Without any known value, this update must not lead to a record, so the expected names contain
  // none for it.
  eventBus.emit('resourceUpdate', [{ hash: 'abc', metadata: { modrinth: null } }])
  const cause = new TypeError('no /home/alex/games/mod.jar')
  // The payload must not be sent at all, while `path` is sent with the home folder replaced by
  // `~`.
  app.logEmitter.record('failure', 'main', 'Mods', Object.assign(new Error('failed', { cause }), { payload: ['password'], path: '/home/alex' }))
  // A `NetworkException` is an `Exception`, so it must not be reported: only one exception is
  // among the expected names.
  app.logEmitter.record('failure', 'main', 'Mods', new NetworkException({ type: 'networkException', code: NetworkExceptionCode.TIMED_OUT }))
  const item = { time: 'now', sampleRate: 100, tags: {}, data: { baseType: 'PageViewData', baseData: { name: '/mods' } } }
  expect(await app.protocol.handle({ url: 'http://launcher/telemetry/v2.1/track', body: JSON.stringify(item) })).toMatchObject({ status: 200 })

  // Compared as text, so the keys have to stand in the order that `getPayload` gives them. The
  // undefined `name` and the empty `resourcepack` are absent.
  const resource = JSON.stringify({ sha1: 'abc', domain: 'mods', fabric: [{ modId: 'one', version: '1' }] })
  const names = ['app-start', 'parse-version', 'minecraft-start', 'minecraft-exit', 'ExceptionData Error', '/mods', 'app-stop', resource]
  // Both lists are sorted, because the two clients send independently and their order does not
  // matter.
  expect((await quit()).sort()).toEqual(names.sort())
  // The name `alex` occurs in the home folder, the game folder and the user name, so one search
  // covers all three.
  expect(JSON.stringify(sent)).not.toMatch(/alex|password/)
  const find = (name: string) => sent.find(({ data }) => data.baseData.name === name)
  // The key `1-2` stays as it is in `iKey`, but loses its dash in the item's name. Property values
  // arrive as text, so the pid 7 becomes `'7'`.
  expect(find('minecraft-start')).toMatchObject({
    address: 'https://insights.example/v2.1/track',
    name: 'Microsoft.ApplicationInsights.12.Event',
    iKey: '1-2',
    tags: { 'ai.user.id': 'token', 'ai.operation.id': 'launch', 'ai.operation.parentId': 'root' },
    data: { baseData: { properties: { pid: '7', operationId: 'launch', minecraft: '1.20', version: '1.20-forge' } } },
  })
  expect(sent.find(({ data }) => data.baseType === 'ExceptionData').data.baseData).toMatchObject({
    exceptions: [{ message: 'failed' }, { typeName: 'TypeError', message: 'no ~/games/mod.jar' }],
    properties: { path: '~' },
  })
})

test('nothing leaves the launcher of a user who objects, not even what waits', async () => {
  const silent = await createLauncher({ disableTelemetry: true })
  await silent.start()
  silent.launchService.emit('minecraft-start', game)
  expect(await silent.quit()).toEqual([])
  const changed = await createLauncher()
  await changed.start()
  // At this point `app-start` is already waiting. Turning telemetry off must drop it, and
  // `app-stop` must not be sent either.
  changed.settings.disableTelemetrySet(true)
  expect(await changed.quit()).toEqual([])
  // This launcher exits before its settings are loaded.
  expect(await (await createLauncher()).quit()).toEqual([])
})

test('a full disk is told to the user and once to the maker, and what follows from it to nobody', async () => {
  const { app, settings, quit, start } = await createLauncher()
  await start()
  // This error has no `ENOSPC` code; `ErrorDiagnose` recognizes it by its message alone.
  const diskError = Object.assign(new Error('disk I/O error'), { code: 'ERR_SQLITE_ERROR', errcode: 778 })
  // The code is only on the inner error, so the search through `errors` is tested as well.
  const full = () => new AggregateError([Object.assign(new Error('full'), { errno: -28, code: 'ENOSPC' })], 'no download')
  // The first disk error is reported, as nothing points to a full disk yet. The first `full()` is
  // reported and sets the warning. The second one is known by then, and the last disk error counts
  // as its result, so two reports remain.
  for (const error of [diskError, full(), full(), diskError]) app.logEmitter.record('failure', 'main', 'App', error)
  expect(settings.diskFullError).toBe(true)
  const reported = (await quit()).filter((name) => name.startsWith('Exception'))
  expect(reported.sort()).toEqual(['ExceptionData AggregateError', 'ExceptionData Error'])
})

test('what cannot be sent waits, and a long text goes in pieces', async () => {
  const bodies: string[] = []
  // Resolves to undefined instead of a response, which the client has to treat as a failed request
  // and keep its items.
  const fetch = vi.fn(async (_address: string, { body }: { body: string }) => void bodies.push(body))
  const client = new TelemetryClient({ connectionString: '', fetch: fetch as never })
  client.allow(true)
  client.trackTrace('x'.repeat(70_000))
  await client.flush()
  fetch.mockImplementation(async (_address, { body }) => (bodies.push(body), new Response() as never))
  await client.flush()
  // Nothing is left to send after the successful flush, so this one must not add a third body.
  await client.flush()
  expect(bodies).toHaveLength(2)
  const chunks = bodies[1].split('\n').map((line) => JSON.parse(line).data.baseData)
  // The text is cut at 32768 characters: 70000 - 2 × 32768 = 4464 remain for the third piece.
  expect(chunks.map(({ message, properties }) => [message.length, properties.chunkId, properties.totalChunks])).toEqual([
    [32768, '1', '3'],
    [32768, '2', '3'],
    [4464, '3', '3'],
  ])
})

test('a long stack loses its middle', () => {
  const line = (length: number) => `    at run (${'f'.repeat(length)}:10:5)`
  // The line with the message is not a frame, so the first call gets level 0.
  expect(parseStack(`Error: x\n${line(4)}`)).toEqual([
    { level: 0, method: 'run', assembly: line(4).trim(), fileName: 'ffff', line: 10, sizeInBytes: 3 + 4 + line(4).trim().length + 58 + 3 },
  ])
  const levels = (count: number, length: number) => parseStack(Array(count).fill(line(length)).join('\n'))!.map(({ level }) => level)
  // By the sum above, a frame with a file name of 3000 characters has 3 + 3000 + 3014 + 58 + 3 =
  // 6078 bytes, and nine have 54702. That is too much, so only the outermost two stay.
  expect(levels(9, 3000)).toEqual([0, 8])
  // Here even the first and last frame are too large together, so none is kept.
  expect(levels(3, 9000)).toEqual([])
  expect(levels(9, 30)).toHaveLength(9)
})

test('the home folder is hidden in every form of a path', () => {
  // `pathToFileURL` follows the rules of the current platform, so the path has to fit it. The `ü`
  // is encoded in the address, where the plain path would not be found.
  const [home, address] = isWindows ? ['C:\\jürgen', 'file:///C:/j%C3%BCrgen'] : ['/home/jürgen', 'file:///home/j%C3%BCrgen']
  expect(createHomeFolderFilter(home)(`${home}/a ${address}/b`)).toBe('~/a file://~/b')
  // This path works on other platforms too, since its three spellings come from replacing
  // characters alone. The last one has doubled backslashes, as in JSON.
  expect(createHomeFolderFilter('C:\\Users\\alex')('C:\\Users\\alex\\a C:/Users/alex/b "C:\\\\Users\\\\alex\\\\c"')).toBe('~\\a ~/b "~\\\\c"')
})
