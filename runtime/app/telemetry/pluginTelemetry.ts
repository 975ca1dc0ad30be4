/*
 * Connects the launcher's events to two optional telemetry clients, one for errors and usage and
 * one for mod metadata and game runs. Failures from the log pass through `ErrorDiagnose` first,
 * which works even without a client. Both clients mask their texts, share one set of tags and
 * follow the user's setting until the exit, when a disposer adds a last event and flushes them.
 * `pluginTelemetry` waits until the settings are registered, so an exit before that sends nothing.
 * Items from the launcher's pages join the first client through a protocol handler.
 */
import { randomUUID } from 'node:crypto'
import { Exception } from '#shared/exceptions/Exception'
import type { GameExit, GameStart, LaunchServiceEvents } from '#shared/services/LaunchService'
import { createExceptionDetails, handleException } from '#shared/telemetry/exceptionDetails'
import { TelemetryClient, type TelemetryItem } from '#shared/telemetry/TelemetryClient'
import { UserService } from '../../accounts/UserService.ts'
import { getPublicFields } from '../../core/errors/getPublicFields.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { maskSecrets } from '../../core/logs/maskSecrets.ts'
import { kClientToken, kIsNewClient } from '../../core/registry/clientToken.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { APP_INSIGHT_KEY, RESOURCE_TELEMETRY_CLIENT_STRING } from '../../network/services.ts'
import { PeerService } from '../../peers/PeerService.ts'
import { kResourceContext } from '../../resources/ResourceContext.ts'
import { ErrorDiagnose } from './ErrorDiagnose.ts'
import { createHomeFolderFilter } from './hideHomeFolder.ts'
import { getPayload, setupResourceTelemetryClient } from './setupResourceTelemetryClient.ts'

/** Timeout for sending the last telemetry before the launcher exits, in ms. */
const FLUSH_TIMEOUT = 3000

/**
 * Application Insights defines these keys, so their spelling must not change. Items of one launch
 * are tied together by the same operation id.
 */
const OPERATION_ID = 'ai.operation.id'
const OPERATION_NAME = 'ai.operation.name'
const OPERATION_PARENT = 'ai.operation.parentId'

/** Errors that occur so often that only a third of them is sent. */
const FREQUENT_ERRORS = ['UpdateMetadataError', 'NodeInternalError']

/** Reports errors and the use of the launcher to its makers, unless the user has disabled telemetry or this build has no key. */
export async function pluginTelemetry(app: LauncherApp) {
  const client = APP_INSIGHT_KEY ? createClient(app, APP_INSIGHT_KEY) : undefined
  const resources = RESOURCE_TELEMETRY_CLIENT_STRING ? createClient(app, RESOURCE_TELEMETRY_CLIENT_STRING) : undefined
  const settings = await app.registry.get(kSettings)

  const diagnose = new ErrorDiagnose(settings)
  // Registered before the check for clients below, because `processError` also turns on the
  // warning about a full disk, which the user needs without telemetry too.
  app.logEmitter.on('failure', (_destination, tag, error) => {
    const isExpected = diagnose.processError(error)
    if (client && !isExpected && !(error instanceof Exception)) reportError(client, error, tag)
  })
  if (!client && !resources) return

  const tags = await createTags(app)
  for (const each of [client, resources]) {
    if (!each) continue
    each.tags = tags
    // Reads the setting at each call, so both events can share it. The direct call below applies
    // the value loaded at the start, which is not a change.
    const follow = () => each.allow(!settings.disableTelemetry)
    settings.subscribe('disableTelemetrySet', follow)
    settings.subscribe('config', follow)
    follow()
  }
  // `app-stop` is added before the flush so that it leaves with the last batch. Both flushes share
  // one signal, so the 3000 ms count for them together.
  app.registryDisposer(() => {
    client?.trackEvent('app-stop')
    const signal = AbortSignal.timeout(FLUSH_TIMEOUT)
    return Promise.all([client?.flush(signal), resources?.flush(signal)])
  })
  if (client) {
    client.trackEvent('app-start', { properties: { isNewClient: await app.registry.get(kIsNewClient) } })
    followUsage(app, client)
  }
  if (resources) await setupResourceTelemetryClient(resources, app)
}

/**
 * Runs once per start, so both clients report the same new session id. Version `1.0.0` with build
 * 0 becomes `1.0.0#0`.
 */
async function createTags(app: LauncherApp): Promise<Record<string, string>> {
  return {
    'ai.session.id': randomUUID(),
    'ai.user.id': await app.registry.get(kClientToken),
    'ai.application.ver': `${app.version}#${app.build}`,
    [OPERATION_PARENT]: 'root',
    'ai.device.model': app.platform.arch,
    'ai.cloud.role': app.env,
    'ai.internal.sdkVersion': getSdkVersion(),
  }
}

