/*
 * Runs the launcher's user service against a simulated network with Microsoft, Xbox and the game's
 * services. Each test gets a new account and a new installation; calling `start()` twice within a
 * test is a restart, because both launchers share the same folder and secrets. A sign-in takes two
 * sides: `login` begins it in the launcher, and `agree` plays the user in the browser.
 * `world.disturb` makes chosen addresses fail, and the tests then compare the errors, the stored
 * users and the secrets.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { inspect } from 'node:util'
import { fetch as fetchDirectly } from 'undici'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { startUserService } from '#tests/support/startUserService'
import { json, type WorldAnswer } from '#tests/world/answer'
import { serveMicrosoft } from '#tests/world/microsoft'
import { World } from '#tests/world/World'
import { OfficialUserService } from './OfficialUserService.ts'

// Replaces only the client id and keeps the rest of the module. `MicrosoftOAuthClient` rejects
// every sign-in while the id is empty.
vi.mock('../../network/services.ts', async (load) => ({ ...(await load<object>()), MICROSOFT_CLIENT_ID: 'launcher-id' }))

const world = await World.start()
const { dispatcher } = world
let account: ReturnType<typeof serveMicrosoft>
let installation: Parameters<typeof startUserService>[0]
/**
 * Collects every launcher that `start()` creates, so that all can be stopped before the world
 * closes.
 */
const quits: (() => Promise<unknown>)[] = []

beforeEach(() => {
  // Emptied in place, as the tests read this same array.
  world.calm().requests.length = 0
  account = serveMicrosoft(world)
  installation = { appDataPath: createTestFolder(), secrets: new Map(), dispatcher }
})
afterAll(async () => {
  // Some tests have already quit their launchers, so `quit` must bear a second call.
  await Promise.all(quits.map((quit) => quit()))
  await world.close()
})

type Started = Awaited<ReturnType<typeof startUserService>>

async function start(): Promise<Started> {
  const started = await startUserService(installation)
  quits.push(started.quit)
  return started
}

/**
 * Returns the pending promise, so that a test can act as the user before the sign-in ends.
 */
const login = ({ service }: Started, mode = '', username = 'Alex@mail.example') => service.login({ username, authority: 'x://microsoft', properties: { mode } })

/** Signs in on the page that the launcher has opened, like a user in the browser. */
async function agree({ openInBrowser }: Started, change = (url: URL) => url) {
  // An earlier call would satisfy this at once, so tests clear the mock before they sign in a
  // second time with the same launcher.
  await vi.waitFor(() => expect(openInBrowser).toHaveBeenCalled())
  // The redirect is not followed, so that `change` can alter the address that brings the code
  // back.
  const page = await fetchDirectly(openInBrowser.mock.lastCall![0], { dispatcher, redirect: 'manual' })
  // Has no dispatcher, because this request goes to the launcher's own server on localhost and not
  // to the simulated network.
  const answer = await fetchDirectly(change(new URL(page.headers.get('location')!)))
  return [answer.status, await answer.text()]
}

/** Gets a sign-in code as another program would, without the launcher's challenge (PKCE). */
async function getCode({ app, openInBrowser }: Started): Promise<string> {
  // Needs an earlier sign-in by browser, whose address it reuses. It must therefore run before the
  // mock is cleared.
  const page = new URL(openInBrowser.mock.lastCall![0])
  // `MicrosoftOAuthClient` redeems a code from outside without any verifier, so the code must not
  // be bound to a challenge.
  page.searchParams.delete('code_challenge')
  // OAuth wants the same redirect address when the code is redeemed, and this is the one that the
  // launcher will send.
  page.searchParams.set('redirect_uri', `http://localhost:${await app.serverPort}/auth/code`)
  const { headers } = await fetchDirectly(page, { dispatcher, redirect: 'manual' })
  return new URL(headers.get('location')!).searchParams.get('code')!
}

async function signIn(started: Started) {
  const user = login(started)
  await agree(started)
  return user
}

