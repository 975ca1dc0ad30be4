import { expect, test, vi } from 'vitest'
import { createServiceChannels } from '#bridge/client/createServiceChannels'
import { createTestApp } from '#tests/support/createTestApp'
import type { LauncherApp } from '../LauncherApp.ts'
import { Inject } from '../registry/Inject.ts'
import { LauncherAppKey } from '../registry/keys.ts'
import { AbstractService } from './AbstractService.ts'
import { ExposeServiceKey } from './ExposeServiceKey.ts'
import { pluginServicesHandler } from './pluginServicesHandler.ts'

abstract class LoginService extends AbstractService {
  async logout() {
    return 'bye'
  }
}

@ExposeServiceKey('UserServiceKey')
class UserService extends LoginService {
  readonly users = ['steve']
  builds = 0

  constructor(@Inject(LauncherAppKey) app: LauncherApp) {
    super(app, async () => {
      throw new Error('no database')
    })
  }

  async login(user: string, _password: string) {
    if (user === 'text') throw 'only a text'
    if (user === 'reset') throw Object.assign(new Error('socket'), { errno: -104, code: 'ECONNRESET', syscall: 'read' })
    if (user !== 'steve') throw Object.assign(new RangeError(`Unknown user ${user}`), { user })
    return { user, token: undefined }
  }
}

class HiddenService extends AbstractService {}

function start() {
  const { app, logger, openWindow } = createTestApp()
  pluginServicesHandler([UserService, HiddenService])(app, app.builtinAppManifest)
  const ends = vi.fn()
  app.on('service-call-end', ends)
  const channels = createServiceChannels(openWindow().connection)
  return { logger, ends, user: channels.open<any, any>('UserServiceKey'), other: channels.open<any, any>('UserService') }
}

test('a page calls what a service declares; the call that builds a service fails with its start', async () => {
  const { user, ends } = start()
  await expect(user.call('login', 'steve', 'secret')).rejects.toMatchObject({ message: 'no database' })
  expect(await user.call('login', 'steve', 'secret')).toStrictEqual({ user: 'steve', token: undefined })
  expect(await user.call('logout')).toBe('bye')
  expect(ends.mock.calls).toEqual([
    ['UserServiceKey', 'login', expect.any(Number), true],
    ['UserServiceKey', 'logout', expect.any(Number), true],
  ])
})

test('nothing else can be called', async () => {
  const { user, other } = start()
  await expect(other.call('login')).rejects.toMatchObject({ name: 'ServiceNotFoundError' })
  await user.call('logout').catch(() => {})
  for (const method of ['missing', 'users', 'emit', 'initialize', 'log', 'constructor', 'toString', '__proto__', 'removeAllListeners']) {
    await expect(user.call(method), method).rejects.toMatchObject({ name: 'ServiceMethodNotFoundError', method })
  }
})

test('a failure reaches the caller with the arguments, which no log holds', async () => {
  const { user, logger } = start()
  await user.call('logout').catch(() => {})
  await expect(user.call('login', 'alex', 'secret')).rejects.toMatchObject({
    name: 'RangeError',
    message: 'Unknown user alex',
    user: 'alex',
    serviceMethod: 'login',
    payload: ['alex', 'secret'],
  })
  await expect(user.call('login', 'https://alex:hidden@a.org', '')).rejects.toMatchObject({ message: 'Unknown user https://***@a.org' })
  await expect(user.call('login', 'text', 'secret')).rejects.toMatchObject({ message: 'only a text' })
  expect(logger.error).toHaveBeenLastCalledWith(expect.objectContaining({ name: 'ServiceUnknownError' }), 'UserServiceKey')
  await expect(user.call('login', 'reset', 'secret')).rejects.toMatchObject({
    exception: { type: 'networkException', code: 'CONNECTION_RESET' },
  })
  const logged = [...logger.log.mock.calls, ...logger.warn.mock.calls, ...logger.error.mock.calls]
  expect(JSON.stringify(logged, (_key, value) => (value instanceof Error ? { ...value, message: value.message } : value))).not.toContain('secret')
})