/**
 * Node `1` and V8 `2` without a `napi` entry give `node:1;v8:2;`.
 */
function getSdkVersion({ node, v8, napi }: Partial<Record<string, string>> = process.versions): string {
  return Object.entries({ node, v8, napi })
    .map(([name, version]) => (version ? `${name}:${version};` : ''))
    .join('')
}

function createClient(app: LauncherApp, connectionString: string): TelemetryClient {
  const hideHomeFolder = createHomeFolderFilter()
  const mask = (text: string) => hideHomeFolder(maskSecrets(text))
  return new TelemetryClient({ connectionString, fetch: (...request) => app.fetch(...request), mask })
}

function followUsage(app: LauncherApp, client: TelemetryClient) {
  takeItemsOfPages(app, client)

  // The services are not awaited: each is only created when it is needed, which may never happen.
  void app.registry.get(LaunchService).then((service) => followLaunches(service, client))
  void app.registry
    .get(UserService)
    .then((service) => service.on('user-login', (authService: string) => client.trackEvent('user-login', { properties: { authService } })))
  void app.registry.get(PeerService).then(({ state }) => {
    state.subscribe('connectionAdd', () => client.trackEvent('peer-connection-add'))
    state.subscribe('connectionStateChange', ({ connectionState }) => {
      if (connectionState === 'connected') client.trackEvent('peer-connection-connected')
    })
  })
  void app.registry
    .get(kResourceContext)
    .then(({ eventBus }) =>
      eventBus.on('resourceUpdateMetadataError', (update, error) =>
        reportError(client, error, 'root', getPayload(update.hash, update.metadata ?? {}, update.metadata?.name)),
      ),
    )
}

function followLaunches(service: LaunchService, client: TelemetryClient) {
  const on = <Name extends keyof LaunchServiceEvents>(name: Name, listener: (...args: LaunchServiceEvents[Name]) => void) =>
    service.on(name, listener as (...args: unknown[]) => void)

  // Only these fields of a started game are sent: others contain the player's name and folders.
  on('minecraft-start', ({ pid, operationId = '', minecraft, version }: GameStart) =>
    client.trackEvent('minecraft-start', { properties: { pid, operationId, minecraft, version }, tags: { [OPERATION_ID]: operationId } }),
  )
  on('minecraft-exit', ({ code, signal, crashReport, operationId = '' }: GameExit) => {
    // A normal end needs no details. For code 1 with a crash report, `crashed: true` is sent, but
    // not the text of the report.
    if (code === 0) return client.trackEvent('minecraft-exit')
    client.trackEvent('minecraft-exit', { properties: { code, signal, crashed: !!crashReport }, tags: { [OPERATION_ID]: operationId } })
  })
  // A step named `parse-version` becomes an event of that name with its duration, and the listener
  // below makes `parse-version-pre` of the same name. The shared id ties both to their launch.
  on('launch-performance', ({ id, name, duration }) =>
    client.trackEvent(name, { measurements: { duration }, tags: { [OPERATION_ID]: id, [OPERATION_NAME]: name } }),
  )
  on('launch-performance-pre', ({ id, name }) => client.trackEvent(`${name}-pre`, { tags: { [OPERATION_ID]: id, [OPERATION_NAME]: name } }))
}

function reportError(client: TelemetryClient, error: Error, tag: string, more?: object) {
  // The first entry describes the error itself. `handleException` then extends this same list,
  // which is how a cause becomes the second exception sent.
  const details = [createExceptionDetails(error.message, error.name, error.stack)]
  handleException(details, error)
  client.trackException(details, 3, {
    properties: { ...getPublicFields(error), ...more },
    tags: { [OPERATION_PARENT]: tag },
    sampleRate: FREQUENT_ERRORS.includes(error.name) ? 33 : 100,
  })
}

/** Pages send their telemetry through the main process, as only it knows the key and removes private data. */
function takeItemsOfPages(app: LauncherApp, client: TelemetryClient) {
  app.protocol.registerHandler('http', ({ request: { url, body }, response }) => {
    if (url.host !== 'launcher' || url.pathname !== '/telemetry/v2.1/track') return
    // The body has one JSON item per line. All lines are parsed before the first is added, so a
    // malformed one throws and none of the batch is taken.
    const items: TelemetryItem[] = String(body)
      .split('\n')
      .map((line) => JSON.parse(line))
    // Only these four fields are taken over; others that a page sends, such as a key, are dropped.
    for (const { time, sampleRate, tags, data } of items) client.add({ time, sampleRate, tags, data })
    response.status = 200
  })
}
