import { createHash, verify } from 'node:crypto'
import { MockAgent } from 'undici'
import { beforeEach, expect, test } from 'vitest'
import type { GameProfileAndTexture, UserProfile } from '#shared/accounts/UserProfile'
import { createTestFolder } from '#tests/support/folders'
import { startUserService } from '#tests/support/startUserService'
import type { ProtocolInput } from '../../core/protocol/LauncherProtocolHandler.ts'
import { kPeerFacade } from '../../core/registry/PeerFacade.ts'
import { getOfflineUUID } from '../offline.ts'
import { pluginYggdrasilHandler } from './pluginYggdrasilHandler.ts'

const SESSIONS = '/yggdrasil/sessionserver/session/minecraft'

const createPlayer = (name: string, skin = '', cape?: string): GameProfileAndTexture => ({
  id: getOfflineUUID(name),
  name,
  textures: { SKIN: { url: skin, metadata: { model: 'slim' } }, ...(cape && { CAPE: { url: cape } }) },
})

const createAccount = (authority: string, ...players: GameProfileAndTexture[]) =>
  ({
    id: `x://${players[0]!.name}@dev`,
    authority,
    username: 'account',
    profiles: Object.fromEntries(players.map((player) => [player.id, player])),
  }) as UserProfile

const [alex, kai, sam] = [createPlayer('Alex', 'http://launcher/skin'), createPlayer('Kai'), createPlayer('Sam')]
let secrets: Map<string, string>
let launcher: Awaited<ReturnType<typeof startUserService>>

beforeEach(async () => {
  secrets = new Map()
  launcher = await startUserService({ appDataPath: createTestFolder(), secrets, dispatcher: new MockAgent() })
  const { app, service } = launcher
  pluginYggdrasilHandler(app)
  app.protocol.registerHandler('http', ({ request: { url, headers }, response }) => {
    if (url.href === 'http://launcher/skin') Object.assign(response, { status: 200, body: `picture ${JSON.stringify(headers)}` })
  })
  const state = await service.getUserState()
  state.userProfile(createAccount('x://dev', alex))
  state.userProfile(createAccount('x://dev', kai))
  state.userProfile(createAccount('x://microsoft', sam))
  return () => launcher.quit()
})

const ask = (url: string, options?: Partial<ProtocolInput>) => launcher.app.protocol.handle({ url, ...options })

async function askForPlayer(path: string) {
  const { status, body } = await ask(SESSIONS + path)
  if (status === 204) return undefined
  const { id, name, properties } = JSON.parse(body as string)
  const [, { value, signature }] = properties
  return { id, name, value, signature, ...JSON.parse(Buffer.from(value, 'base64').toString()) }
}

test('games find the players of every offline account, and can check what they are told', async () => {
  expect((await ask(`${SESSIONS}/join`, { method: 'POST', body: 'anything' })).status).toBe(204)
  const id = alex.id.replaceAll('-', '')
  const known = await askForPlayer('/hasJoined?username=Alex&serverId=1')
  expect(known).toMatchObject({ id, name: 'Alex', signature: undefined, profileId: alex.id })
  expect(known!.textures).toEqual({
    SKIN: { url: expect.stringMatching(/^http:\/\/localhost:\d+\/yggdrasil\/textures\/[0-9a-f]{40}$/), metadata: { model: 'slim' } },
  })
  expect(await askForPlayer(`/profile/${kai.id.replaceAll('-', '')}`)).toMatchObject({ name: 'Kai', textures: {}, signature: undefined })
  for (const path of ['/hasJoined?username=Sam', '/hasJoined', '/profile/unknown']) expect(await askForPlayer(path), path).toBeUndefined()

  const { value, signature } = (await askForPlayer(`/profile/${id}?unsigned=false`))!
  const { signaturePublickey: key, skinDomains } = JSON.parse((await ask('/yggdrasil')).body as string)
  expect(skinDomains).toEqual(['localhost'])
  expect(verify('RSA-SHA1', Buffer.from(value), key, Buffer.from(signature, 'base64'))).toBe(true)
  expect([...secrets.values()]).toEqual([expect.stringContaining('PRIVATE KEY')])
})

test('the next start signs with the same key, and a damaged one is replaced', async () => {
  const startAgain = async () => {
    pluginYggdrasilHandler(launcher.app)
    return JSON.parse((await ask('/yggdrasil/')).body as string).signaturePublickey
  }
  const key = await startAgain()
  expect(await startAgain()).toBe(key)
  secrets.set([...secrets.keys()][0]!, 'damaged')
  expect(await startAgain()).not.toBe(key)
})

test('other players are found by an id without dashes, and lead to pictures of the internet alone', async () => {
  const [skin, cape] = ['https://pictures.example/skin', 'http://launcher/skin?of=mine']
  const peer = createPlayer('Robin', skin, cape)
  launcher.app.registry.register(kPeerFacade, {
    queryGameProfile: (key) => [peer, createPlayer('Alex')].find(({ id, name }) => key === id || key === name),
    getHttpDownloadUrl: String,
    getSharedNow: async (files) => files,
  })
  launcher.app.protocol.registerHandler('https', ({ response }) => void (response.status = 200))
  const getTexture = (url: string, method?: string) =>
    ask(`/yggdrasil/textures/${createHash('sha1').update(url).digest('hex')}`, { method, headers: { cookie: 'secret' } })

  expect((await getTexture(skin)).status).toBe(404)
  const found = await askForPlayer(`/profile/${peer.id.replaceAll('-', '')}`)
  expect(Object.keys(found!.textures)).toEqual(['SKIN'])
  expect((await ask(new URL(found!.textures.SKIN.url).pathname)).status).toBe(200)
  expect((await getTexture(cape)).status).toBe(404)
  expect(await askForPlayer('/hasJoined?username=Alex')).toHaveProperty('textures.SKIN')

  expect((await getTexture('http://launcher/skin')).body).toBe('picture {}')
  expect((await getTexture('http://launcher/skin', 'POST')).status).toBe(404)
  expect((await ask('/yggdrasil/anything')).status).toBe(404)
})