test('a player signs in with the browser, and still is signed in at the next start', async () => {
  const first = await start()
  const signingIn = login(first)
  // Any web page can send a browser to this URL.
  expect(await agree(first, (url) => (url.searchParams.set('state', 'forged'), url))).toEqual([410, 'Too late'])
  // The forged answer has not ended the sign-in: the same page can still complete it.
  expect(await agree(first)).toEqual([200, 'Welcome'])
  const user = await signingIn
  const { profile } = account
  expect(user).toMatchObject({
    id: `x://${account.id}@microsoft`,
    username: account.username,
    selectedProfile: profile.id,
    avatar: 'https://images.example/alex.png',
    profiles: { [profile.id]: { name: 'Alex', textures: { SKIN: { url: profile.skins[0]!.url, metadata: { model: 'slim' } } } } },
  })
  expect(first.events().map(([event]) => event)).toEqual(['user-login', 'microsoft-authorize-url'])
  await first.quit()

  // Once the issued tokens are forgotten, the size of 1 below shows that the refresh has fetched
  // exactly one new token, without a browser.
  account.gameTokens.clear()
  const second = await start()
  await second.service.refreshUser(user.id, { validate: true })
  // A refresh may change nothing but the time of expiry.
  expect(second.users[user.id]).toEqual({ ...user, expiredAt: expect.any(Number) })
  expect([account.gameTokens.size, second.openInBrowser.mock.calls]).toEqual([1, []])
  expect(await second.service.getOfficialUserProfile()).toMatchObject({ id: user.id, accessToken: [...account.gameTokens][0] })

  // The player is renamed on the server only, so the new name can reach the launcher only if a
  // refresh reads the profile again.
  account.profile.name = 'Alexandra'
  await second.service.refreshUser(user.id, { validate: true })
  expect(second.users[user.id]!.profiles).toMatchObject({ [profile.id]: { name: 'Alexandra' } })
  account.profile.name = 'Alex'

  await second.service.removeUser(user)
  expect([...installation.secrets]).toEqual([])
  await second.quit()
  // Gathers the arguments of every logger call in both runs. `inspect` needs the greater depth,
  // since by default it abbreviates objects nested more than two levels deep.
  const logs = [first, second].flatMap(({ logger }) => Object.values(logger).flatMap(({ mock }) => mock.calls))
  for (const text of [readFileSync(join(installation.appDataPath, 'user.json'), 'utf8'), inspect(logs, { depth: 9 })]) {
    expect(text).not.toContain('secret')
  }
})

test('nothing is kept of a sign-in that leads to no account, nor of one that has gone', async () => {
  const started = await start()
  const { service, users, openInBrowser } = started
  // The profile is the last request of a sign-in. Delaying it lets the abort come when the tokens
  // of Microsoft, Xbox and the game have already been received.
  world.disturb(/minecraft\/profile$/, { delay: 400 }, 1)
  const cancelled = login(started)
  await agree(started)
  await vi.waitFor(() => expect(world.requests.at(-1)!.url.pathname).toBe('/minecraft/profile'))
  await service.abortLogin()
  await expect(cancelled).rejects.toMatchObject({ name: 'CancelledError' })
  world.disturb(/minecraft\/profile$/, json({ error: 'NOT_FOUND' }, 404), 1)
  openInBrowser.mockClear()
  await expect(signIn(started)).rejects.toMatchObject({ name: 'UserException' })
  // Neither the cancelled sign-in nor the one without a player may leave a user or a secret.
  expect([users, installation.secrets.size]).toEqual([{}, 0])

  openInBrowser.mockClear()
  const user = await signIn(started)
  // Holds the renewal at its token request, so that the account is removed while the answer is
  // still on its way.
  world.disturb(/\/token$/, { delay: 400 }, 1)
  const renewal = service.refreshUser(user.id, { force: true })
  world.requests.length = 0
  await expect.poll(() => world.requests).toHaveLength(1)
  // After a crash, the secrets of a removed account could still be there.
  const secrets = [...installation.secrets]
  await service.removeUser(user)
  // The renewal resolves although its account is gone, but its late answer must not bring back the
  // user or the secrets, as the check below shows.
  await renewal
  await started.quit()
  expect([users, installation.secrets.size]).toEqual([{}, 0])

  // Puts the old secrets back into an installation without users. A new login must ask in the
  // browser instead of renewing from them.
  installation.secrets = new Map(secrets)
  const next = await start()
  await signIn(next)
  expect(next.openInBrowser).toHaveBeenCalledOnce()
})

