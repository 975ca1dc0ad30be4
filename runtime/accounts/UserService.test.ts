import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { inspect } from 'node:util'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { UserProfile } from '#shared/accounts/UserProfile'
import { createTestFolder } from '#tests/support/folders'
import { startUserService } from '#tests/support/startUserService'
import { json, type WorldAnswer } from '#tests/world/answer'
import { World } from '#tests/world/World'
import { serveYggdrasil } from '#tests/world/yggdrasil'
import { pluginMediaProtocol } from '../core/media/pluginMediaProtocol.ts'
import { kGameDataPath } from '../core/registry/keys.ts'
import { kDownloadOptions } from '../network/keys.ts'
import { pluginCommonProtocol } from '../network/pluginCommonProtocol.ts'
import { getOfflineUUID } from './offline.ts'
import type { UserService } from './UserService.ts'

const PASSWORD = 'open sesame'
const account = { username: 'alex@mail.example', password: PASSWORD, name: 'Alex', otherNames: ['Steve'] }

let world: World
let server: ReturnType<typeof serveYggdrasil>
let root: string
let secrets: Map<string, string>

beforeAll(async () => {
  world = await World.start()
  server = serveYggdrasil(world, account)
})

afterAll(async () => {
  await world.close()
})

beforeEach(() => {
  root = createTestFolder()
  secrets = new Map()
  server.tokens.clear()
  world.calm().requests.length = 0
})

const start = () => startUserService({ appDataPath: root, secrets, dispatcher: world.dispatcher })

const login = (service: UserService, password = PASSWORD) => service.login({ username: account.username, password, authority: server.url })
const write = (name: string, content: unknown) => writeFileSync(join(root, name), JSON.stringify(content))
const readUsers = (): Record<string, UserProfile> => JSON.parse(readFileSync(join(root, 'user.json'), 'utf8')).users
const userException = (type: string) => ({ name: 'UserException', exception: { type } })

test('a player finds a server by its site, signs in, and still is at the next start', async () => {
  const first = await start()
  await first.service.addYggdrasilService('https://accounts.example')
  const [microsoft, metadata] = await first.service.getSupportedAuthorityMetadata()
  expect(microsoft).toMatchObject({ authority: 'x://microsoft', kind: 'builtin' })
  expect(metadata).toMatchObject({ authority: `${server.url}/`, flow: ['password'], kind: 'yggdrasil' })
  const options = { username: account.username, password: PASSWORD, authority: metadata!.authority }
  const user = await first.service.login(options)
  expect(first.events()).toEqual([
    ['auth-profile-added', 'Accounts of the test internet'],
    ['user-login', metadata!.authority],
  ])
  const [alex, steve] = server.profiles
  expect(user).toMatchObject({ username: account.username, selectedProfile: alex.id, invalidated: false })
  expect(Object.values(user.profiles)).toMatchObject([{ ...alex, textures: { SKIN: server.textures.SKIN } }, steve!])
  // Users can only join games with a token that is tied to a game profile.
  const [token] = [...secrets.values()]
  expect([...server.tokens]).toEqual([[token, alex]])
  await first.quit()

  const second = await start()
  expect(second.users).toEqual({ [user.id]: { ...user, expiredAt: expect.any(Number) } })
  await second.service.refreshUser(user.id)
  await second.quit()
  const files = ['user.json', 'yggdrasil.json'].map((name) => readFileSync(join(root, name), 'utf8'))
  const logs = [first, second].flatMap(({ logger }) => Object.values(logger).flatMap(({ mock }) => mock.calls))
  for (const text of [...files, inspect(logs, { depth: 9 })]) expect(text).not.toMatch(new RegExp(`${token}|${PASSWORD}`))
})

