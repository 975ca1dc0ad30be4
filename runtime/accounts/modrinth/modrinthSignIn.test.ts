/*
 * Plays the Modrinth sign-in from end to end: the launcher's real callback server and account code
 * run against a simulated Modrinth, and a mock records the page instead of opening a browser. The
 * tests share one account, one secret store and one server, and the second relies on the token
 * that the first has left.
 */
import { fetch as fetchDirectly } from 'undici'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { serveMarkets } from '#tests/world/markets/serveMarkets'
import { World } from '#tests/world/World'
import { LauncherProtocolHandler } from '../../core/protocol/LauncherProtocolHandler.ts'
import { createLocalServer, listen } from '../../core/protocol/localServer.ts'
import { createFetch } from '../../network/createFetch.ts'
import { kModrinthAccount } from './ModrinthAccount.ts'
import { pluginModrinthAccess } from './pluginModrinthAccess.ts'

vi.mock('../../network/services.ts', async (load) => ({
  ...(await load<object>()),
  MODRINTH_CLIENT_ID: 'launcher-id',
  MODRINTH_CLIENT_SECRET: 'launcher-secret',
}))

const world = await World.start()
const { dispatcher } = world
const { modrinth } = serveMarkets(world)
const protocol = new LauncherProtocolHandler()
const server = createLocalServer(protocol)
const serverPort = listen(server, 0, (port) => port + 1)
/**
 * Outlives each app made by `start`, so that a second one finds the token stored by the first, as
 * after a restart.
 */
const secrets = new Map<string, string>()
const openInBrowser = vi.fn(async (_url: string) => true)
const scopes = ['USER_READ', 'COLLECTION_READ']

afterAll(async () => {
  server.close()
  await world.close()
})

const start = async () => {
  const { app } = createTestApp()
  Object.assign(app, { protocol, serverPort, fetch: createFetch(dispatcher, 'launcher'), shell: { openInBrowser } })
  Object.assign(app.controller, { requireFocus: vi.fn(), getLoginSuccessHTML: () => 'Welcome', getOldSignInText: () => 'Too late' })
  Object.assign(app, {
    secretStorage: { get: async () => secrets.get('token'), put: async (_s: string, _a: string, value: string) => secrets.set('token', value) },
  })
  pluginModrinthAccess(app)
  return app.registry.get(kModrinthAccount)
}
const account = await start()

beforeEach(() => void openInBrowser.mockClear())

/** Agrees on the page that the launcher has opened, like a user in the browser. */
async function agree(change = (url: URL) => url) {
  await vi.waitFor(() => expect(openInBrowser).toHaveBeenCalled())
  // The redirect is not followed, so that `change` can alter the callback URL before it is
  // requested.
  const page = await fetchDirectly(openInBrowser.mock.lastCall![0], { dispatcher, redirect: 'manual' })
  const answer = await fetchDirectly(change(new URL(page.headers.get('location')!)))
  return [answer.status, await answer.text()]
}

test('the user signs in through the browser, and still is signed in at the next start', async () => {
  const signIn = account.loginModrinth(scopes)
  // Any web page can send a browser to this URL.
  const forged = agree((url) => (url.searchParams.set('state', 'forged'), url))
  expect(await forged).toEqual([410, 'Too late'])
  // The forged answer has not ended the sign-in, so the same page still works.
  expect(await agree()).toEqual([200, 'Welcome'])
  await signIn
  const token = await account.getModrinthAccessToken()
  expect([...modrinth.account.tokens]).toEqual([token])

  // The token is still valid, so this returns without opening a page and the count stays at 1.
  await account.loginModrinth(scopes)
  expect(openInBrowser).toHaveBeenCalledTimes(1)
  const next = await start()
  expect(await next.getModrinthAccessToken()).toBe(token)
  // Moves only `Date` ahead, by 3601 seconds, which is what the expiry check reads. Real timers
  // keep running.
  vi.useFakeTimers({ now: Date.now() + 3_601_000, toFake: ['Date'] })
  expect(await next.getModrinthAccessToken()).toBe(false)
  vi.useRealTimers()
})

test('a refusal ends the sign-in with its reason, and a new sign-in takes the place of one that nobody finished', async () => {
  const forgotten = account.loginModrinth(scopes, true)
  // The expectation is attached before the rejection can happen, which would otherwise count as
  // unhandled.
  const left = expect(forgotten).rejects.toMatchObject({ name: 'AuthCodeTimeoutError' })
  await vi.waitFor(() => expect(openInBrowser).toHaveBeenCalled())
  // Without this, `agree` would find the forgotten page at once instead of waiting for the new
  // one.
  openInBrowser.mockClear()

  const refused = account.loginModrinth(scopes, true)
  const outcome = expect(refused).rejects.toMatchObject({ error: 'access_denied', message: '100% no' })
  // Renaming `code` leaves an answer with an error only. In the description, `+` decodes to a
  // space and the lone `%` stays, which gives "100% no".
  await agree((url) => new URL(`${url.href.replace('code=', 'was=')}&error=access_denied&error_description=100%+no`))
  await Promise.all([left, outcome])
  // A failed sign-in leaves the earlier token in place, because `loginModrinth` replaces it only
  // after a successful exchange.
  expect(await account.getModrinthAccessToken()).toBeTruthy()
})