test('a player signs in with a code, though a request gets lost', async () => {
  const started = await start()
  // Breaks the first request for a token; the launcher has to keep asking instead of giving up.
  world.disturb(/\/token$/, { cutAfter: 0 }, 1)
  const signingIn = login(started, 'device')
  await expect.poll(() => started.events().at(-1)).toEqual(['device-code', { userCode: 'ABCD1234', verificationUri: 'https://www.microsoft.example/link' }])
  // Until now the simulated service has seen no code entered, so the login was still waiting.
  account.hasEnteredCode = true
  expect(await signingIn).toMatchObject({ username: account.username })
  expect(started.openInBrowser).toHaveBeenCalledExactlyOnceWith('https://www.microsoft.example/link')
})

/**
 * Comes with status 200, so only its content shows that it is not a service's answer.
 */
const page: WorldAnswer = { status: 200, body: '<html>Welcome to our hotel', headers: { 'content-type': 'text/html' } }
const refusal = (error: string) => json({ error, error_description: '100% no' }, 400)
const xbox = (XErr?: number) => json({ XErr }, 401)

/** Each case has the user's error at a first sign-in, and whether an account stays signed in after the same error in a renewal. */
test.each<[string, RegExp, Partial<WorldAnswer>, object, 'stays' | 'ends']>([
  ['Microsoft refuses the token', /\/token$/, refusal('invalid_grant'), { type: 'userAcquireMicrosoftTokenFailed' }, 'ends'],
  ['Microsoft wants to see the player', /\/token$/, refusal('interaction_required'), { type: 'userAcquireMicrosoftTokenFailed' }, 'ends'],
  ['Microsoft refuses the launcher', /\/token$/, refusal('unauthorized_client'), { type: 'userAcquireMicrosoftTokenFailed' }, 'stays'],
  ['Microsoft is in trouble', /\/token$/, { status: 503 }, { type: 'userAcquireMicrosoftTokenFailed', statusCode: 503 }, 'stays'],
  ['Microsoft is asked too often', /\/token$/, { status: 429 }, { type: 'userAcquireMicrosoftTokenFailed' }, 'stays'],
  ['a hotel answers', /./, page, { type: 'userAcquireMicrosoftTokenFailed' }, 'stays'],
  ['nobody answers', /user\/authenticate/, { delay: Infinity }, { code: 'TIMED_OUT' }, 'stays'],
  ['the connection breaks', /./, { cutAfter: 0, body: 'x' }, { code: 'SOCKET_NOT_CONNECTED' }, 'stays'],
  ['Xbox refuses', /user\/authenticate/, { status: 400 }, { type: 'userExchangeXboxTokenFailed' }, 'ends'],
  ['a school blocks Xbox', /user\/authenticate/, { ...page, status: 403 }, { type: 'userExchangeXboxTokenFailed', statusCode: 403 }, 'stays'],
  ['Xbox gives no token', /user\/authenticate/, json({}), { type: 'userExchangeXboxTokenFailed' }, 'stays'],
  ['there is no Xbox account', /xsts/, xbox(2148916233), { type: 'userExchangeXboxTokenFailed', reason: 'NO_ACCOUNT' }, 'ends'],
  ['the player is a child', /xsts/, xbox(2148916238), { type: 'userExchangeXboxTokenFailed', reason: 'BAD_AGE' }, 'ends'],
  ['the age is not known', /xsts/, xbox(2148916227), { type: 'userExchangeXboxTokenFailed', reason: 'BAD_AGE' }, 'ends'],
  ['Xbox refuses without a reason', /xsts/, { status: 401, body: '' }, { type: 'userExchangeXboxTokenFailed' }, 'ends'],
  ['Xbox names nobody', /xsts/, json({ Token: 'secret' }), { type: 'userExchangeXboxTokenFailed', reason: 'BAD_XSTS' }, 'stays'],
  ['the launcher is not approved', /login_with_xbox/, { status: 403 }, { type: 'userLoginMinecraftByXboxFailed' }, 'ends'],
  ['the game is asked too often', /login_with_xbox/, { status: 429 }, { type: 'userLoginMinecraftByXboxFailed' }, 'stays'],
  ['there is no player', /profile$/, json({ error: 'NOT_FOUND' }, 404), { errorType: 'ProfileNotFoundError', developerMessage: '' }, 'stays'],
  ['the game refuses', /profile$/, json({}, 401), { errorType: 'UnauthorizedError' }, 'ends'],
  ['a school blocks the game', /profile$/, { ...page, status: 403 }, { type: 'fetchMinecraftProfileFailed' }, 'stays'],
  ['something else names no player', /profile$/, json({ login: 'here' }), { type: 'fetchMinecraftProfileFailed' }, 'stays'],
  ['the game answers with a page', /profile$/, page, { type: 'fetchMinecraftProfileFailed', errorType: 'Unknown' }, 'stays'],
])('when %s, the player learns why and is signed out only by a refusal', async (_case, address, answer, exception, outcome) => {
  const started = await start()
  const { service, users, openInBrowser } = started
  const user = await signIn(started)
  // Copied, because `users` is the service's live state and the refresh may change it.
  const before = structuredClone(users[user.id]!)
  const tokens = new Map(installation.secrets)
  // Fetched while the network still works, and before the mock forgets the address that `getCode`
  // reads.
  const code = await getCode(started)
  openInBrowser.mockClear()

  // No count is given, so the failure meets both the refresh and the new login below.
  world.disturb(address, answer)
  const refresh = service.refreshUser(user.id, { force: true })
  if (outcome === 'ends') {
    await expect(refresh).rejects.toMatchObject({ name: 'UserException', exception: { type: 'userAccessTokenExpired' } })
    // A refusal only marks the account: its profiles and other data stay for the next sign-in.
    expect(users[user.id]).toEqual({ ...before, invalidated: true })
  } else {
    await expect(refresh).rejects.not.toMatchObject({ exception: { type: 'userAccessTokenExpired' } })
    expect(users[user.id]).toEqual(before)
    // The stored sign-in must survive a passing failure, or the next refresh could not renew it.
    expect(installation.secrets.get(`tarq/microsoft ${user.id}`)).toBe(tokens.get(`tarq/microsoft ${user.id}`))
  }
  // Holds for both outcomes: a refresh does not open a browser by itself, even when the sign-in
  // has ended.
  expect(openInBrowser).not.toHaveBeenCalled()

  // A given code skips both renewal and browser, so the same failure now meets a first sign-in,
  // which reports the detailed reason.
  const signingIn = service.login({ username: '', authority: 'x://microsoft', properties: { code } })
  await expect(signingIn).rejects.toMatchObject({ exception })
})