test.each<[string, Partial<WorldAnswer>, string, RegExp]>([
  ['never answers', { delay: Infinity }, 'loginTimeout', /./],
  ['breaks off', { cutAfter: 1 }, 'loginReset', /./],
  ['is busy', { status: 503, body: 'Try later' }, 'loginGeneral', /^503:Try later$/],
  ['has a reason', json({ error: 'ForbiddenOperationException', errorMessage: 'Banned' }, 403), 'loginGeneral', /^Banned$/],
  ['is a web page', { body: '<html>' }, 'loginGeneral', /^accounts.example does not answer as an authentication server/],
  ['talks rubbish', json({ user: 1 }), 'loginGeneral', /^accounts.example does not answer/],
])('a sign-in fails at a server that %s', async (_name, answer, type, message) => {
  const { service, users } = await start()
  world.disturb(/authenticate/, answer, 1)
  await expect(login(service)).rejects.toMatchObject({ ...userException(type), message: expect.stringMatching(message) })
  expect([users, secrets.size]).toEqual([{}, 0])
})

test('a sign-in fails with a wrong password, or where there is no server', async () => {
  const { service } = await start()
  await expect(login(service, 'guess')).rejects.toMatchObject(userException('loginInvalidCredentials'))
  const elsewhere = service.login({ username: 'alex', authority: 'https://nowhere.example/api' })
  await expect(elsewhere).rejects.toMatchObject(userException('loginInternetNotConnected'))
  await expect(service.login({ username: 'alex', authority: 'x://dev' })).rejects.toMatchObject(userException('loginGeneral'))
})

test('a sign-in that is ended lets the next one go on', async () => {
  const { service, users } = await start()
  world.disturb(/authenticate/, { delay: 400 }, 1)
  const attempts = [login(service), login(service)]
  await expect.poll(() => world.requests).toHaveLength(1)
  await service.abortLogin()
  await expect(attempts[0]).rejects.toMatchObject(userException('loginGeneral'))
  const user = await attempts[1]!
  expect(users).toEqual({ [user.id]: user })

  await service.removeUser(user)
  world.requests.length = 0
  world.disturb(/minecraft\/profile/, { delay: 400 }, 1)
  const late = login(service)
  await expect.poll(() => world.requests.length).toBeGreaterThan(1)
  await service.abortLogin()
  await expect(late).rejects.toMatchObject({ name: 'UserException' })
  expect([users, secrets.size]).toEqual([{}, 0])
})

test('an account is renewed while its server agrees, and only the server signs it out', async () => {
  const first = await start()
  const { id, selectedProfile } = await login(first.service)
  const [token] = [...secrets.values()]

  server.expired.add(token!)
  await first.service.refreshUser(id)
  const [renewed] = [...secrets.values()]
  expect([renewed === token, ...server.tokens.keys()]).toEqual([false, renewed])
  await first.quit()

  // No network, an error of the server, and two answers of a network that blocks it.
  for (const change of [{ delay: Infinity }, { status: 502 }, { status: 200, body: '<html>' }, { status: 403, body: '<html>' }]) {
    server.tokens.clear()
    world.disturb(/yggdrasil/, change)
    const { service, users, quit } = await start()
    await service.refreshUser(id).catch(() => {})
    expect(users[id]).toMatchObject({ invalidated: false, selectedProfile })
    await quit()
    world.calm()
  }

  const last = await start()
  await expect(last.service.refreshUser(id)).rejects.toMatchObject(userException('userAccessTokenExpired'))
  expect(last.users[id]).toMatchObject({ invalidated: true, username: account.username })
  await login(last.service)
  expect(last.users[id]).toMatchObject({ invalidated: false })
})

