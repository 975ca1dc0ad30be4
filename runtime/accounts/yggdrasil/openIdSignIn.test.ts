/*
 * Runs sign-ins with device codes against a simulated network, from adding a server to the secrets
 * and the `yggdrasil.json` that remain. The two long tests start a second user service on the same
 * `installation`, so it knows only what the first one stored in the folder and the secrets.
 * Disturbances apply to requests in the order in which these arrive, so the place where each is
 * set decides what it hits.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { startUserService } from '#tests/support/startUserService'
import { json } from '#tests/world/answer'
import { serveOpenId } from '#tests/world/openId'
import { World } from '#tests/world/World'
import { findDeviceEndpoint } from './YggdrasilOCIDAuthClient.ts'

// Vitest hoists this mock above the imports, so the services see the replaced list while all other
// exports stay real. `launcher-id` is also the client id that `serveOpenId` gets below.
vi.mock('../../network/services.ts', async (load) => ({
  ...(await load<object>()),
  OPENID_CLIENT_IDS: 'elsewhere.example=other, openid.example=launcher-id',
}))

test('a player signs in at a server with a code, though it wants to be asked less, requests get lost and the date is wrong, and is renewed', async () => {
  const world = await World.start()
  const failures = [Object.assign(new Error('connect ENETUNREACH'), { code: 'ENETUNREACH', errno: -101, syscall: 'connect' })]
  // `pop` empties the list, so just the first request to a path ending in `/token` fails, and it
  // never reaches the world. The microtask delivers the error after the dispatch has returned.
  const dispatcher = world.dispatcher.compose((dispatch) => (options, handler) => {
    const failure = options.path.endsWith('/token') && failures.pop()
    if (!failure) return dispatch(options, handler)
    queueMicrotask(() => handler.onResponseError!(null!, failure))
    return true
  })
  const alex = { id: '0'.repeat(32), name: 'Alex' }
  const server = await serveOpenId(world, 'launcher-id', alex)
  // 400 days in seconds, 34,560,000: times that the server writes lie far in the future for this
  // machine.
  server.clock.ahead = 400 * 24 * 60 * 60
  const installation = { appDataPath: createTestFolder(), secrets: new Map<string, string>(), dispatcher }
  const first = await startUserService(installation)
  await first.service.addYggdrasilService(server.authority)
  const [, metadata] = await first.service.getSupportedAuthorityMetadata()
  expect(metadata).toMatchObject({ authority: server.authority, flow: ['device-code', 'password'] })

  // Each has a count of 1: one question is told to slow down, another loses its connection. With
  // the failure from the dispatcher above, the launcher has to keep asking through three troubles.
  world.disturb(/\/token$/, json({ error: 'slow_down' }, 400), 1).disturb(/\/token$/, { cutAfter: 0 }, 1)
  // Not awaited yet, as the sign-in ends only after the code from the opened page has been
  // entered.
  const signingIn = first.service.login({ username: 'alex', authority: server.authority, properties: { mode: 'device' } })
  await vi.waitFor(() => expect(first.openInBrowser).toHaveBeenCalled())
  const countQuestions = () => world.requests.filter(({ url }) => url.pathname === '/token').length
  // The server's answer "slow_down" makes each pause between the launcher's questions five seconds longer.
  await expect.poll(countQuestions, { timeout: 30_000 }).toBeGreaterThan(2)
  const page = new URL(first.openInBrowser.mock.lastCall![0])
  await server.enterCode(page.searchParams.get('user_code')!)
  const user = await signingIn
  expect(user).toMatchObject({ username: 'alex', homeAccountId: 'account', selectedProfile: alex.id, profiles: { [alex.id]: alex } })
  await first.quit()

  // `find` gives a pair of name and value, and `slice(1)` leaves the value. It is kept to show
  // that the forced renewal replaces it in the store.
  const [token] = [...installation.secrets].find(([name]) => name.startsWith('tarq/'))!.slice(1)
  const second = await startUserService(installation)
  // Waits for the launcher's refresh at the start, which does not force a renewal.
  await second.service.refreshUser(user.id)
  await second.service.refreshUser(user.id, { force: true })
  expect(second.users[user.id]).toMatchObject({ profiles: user.profiles, invalidated: false })
  expect([...installation.secrets.values()]).not.toContain(token)

  // Without a count, this lasts until `calm`. The refused renewal must end in an exception and
  // open no page by itself; the later call with `silent: false` does open one.
  world.disturb(/\/token$/, json({ error: 'invalid_grant' }, 400))
  await expect(second.service.refreshUser(user.id, { force: true })).rejects.toMatchObject({ exception: { type: 'userAccessTokenExpired' } })
  expect(second.openInBrowser).not.toHaveBeenCalled()

  world.calm()
  const again = second.service.refreshUser(user.id, { silent: false })
  await vi.waitFor(() => expect(second.openInBrowser).toHaveBeenCalled())
  await server.enterCode(new URL(second.openInBrowser.mock.lastCall![0]).searchParams.get('user_code')!)
  await again
  expect(second.users[user.id]).toMatchObject({ invalidated: false })
  // All secrets of the account are removed, even if its server is no longer in the list.
  await second.service.removeYggdrasilService(server.authority)
  await second.service.removeUser(user)
  expect(installation.secrets.size).toBe(0)
  await second.quit()
  server.close()
  await world.close()
}, 60_000)

test('a server that describes its sign-in badly costs nobody theirs', async () => {
  const world = await World.start()
  const installation = { appDataPath: createTestFolder(), secrets: new Map<string, string>(), dispatcher: world.dispatcher }
  const good = { issuer: 'https://openid.example', token_endpoint: 'https://openid.example/token' }
  // In turn: an issuer that is no URL, an error with 404, a good description with status 500,
  // `null`, on which reading `issuer` throws, and a usable one. Only the last may offer device
  // codes.
  const answers = [json({ ...good, issuer: 'openid.example' }), json({ error: 'not found' }, 404), json(good, 500), json(null), json(good)]
  const { service } = await startUserService(installation)
  for (const [index, answer] of answers.entries()) {
    const host = `server${index}.example`
    const meta = { 'feature.openid_configuration_url': `https://${host}/openid` }
    world.on(host, ({ url }) => (url.pathname === '/openid' ? answer : json({ meta })))
    await service.addYggdrasilService(`https://${host}/`)
  }
  // The pattern spares the server's own description and hits only its OpenID one. The address now
  // lacks the final "/", yet it must count as the known server, whose earlier OpenID sign-in is
  // kept.
  for (const trouble of [{ status: 500 }, { cutAfter: 0 }]) {
    world.disturb(/server4.*openid/, trouble)
    await service.addYggdrasilService('https://server4.example')
    world.calm()
  }
  const file = join(installation.appDataPath, 'yggdrasil.json')
  const { yggdrasilServices } = JSON.parse(readFileSync(file, 'utf8'))
  // Earlier versions of the launcher stored issuers that are no URLs.
  yggdrasilServices[0].ocidConfig = { ...yggdrasilServices[4].ocidConfig, issuer: 'openid.example' }
  // The seven `null` entries must be dropped on loading, or the list of flows below would not have
  // the same six items.
  writeFileSync(file, JSON.stringify({ yggdrasilServices: [...Array(7).fill(null), ...yggdrasilServices] }))
  const next = await startUserService(installation)
  // The first service still works from memory, the second from the edited file. The first `true`
  // belongs to an authority that is listed without being added here, the others to server0 to
  // server4.
  for (const each of [service, next.service]) {
    const flows = (await each.getSupportedAuthorityMetadata()).map(({ flow }) => flow.includes('device-code'))
    expect(flows).toEqual([true, false, false, false, false, true])
  }
  await world.close()
})

// The rows go by precedence: a named device endpoint wins, then an authorization endpoint that is
// itself one for device codes. Otherwise an address on the same host is derived.
test.each([
  [{ device_authorization_endpoint: 'https://a/device', authorization_endpoint: 'https://a/device_code' }, 'https://a/device'],
  [{ authorization_endpoint: 'https://a/device_code' }, 'https://a/device_code'],
  [{ authorization_endpoint: 'https://a/authorize' }, 'https://a/devicecode'],
])('a server with %j gives codes at %s', (endpoints, expected) => {
  expect(findDeviceEndpoint({ token_endpoint: 'https://a/token', ...endpoints } as never)).toBe(expected)
})