test('a browser opens only for a player who asks for it, and no game waits for it', async () => {
  const started = await start()
  const { service, users, openInBrowser } = started
  const { id } = await signIn(started)
  openInBrowser.mockClear()
  // With both kinds of token gone, neither validation nor silent renewal can succeed.
  account.refreshTokens.clear()
  account.gameTokens.clear()
  await expect(service.refreshUser(id, { validate: true })).rejects.toMatchObject({ name: 'UserException' })
  expect([openInBrowser.mock.calls, users[id]!.invalidated]).toEqual([[], true])

  const cancelled = service.refreshUser(id, { silent: false, force: true })
  // The expectation is attached before the abort, so the rejection never goes unhandled.
  const outcome = expect(cancelled).rejects.toMatchObject({ name: 'CancelledError' })
  await vi.waitFor(() => expect(openInBrowser).toHaveBeenCalled())
  // A silent refresh must fail at once, although another one for the same account is still waiting
  // for the browser.
  await expect(service.refreshUser(id)).rejects.toMatchObject({ name: 'UserException' })
  await service.abortRefresh()
  await outcome

  openInBrowser.mockClear()
  const refresh = service.refreshUser(id, { silent: false, force: true })
  await agree(started)
  await refresh
  // Signing in again lifts the mark that the failed refresh had set.
  expect(users[id]).toMatchObject({ invalidated: false, username: account.username })
})

