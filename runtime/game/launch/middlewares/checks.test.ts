/*
 * Calls the hooks of the launch middlewares directly, with plain objects in place of the services,
 * and compares what those services were asked to do. The asset checks use real files in temporary
 * folders, as they depend on which files exist and whether the jar opens as an archive. The last
 * test also covers servers that were already running, whose end arrives as an event and not
 * through a hook.
 */
import { EventEmitter } from 'node:events'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { JavaPathState } from '#shared/services/JavaService'
import type { GameProcess } from '#shared/services/LaunchService'
import type { ResolvedServerVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { createTestFolder } from '#tests/support/folders'
import type { FindService } from '../../../core/services/findService.ts'
import type { LaunchPayload } from '../LaunchMiddleware.ts'
import { createAssetsCheck } from './assetsCheck.ts'
import { createJavaValidation } from './javaValidation.ts'
import { createServerExposure, exposeRunningServers } from './serverExposure.ts'

/**
 * Answers every service key with the same object, so one object can hold the methods of the
 * diagnose and the install service together.
 */
const provide = (service: object) => (async () => service) as FindService

/** A valid archive in place of the game's jar. Its digest differs from the published one. */
const EMPTY_ARCHIVE = `PK\x05\x06${'\0'.repeat(18)}`

const request: LaunchRequest = { version: 'game', gameDirectory: '/instance', java: '/java' }

test('a Java that cannot run fails the check with the reason', async () => {
  // Each check takes the next state from the front, so the order here must match the order of the
  // checks below.
  const states = [JavaPathState.Valid, JavaPathState.Missing, JavaPathState.NoPermission]
  const { onBeforeLaunch } = createJavaValidation(provide({ validateJavaPath: async () => states.shift()! }))
  const check = async () => onBeforeLaunch(request, {} as LaunchPayload, {})
  await check()
  for (const type of ['launchInvalidJavaPath', 'launchJavaNoPermission']) {
    // The outer exception is the same for both states. Only its cause tells a missing file from
    // one that may not be run.
    await expect(check()).rejects.toMatchObject({
      exception: { type: 'launchNoProperJava', javaPath: '/java' },
      cause: { exception: { type } },
    })
  }
})

test('every Java is looked at again after a bad end', async () => {
  const refreshLocalJava = vi.fn()
  const { onAfterLaunch } = createJavaValidation(provide({ refreshLocalJava }))
  // Exit code 0 must not refresh anything, so the two ends together give one call.
  for (const code of [0, 1]) await onAfterLaunch!({ code, signal: null, crashReport: '', crashReportLocation: '' }, {} as LaunchPayload, {})
  expect(refreshLocalJava).toHaveBeenCalledTimes(1)
})

test('missing files are installed, damaged ones only together with them or after a bad end', async () => {
  const library = (name: string) => ({ name, path: `${name}.jar`, download: { path: `${name}.jar` } })
  const broken = ['libraries a,b', 'assets game']
  // `there` names the files that exist before the launch, and `installs` what both hooks together
  // should install. In the first case, the jar and library `a` are missing. The jar is installed
  // by itself, while the missing library starts a repair of everything the diagnosis reports.
  const cases = [
    { there: ['b', 'log'], installs: ['jar game client', ...broken] },
    { there: ['a', 'b', 'jar'], installs: broken },
    { there: ['a', 'b', 'jar', 'log'], installs: [] },
    { there: ['a', 'b', 'jar', 'log'], code: 1, installs: ['jar game client', ...broken] },
    { there: ['a', 'b', 'jar', 'log'], content: EMPTY_ARCHIVE, code: 1, installs: broken },
    { there: [], installs: [], skipAssetsCheck: true },
  ]
  // By default, the jar contains the text "damaged", which does not open as an archive. With exit
  // code 1, it is therefore installed again, while the empty archive opens and is kept.
  for (const { there, installs, code = 0, content = 'damaged', ...more } of cases) {
    const getPath = (...parts: string[]) => join(folder, ...parts)
    const folder = createTestFolder()
    // Names that are not listed here, such as `a`, stand for libraries: `libraries/a.jar`.
    const places: Record<string, string> = { jar: 'versions/game/game.jar', log: 'assets/log_configs/log.xml' }
    for (const path of ['versions/game', 'libraries', 'assets/log_configs']) await mkdir(getPath(path), { recursive: true })
    for (const name of there) await writeFile(getPath(places[name] ?? `libraries/${name}.jar`), content)

    const done: string[] = []
    const { onBeforeLaunch, onAfterLaunch } = createAssetsCheck(
      getPath,
      provide({
        // Reports each library as damaged, even one whose file exists. That is why `libraries a,b`
        // is expected even where `b` is there.
        diagnoseLibraries: async (version: ResolvedVersion) => version.libraries.map((each) => ({ library: each })),
        // Reports a damaged asset only to a strict diagnosis, so `assets game` would be absent if
        // the repair did not ask for one.
        diagnoseAssets: async (_version: ResolvedVersion, strict: boolean) => ({ assets: strict ? ['an asset'] : [] }),
        installAssetsForVersion: async (id: string) => done.push(`assets ${id}`),
        installMinecraftJar: async (id: string, side: string) => done.push(`jar ${id} ${side}`),
        installLibraries: async (all: { name: string }[]) => done.push(`libraries ${all.map(({ name }) => name)}`),
      }),
    )
    const logging = { client: { file: { id: 'log.xml' } } }
    const payload = { side: 'client', version: { id: 'game', minecraftVersion: 'game', libraries: [library('a'), library('b')], logging } }
    await onBeforeLaunch({ ...request, side: 'client', ...more }, payload as LaunchPayload, {})
    // Runs in every case. After exit code 0 it must add nothing to `done`.
    await onAfterLaunch!({ code, signal: null, crashReport: '', crashReportLocation: '' }, payload as LaunchPayload, {})
    // Installations run at the same time, so their order is not fixed and both lists are sorted.
    expect(done.toSorted()).toEqual(installs.toSorted())
  }
})

test('a library that does not say where it lies is found by its name, or fails the check', async () => {
  const { onBeforeLaunch } = createAssetsCheck(() => '/game', provide({}))
  const check = async (path: string) => {
    // The check fills in `download.path` on this very object, so the result is read from it
    // afterwards.
    const version = { id: 'game', libraries: [{ path, download: { path: '' } }] }
    await onBeforeLaunch({ ...request, skipAssetsCheck: true }, { side: 'client', version } as LaunchPayload, {})
    return version.libraries[0].download.path
  }
  expect(await check('a.jar')).toBe('a.jar')
  await expect(check('')).rejects.toMatchObject({ exception: { type: 'launchBadVersion' } })
})

test('a server is open to peers at its own port, until it ends or could not be started', async () => {
  const peers = { exposePort: vi.fn(), unexposePort: vi.fn() }
  const properties: Record<string, string> = {}
  const { onBeforeLaunch, onAfterLaunch, onLaunchFailure } = createServerExposure(
    async () => peers,
    async () => properties,
  )
  const server = (minecraftVersion: string) => ({ side: 'server', version: { minecraftVersion } }) as LaunchPayload
  const [old, future] = [server('1.12.2'), server('99.1')]
  // The properties are still empty here, so the server gets the default port 25565. The next one
  // starts after they name 25570.
  await onBeforeLaunch(request, old, {})
  properties['server-port'] = '25570'
  await onBeforeLaunch(request, future, {})
  await onBeforeLaunch(request, { side: 'client' } as LaunchPayload, {})
  expect(peers.exposePort.mock.calls).toEqual([
    [25565, 340],
    [25570, 765],
  ])
  // The properties name 25570 by now. That 25565 is closed shows that the port from the start of
  // the server is used, not the current setting.
  await onAfterLaunch!({} as never, old, {})
  await onLaunchFailure!(future, {})
  expect(peers.unexposePort.mock.calls).toEqual([[25565], [25570]])

  // Servers that an earlier launcher has started, and that are still running.
  const processes = ['deleted', '1.12.2'].map((version, pid) => ({ pid, side: 'server', options: { ...request, version } }) as GameProcess)
  // The process ids are the indexes in the list: 0 for the deleted version and 1 for 1.12.2.
  const launch = Object.assign(new EventEmitter(), { getGameProcesses: async () => processes })
  const resolveServerVersion = async (minecraftVersion: string) => {
    if (minecraftVersion === 'deleted') throw new Error('No such version')
    return { minecraftVersion } as ResolvedServerVersion
  }
  const exposure = exposeRunningServers(
    launch,
    { resolveServerVersion },
    async () => peers,
    async () => properties,
  )
  await expect(exposure).rejects.toThrow('No such version')
  // The failure of the deleted version may be reported before the other server is exposed, so this
  // waits for it.
  await vi.waitFor(() => expect(peers.exposePort).toHaveBeenLastCalledWith(25570, 340))
  // No exposed server has this id, so the count stays at the two calls from above.
  launch.emit('minecraft-exit', { pid: 8 })
  expect(peers.unexposePort).toHaveBeenCalledTimes(2)
  launch.emit('minecraft-exit', { pid: 1 })
  expect(peers.unexposePort).toHaveBeenLastCalledWith(25570)
})
