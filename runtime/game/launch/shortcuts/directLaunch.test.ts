/*
 * Follows a shortcut's request from the command line to the launch service. The parser is checked
 * with a table, and directLaunch runs against one set of fake services. Its steps share those
 * fakes and the instance, so their order matters: a first start succeeds, a second is skipped, and
 * later ones fail for one changed reason each.
 */
import { expect, test, vi } from 'vitest'
import { EMPTY_USER } from '#shared/accounts/UserProfile'
import { UserException } from '#shared/exceptions/Exception'
import { createTemplate } from '#shared/instances/Instance'
import { Settings } from '#shared/state/Settings'
import { EMPTY_VERSION } from '#shared/versions/VersionHeader'
import { createTestApp } from '#tests/support/createTestApp'
import { kSettings } from '../../../core/registry/keys.ts'
import { kFindService, type FindService } from '../../../core/services/findService.ts'
import { directLaunch } from './directLaunch.ts'
import { getLaunchArguments } from './pluginDirectLaunch.ts'

test('only a whole request is taken from the command line', () => {
  // The search starts after the program's name, so a leading "launch" is no request, and a second
  // "launch" is taken as the user id. An empty user id is accepted, but an empty path is not.
  const cases: [args: string[], found: string[]][] = [
    [
      ['node', 'main.js', 'launch', 'me', '/games/one'],
      ['me', '/games/one'],
    ],
    [
      ['launcher', 'launch', 'launch', '/games/one', 'more'],
      ['launch', '/games/one'],
    ],
    [['launcher', 'launch', 'me'], []],
    [
      ['launcher', 'launch', '', '/games/one'],
      ['', '/games/one'],
    ],
    [['launcher', 'launch', 'me', ''], []],
    [['launch', 'me', '/games/one'], []],
    [['launcher', 'tarq://launcher'], []],
  ]
  for (const [args, found] of cases) expect(getLaunchArguments(args), args.join(' ')).toEqual(found)
})

test('an instance starts with its version, a fitting Java and the global settings', async () => {
  const instance = { ...createTemplate(), path: '/games/one', runtime: { minecraft: '1.20.1', fabricLoader: '0.15.0' } }
  const user = { ...EMPTY_USER, id: 'me', username: 'Alex', authority: 'x://microsoft' }
  const java = (majorVersion: number) => ({ path: `/java/${majorVersion}`, version: '', majorVersion, valid: true })
  const launch = vi.fn()
  // The registered finder returns this one object for every key, so it plays all the services at
  // once.
  const services = {
    getUserState: async () => ({ users: { me: user } }),
    refreshUser: vi.fn(async (_id: string) => {}),
    getSharedInstancesState: async () => ({ all: { '/games/one': instance } }),
    getLocalVersions: async () => ({
      local: [
        { ...EMPTY_VERSION, id: '1.20.1', minecraft: '1.20.1' },
        { ...EMPTY_VERSION, id: 'fabric', minecraft: '1.20.1', fabric: '0.15.0' },
      ],
    }),
    resolveLocalVersion: async (id: string) => ({ id, javaVersion: { component: 'java-runtime-gamma', majorVersion: 17 } }),
    // Java 21 comes first, so expecting 17 below shows that the choice does not simply take the
    // first entry.
    getJavaState: async () => ({ all: [java(21), java(17)] }),
    resolveJava: async () => undefined,
    // One missing asset is enough to make directLaunch call the installation before the launch.
    diagnoseAssets: async () => ({ assets: [{ type: 'missing' }] }),
    installAssetsForVersion: vi.fn(async () => {}),
    hasOpenInstall: vi.fn(async () => false),
    countMods: async () => 63,
    getGameProcesses: vi.fn(async (): Promise<object[]> => []),
    launch,
  }
  const { app } = createTestApp()
  const settings = Object.assign(new Settings(), { globalResolution: { width: 800, height: 600 }, globalMcOptions: ['--demo'], globalAssignMemory: 'auto' })
  app.registry.register(kSettings, settings as never).register(kFindService, (async () => services) as unknown as FindService)

  // No account has this id, so the first one, "me", is refreshed and used instead.
  await directLaunch(app, 'somebody else', '/games/one')
  expect(services.refreshUser).toHaveBeenCalledWith('me', { validate: true })
  expect(services.installAssetsForVersion).toHaveBeenCalledWith('fabric')
  expect(launch).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({
      version: 'fabric',
      gameDirectory: '/games/one',
      java: '/java/17',
      user,
      mcOptions: ['--demo'],
      minMemory: 3584,
      resolution: { width: 800, height: 600 },
    }),
  )

  // A client with the same folder and the same selected profile is already running, so
  // directLaunch returns early and the launch count stays at one.
  services.getGameProcesses.mockResolvedValueOnce([{ side: 'client', options: { gameDirectory: '/games/one', user } }])
  await directLaunch(app, 'me', '/games/one')
  expect(launch).toHaveBeenCalledOnce()

  // The instance's own Java path stays in the request although resolveJava finds nothing. The
  // failed refresh is just logged, as it does not mean that the sign-in is over.
  instance.java = '/java/gone'
  services.refreshUser.mockRejectedValueOnce(new Error('There is no network'))
  await directLaunch(app, 'me', '/games/one')
  expect(launch).toHaveBeenLastCalledWith(expect.objectContaining({ java: '/java/gone' }))

  // Unlike the network error, an expired token stops the start, and the error names the account.
  // Each rejection holds for one call, so the next start refreshes normally.
  services.refreshUser.mockRejectedValueOnce(new UserException({ type: 'userAccessTokenExpired' }))
  await expect(directLaunch(app, 'me', '/games/one')).rejects.toMatchObject({ reason: 'shortcutWithEndedSignIn', account: 'Alex' })
  services.installAssetsForVersion.mockRejectedValueOnce(new Error('Cancelled'))
  await expect(directLaunch(app, 'me', '/games/one')).rejects.toMatchObject({ name: 'DirectLaunchError', reason: 'shortcutWithoutFiles' })

  const failure = (message: string) => ({ name: 'DirectLaunchError', message })
  await expect(directLaunch(app, 'me', '/games/two')).rejects.toMatchObject(failure('Instance not found'))
  // An open install ends the start before the version is looked up, with the same reason as a
  // failed installation of assets.
  services.hasOpenInstall.mockResolvedValueOnce(true)
  await expect(directLaunch(app, 'me', '/games/one')).rejects.toMatchObject({ name: 'DirectLaunchError', reason: 'shortcutWithoutFiles' })
  // This changes the shared instance for good, so it comes last. Neither local version is for 1.0.
  instance.runtime.minecraft = '1.0'
  await expect(directLaunch(app, 'me', '/games/one')).rejects.toMatchObject(failure('Version not found'))
})