test('a sign-in that the player ends ends at once, and one that Microsoft ends shows its reason in the browser', async () => {
  const started = await start()
  const byCode = login(started, 'device')
  await vi.waitFor(() => expect(started.openInBrowser).toHaveBeenCalled())
  await started.service.abortLogin()
  await expect(byCode).rejects.toMatchObject({ name: 'CancelledError' })

  started.openInBrowser.mockClear()
  const byBrowser = login(started)
  const outcome = expect(byBrowser).rejects.toMatchObject({ cause: { error: 'access_denied', message: '<b>100% no' } })
  // Turns the good answer into a refusal: `code=` is renamed so that no code arrives. In the
  // description, "%+" is no valid escape, so the percent sign stays and the plus becomes a space,
  // which gives "100% no".
  const deny = (url: URL) => new URL(`${url.href.replace('code=', 'was=')}&error=access_denied&error_description=<b>100%+no`)
  expect(await agree(started, deny)).toEqual([200, '<b>100% no'])
  await outcome
})

test('a player changes skin and cape, and sees what others see', async () => {
  const started = await start()
  const { service, users } = started
  const { id: userId, selectedProfile } = await signIn(started)
  const getPlayer = () => users[userId]!.profiles[selectedProfile]!
  const [cape] = account.profile.capes

  // Not slim means the classic variant, which `toGameProfile` turns into the model "steve".
  const skin = { url: 'https://skins.example/new.png', slim: false }
  await service.uploadSkin({ userId, skin, cape: cape!.url })
  expect(getPlayer()).toMatchObject({
    textures: { SKIN: { url: skin.url, metadata: { model: 'steve' } } },
    capes: [{ id: cape!.id, state: 'ACTIVE' }, { state: 'INACTIVE' }],
  })
  // Makes the token expired for the launcher and unknown to the server, so the next change works
  // only if the launcher gets a new token first.
  users[userId]!.expiredAt = 1
  account.gameTokens.clear()
  // Null resets the skin and an empty string hides the cape. Without a skin, `toGameProfile` gives
  // an empty URL.
  await service.uploadSkin({ userId, skin: null, cape: '' })
  expect(getPlayer()).toMatchObject({ textures: { SKIN: { url: '' } }, capes: [{ state: 'INACTIVE' }, { state: 'INACTIVE' }] })

  // A cape can only be chosen among those that the account owns, and this URL is none of them.
  await expect(service.uploadSkin({ userId, cape: 'https://skins.example/cape.png' })).rejects.toThrow('Cannot upload new cape')
  // Each change is tried alone while its own address fails, so that no failure is swallowed.
  for (const [address, change] of [
    [/skins/, { skin: null }],
    [/capes/, { cape: '' }],
    [/capes/, { cape: cape!.url }],
  ] as const) {
    world.calm().disturb(address, { status: 500 })
    await expect(service.uploadSkin({ userId, ...change })).rejects.toMatchObject({ statusCode: 500 })
  }
  // Now only the skin fails. The call rejects, yet the cape, inactive until here, must be shown as
  // active because the server has changed it.
  world.calm().disturb(/skins/, { status: 500 })
  await expect(service.uploadSkin({ userId, skin, cape: cape!.url })).rejects.toMatchObject({ statusCode: 500 })
  expect(getPlayer()).toMatchObject({ capes: [{ state: 'ACTIVE' }, { state: 'INACTIVE' }] })
})

test('a player changes their name, and learns why they cannot', async () => {
  const started = await start()
  const user = await signIn(started)
  const official = await started.app.registry.getOrCreate(OfficialUserService)
  // The slash shows that the name is encoded; otherwise it would split the path of the request.
  await official.setName(user, 'Al/ex')
  expect(account.profile.name).toBe('Al/ex')
  expect(await official.checkNameAvailability(user, 'Steve')).toBe('AVAILABLE')
  expect(await official.verifySecurityLocation(user)).toBe(true)
  world.disturb(/\/name\//, json({ path: '/name', errorMessage: 'slow' }, 429))
  // The message comes from the launcher's own table for status 429, while `path` and
  // `errorMessage` are copied from the answer.
  const refusal = { name: 'SetNameError', message: 'Too many requests sent', path: '/name', errorMessage: 'slow' }
  await expect(official.setName(user, 'Kim')).rejects.toMatchObject(refusal)

  world.requests.length = 0
  // No token is stored under this id, so the call must fail before it sends anything.
  await expect(official.hideCape({ ...user, id: 'x://stranger@microsoft' })).rejects.toMatchObject({ name: 'UserAuthenticationError' })
  expect(world.requests).toEqual([])
})