test('all who renew an account share one renewal, which outlives the launcher, but not the account', async () => {
  const first = await start()
  const { id } = await login(first.service)
  await first.quit()
  const countRenewals = () => world.requests.filter(({ url }) => url.pathname.endsWith('/refresh')).length
  /** Starts the launcher after the tokens have expired, and waits until the account is being renewed. */
  async function startLater() {
    for (const token of server.tokens.keys()) server.expired.add(token)
    world.requests.length = 0
    world.disturb(/refresh$/, { delay: 1000 }, 1)
    const started = await start()
    await expect.poll(countRenewals).toBe(1)
    return started
  }

  const second = await startLater()
  await second.service.refreshUser(id, { silent: false, force: true })
  expect([countRenewals(), second.users[id]!.invalidated]).toEqual([1, false])
  await second.quit()

  const third = await startLater()
  const cancelled = third.service.refreshUser(id, { silent: false, force: true })
  await third.service.abortRefresh()
  await expect(cancelled).rejects.toMatchObject({ name: 'CancelledError' })
  await third.quit()
  expect([...secrets.values()]).toEqual([...server.tokens.keys()])

  const fourth = await startLater()
  server.tokens.clear()
  const user = await login(fourth.service)
  // The server refuses the old token, which says nothing about the new sign-in.
  await fourth.service.refreshUser(id)
  await fourth.quit()
  expect(fourth.users[id]).toEqual(user)

  const last = await startLater()
  const renewal = last.service.refreshUser(id)
  await last.service.removeUser(user)
  await renewal
  await last.quit()
  expect([last.users, secrets.size]).toEqual([{}, 0])
})

test('another player of the account plays once the server agrees, which may take the password again', async () => {
  const { service, users } = await start()
  const user = await login(service)
  const [alex, steve] = server.profiles
  await expect(service.selectUserGameProfile(user, steve!.id)).rejects.toMatchObject(userException('userAccessTokenExpired'))
  expect(users[user.id]).toMatchObject({ selectedProfile: alex.id, invalidated: false })
  await service.login({ username: account.username, password: PASSWORD, authority: server.url, properties: { uuid: steve!.id } })
  expect([users[user.id]!.selectedProfile, server.tokens.get([...secrets.values()][0]!)]).toEqual([steve!.id, steve])

  world.disturb(/refresh/, json({ accessToken: 'for Alex', selectedProfile: alex }), 1)
  await service.selectUserGameProfile(user, alex.id)
  expect([users[user.id]!.selectedProfile, ...secrets.values()]).toEqual([alex.id, 'for Alex'])

  world.disturb(/refresh/, { ...json({ accessToken: 'for Steve', selectedProfile: steve }), delay: 300 }, 1)
  world.requests.length = 0
  const late = service.selectUserGameProfile(user, steve!.id)
  await expect.poll(() => world.requests).toHaveLength(1)
  await service.removeUser(user)
  await late
  expect([users, secrets.size]).toEqual([{}, 0])
})

test('a player changes skin and cape, by a picture of this machine or of the internet', async () => {
  const { app, service, users } = await start()
  pluginMediaProtocol(app)
  app.registry.register(kDownloadOptions, { dispatcher: world.dispatcher })
  const { id: userId, selectedProfile } = await login(service)
  const getTextures = () => users[userId]!.profiles[selectedProfile]!.textures
  // The first bytes of every PNG file.
  const picture = Buffer.from('89504e470d0a1a0a0000000d49484452', 'hex')
  const file = join(root, 'my skin #1.png')
  writeFileSync(file, picture)

  await service.uploadSkin({ userId, skin: { url: pathToFileURL(file).href, slim: true }, cape: 'https://accounts.example/cape' })
  expect(getTextures()).toMatchObject({ SKIN: { url: server.textures.SKIN!.url }, CAPE: { url: 'https://accounts.example/cape' } })
  const copy = join(root, 'copy.png')
  await service.saveSkin({ url: getTextures().SKIN.url, path: copy })
  expect(readFileSync(copy)).toEqual(picture)
  world.disturb(/textures/, { body: '<html>Welcome to our hotel' }, 2)
  await expect(service.saveSkin({ url: getTextures().SKIN.url, path: copy })).rejects.toMatchObject({ name: 'InvalidPictureError' })
  expect(readFileSync(copy)).toEqual(picture)
  await service.saveSkin({ url: `http://launcher/media?path=${encodeURIComponent(file)}`, path: copy })
  expect(readFileSync(copy)).toEqual(picture)

  // This server refuses the URLs of pictures, like many.
  pluginCommonProtocol(app)
  world.disturb(/skin\?/, { status: 405 }, 1)
  await service.uploadSkin({ userId, skin: { url: getTextures().SKIN.url, slim: false } })
  await service.saveSkin({ url: getTextures().SKIN.url, path: copy })
  expect(readFileSync(copy)).toEqual(picture)

  await service.uploadSkin({ userId, skin: null, cape: '' })
  expect(getTextures()).toEqual({ SKIN: { url: '' } })

  write('secret.json', { token: 'secret' })
  const upload = (url: string, gameProfileId?: string) => service.uploadSkin({ userId, gameProfileId, skin: { url, slim: false } })
  await expect(upload(pathToFileURL(join(root, 'secret.json')).href)).rejects.toMatchObject({ name: 'SkinNotFoundError' })
  await expect(upload('ftp://accounts.example')).rejects.toThrow('Unknown url protocol!')
  await expect(upload('', 'stranger')).rejects.toMatchObject({ name: 'UploadSkinError', profilesIds: server.profiles.map(({ id }) => id) })
  for (const token of server.tokens.keys()) server.expired.add(token)
  await upload('https://accounts.example/skin')
  server.tokens.clear()
  await expect(upload('https://accounts.example/skin')).rejects.toMatchObject(userException('userAccessTokenExpired'))
})

