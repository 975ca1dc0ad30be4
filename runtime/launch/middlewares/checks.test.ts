/*
 * Runs three launch middlewares against small fake services and looks at what they throw, call or
 * change. Each test builds a middleware, feeds its hooks a request and a hand-made payload, and
 * compares the recorded calls or the exception. The payloads are partial, hence the casts.
 */
import { expect, test, vi } from 'vitest'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { JavaPathState } from '#shared/services/JavaService'
import type { FindService } from '../../services/findService.ts'
import type { LaunchPayload } from '../LaunchMiddleware.ts'
import { createAssetsCheck } from './assetsCheck.ts'
import { createJavaValidation } from './javaValidation.ts'
import { createServerExposure } from './serverExposure.ts'

/** Stands in for every service at once. */
const provide = (service: object) => (async () => service) as FindService

const request: LaunchRequest = { version: 'game', gameDirectory: '/instance', java: '/java' }

test('a Java that cannot run fails the check with the reason', async () => {
  const states = [JavaPathState.Valid, JavaPathState.Missing, JavaPathState.NoPermission]
  const { onBeforeLaunch } = createJavaValidation(provide({ validateJavaPath: async () => states.shift()! }))
  const check = async () => onBeforeLaunch(request, {} as LaunchPayload, {})
  await check()
  for (const type of ['launchInvalidJavaPath', 'launchJavaNoPermission']) {
    // The outer type is the same for both reasons; the specific one is found in the cause.
    await expect(check()).rejects.toMatchObject({
      exception: { type: 'launchNoProperJava', javaPath: '/java' },
      cause: { exception: { type } },
    })
  }
})

test('missing files are installed, damaged ones only together with them', async () => {
  const library = (name: string) => ({ name, path: `${name}.jar`, download: { path: `${name}.jar` } })
  const issue = (type: string, name = '') => ({ type, library: library(name) })
  // The first case fetches both kinds of file. In the second a corrupted jar is left alone, and in
  // the third nothing is fetched though both are missing, because the request skips the check.
  const cases = [
    {
      jar: 'missing',
      libraries: [issue('missing', 'a'), issue('corrupted', 'b')],
      installs: ['jar game client', 'libraries a,b'],
    },
    { jar: 'corrupted', libraries: [issue('corrupted', 'b')], installs: [] },
    { jar: 'missing', libraries: [issue('missing', 'a')], installs: [], skipAssetsCheck: true },
  ]
  for (const { jar, libraries, installs, ...more } of cases) {
    const done: string[] = []
    const { onBeforeLaunch } = createAssetsCheck(
      provide({
        diagnoseJar: async () => issue(jar),
        diagnoseLibraries: async () => libraries,
        installMinecraftJar: async (id: string, side: string) => done.push(`jar ${id} ${side}`),
        // The template joins the names by commas, so two libraries give 'libraries a,b'.
        installLibraries: async (all: { name: string }[]) => done.push(`libraries ${all.map(({ name }) => name)}`),
      }),
    )
    // Built anew for each case, because the middleware writes the path into it and a later case
    // would find it filled already.
    const version = { id: 'game', libraries: [{ ...library('a'), download: { path: '' } }] }
    const payload = { side: 'client', version } as LaunchPayload
    await onBeforeLaunch({ ...request, side: 'client', ...more }, payload, {})
    expect(done).toEqual(installs)
    expect(payload.version.libraries[0].download.path).toBe('a.jar')

    // The launch with this payload runs the disk check again and may add to done, so it has to
    // come after the comparison above.
    const nameless = {
      side: 'client',
      version: { id: 'game', libraries: [{ path: '', download: { path: '' } }] },
    } as LaunchPayload
    await expect(async () => onBeforeLaunch(request, nameless, {})).rejects.toMatchObject({
      exception: { type: 'launchBadVersion' },
    })
  }
})

test('a server is open to peers while it runs', async () => {
  const peers = { exposePort: vi.fn(), unexposePort: vi.fn() }
  const { onBeforeLaunch, onAfterLaunch } = createServerExposure(async () => peers)
  const server = (minecraftVersion: string) => ({ side: 'server', version: { minecraftVersion } }) as LaunchPayload
  await onBeforeLaunch(request, server('1.12.2'), {})
  await onBeforeLaunch(request, server('99.1'), {})
  await onBeforeLaunch(request, { side: 'client' } as LaunchPayload, {})
  // Both server versions use port 25565 and differ in the second value, 340 for 1.12.2 and 765 for
  // 99.1. The client launch leaves no call.
  expect(peers.exposePort.mock.calls).toEqual([
    [25565, 340],
    [25565, 765],
  ])
  await onAfterLaunch!({} as never, server('1.12.2'), {})
  expect(peers.unexposePort).toHaveBeenCalledExactlyOnceWith(25565)
})