test('accounts of all times are found, and their tokens kept elsewhere', async () => {
  const profile = (id: string, name: string) => ({ [id]: { id, name, textures: { SKIN: { url: '' } } } })
  const record = { username: 'alex', invalidated: false, profiles: {}, selectedProfile: '' }
  write('user.json', {
    users: {
      OFFLINE: {
        ...record,
        id: 'OFFLINE',
        authService: 'offline',
        profiles: { ...profile('1', 'Steve'), ...profile('2', 'Alex') },
        selectedProfile: '2',
      },
      moved: { ...record, id: 'moved', authService: 'microsoft', accessToken: 'a.b.c' },
      unknown: { ...record, id: 'unknown', authService: 'somebody' },
      nameless: { ...record, id: 'nameless', authority: 'x://dev', username: '' },
      broken: null,
      odd: { ...record, id: 'odd', authority: 'x://dev', profiles: { 3: { ...profile('3', 'Kim')[3], uploadable: ['hat'] } } },
      incomplete: { ...record, id: 'incomplete', authority: 'x://dev', profiles: 'none' },
    },
  })
  const { service, users, quit } = await start()
  const [steve, alex] = ['Steve', 'Alex'].map(getOfflineUUID)
  expect(users).toEqual({
    'x://OFFLINE@dev': {
      ...record,
      id: 'x://OFFLINE@dev',
      authority: 'x://dev',
      expiredAt: -1,
      profiles: { ...profile(steve!, 'Steve'), ...profile(alex!, 'Alex') },
      selectedProfile: alex,
    },
    'x://odd@dev': expect.objectContaining({ id: 'x://odd@dev' }),
    'x://moved@microsoft': { ...record, id: 'x://moved@microsoft', authority: 'x://microsoft', expiredAt: -1 },
  })
  expect([...secrets]).toEqual([['tarq/microsoft x://moved@microsoft', 'a.b.c']])

  // No service can renew these accounts, not even Microsoft without a client id. Shortcuts to them must still work.
  const before = structuredClone(users)
  const refreshes = Object.keys(users).map((id) => service.refreshUser(id, { force: true }))
  expect((await Promise.allSettled(refreshes)).map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled'])
  expect(users).toEqual(before)
  await quit()
  expect(readUsers()).toEqual(before)
})

test('a damaged file is set aside, and one that cannot be read stays', async () => {
  writeFileSync(join(root, 'user.json'), '{ "users": { "alex')
  const first = await start()
  await login(first.service)
  // The file with the accounts is also written before the launcher quits.
  await vi.waitFor(() => expect(Object.values(readUsers())).toHaveLength(1))
  const [copy] = readdirSync(root).filter((name) => name.startsWith('user.json.'))
  expect(readFileSync(join(root, copy!), 'utf8')).toBe('{ "users": { "alex')
  await first.quit()

  rmSync(join(root, 'user.json'))
  mkdirSync(join(root, 'user.json'))
  const second = await start()
  await login(second.service)
  await second.quit()
  expect(readdirSync(join(root, 'user.json'))).toEqual([])
})

test("accounts of the game's own launcher are added once, when its folder is known, and replace none", async () => {
  const { app, service, users, quit } = await start()
  const { id } = await login(service)
  const account = (username: string) => ({ username, accessToken: 'a.b.c', profiles: { 1: { displayName: 'One' }, 2: { displayName: 'Two' } } })
  const authenticationDatabase = { broken: { username: 'x' }, nothing: null, first: account('first'), second: account('second') }
  write('launcher_profiles.json', { selectedUser: { profile: '2' }, authenticationDatabase })
  service.state.userProfile({ ...users[id]!, id: 'x://second@microsoft', username: 'known' })
  app.registry.register(kGameDataPath, (...parts) => join(root, ...parts))
  await expect.poll(() => Object.keys(users)).toHaveLength(3)
  expect(users['x://second@microsoft']).toMatchObject({ username: 'known' })
  expect(users['x://first@microsoft']).toMatchObject({ username: 'first', selectedProfile: '2', expiredAt: 0 })
  expect(secrets.get('tarq/microsoft x://first@microsoft')).toBe('a.b.c')

  for (const name of ['first', 'second']) await service.removeUser(users[`x://${name}@microsoft`]!)
  await quit()
  write('launcher_profiles.json', { authenticationDatabase: { ...authenticationDatabase, third: account('third') } })
  const next = await start()
  next.app.registry.register(kGameDataPath, (...parts) => join(root, ...parts))
  await expect.poll(() => Object.keys(next.users)).toEqual([id, 'x://third@microsoft'])
})

test('a server in whose place something else has answered is found at the next sign-in', async () => {
  const { service } = await start()
  world.disturb(/accounts\.example/, { status: 200, headers: { 'content-type': 'text/html' }, body: '<h1>Welcome to our hotel</h1>' })
  await service.addYggdrasilService('https://accounts.example')
  const signIn = () => service.login({ ...account, authority: 'https://accounts.example' })
  await expect(signIn()).rejects.toThrow()
  world.calm()
  expect((await signIn()).authority).toBe(`${server.url}/`)
  expect((await service.getSupportedAuthorityMetadata()).map(({ authority }) => authority)).toEqual([expect.anything(), `${server.url}/`])
})

test('a server stands in the list once, and keeps its address and what is known of it', async () => {
  const { app, service } = await start()
  const list = async () => {
    const [_microsoft, ...servers] = await service.getSupportedAuthorityMetadata()
    return servers.map(({ authority, authlibInjector }) => [authority, !!authlibInjector])
  }
  await service.addYggdrasilService('https://accounts.example/wrong')
  expect(await list()).toEqual([['https://accounts.example/wrong', false]])
  await service.addYggdrasilService(server.url)
  await service.addYggdrasilService('https://accounts.example/')
  expect(await list()).toEqual([[server.url, true]])

  world.disturb(/yggdrasil/, { status: 500, body: '' })
  await service.addYggdrasilService(server.url)
  world.calm()
  expect(await list()).toEqual([[server.url, true]])

  serveYggdrasil(world, account, 'other.example')
  const link = `authlib-injector:yggdrasil-server:${encodeURIComponent('https://other.example/api/yggdrasil')}`
  await app.protocol.handle({ url: link })
  await expect.poll(list).toHaveLength(2)
  await service.removeYggdrasilService(server.url)
  expect(await list()).toEqual([['https://other.example/api/yggdrasil', true]])
  await expect(service.addYggdrasilService('example')).rejects.toThrow('Invalid URL')
})
