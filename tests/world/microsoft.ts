/*
 * Imitates the chain of services behind a login to the game in tests. Each step accepts only what
 * an earlier step has issued: a code gives Microsoft tokens, the access token gives an Xbox token,
 * this gives an XSTS token for one service, and the XSTS token for the game gives the game token
 * needed for the profile, skins and joining a server. The sets and maps in serveMicrosoft()
 * remember what was issued. Tests share the returned account, so removing a token from its sets
 * revokes it at once.
 */
import { createHash, randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { crc32, deflateSync } from 'node:zlib'
import { json, type WorldAnswer } from './answer.ts'
import type { World, WorldRequest } from './World.ts'

const ISSUER = 'https://login.microsoftonline.com/9188040d-6c67-4c5b-b112-36a304b66dad/v2.0'
const GAME = 'rp://api.minecraftservices.com/'
const XBOX = 'http://xboxlive.com'
const SCOPES = ['XboxLive.signin', 'XboxLive.offline_access', 'openid', 'profile', 'offline_access']

const SKIN = readFileSync(join(import.meta.dirname, '../../ui/assets/steve_skin.png'))

/** Data of an authorisation code, which the request for a token has to match. */
interface Grant {
  redirectUri: string
  /**
   * Hash of the verifier that the token request has to send. If it is empty, no verifier is
   * checked.
   */
  challenge: string
}

/**
 * Serves stand-ins for a Microsoft account and all services that are needed to play with it. Tests can revoke tokens, delay the
 * entry of a device code, and read the player's profile.
 */
export function serveMicrosoft(world: World, { username = 'alex@mail.example', name = 'Alex' } = {}) {
  // Offers the content to the world under an address built from its hash, and returns that
  // address.
  const picture = (content: Buffer | string) => world.offer((sha1) => `https://textures.minecraft.net/texture/${sha1}`, content).url
  const skinOf = (url: string, variant: string) => ({ id: randomUUID(), state: 'ACTIVE', url, variant: variant.toUpperCase() })
  const account = {
    username,
    id: randomUUID(),
    profile: {
      id: digest(name),
      name,
      skins: [skinOf(picture(SKIN), 'slim')],
      capes: Object.entries({ Migrator: [200, 60, 50], Vanilla: [60, 110, 200] }).map(([alias, colour]) => ({
        id: randomUUID(),
        state: 'INACTIVE',
        url: picture(createCape(colour)),
        alias,
      })),
    },
    hasEnteredCode: false,
    /** Refresh tokens that the stand-in accepts. Each can be used only once. */
    refreshTokens: new Set<string>(),
    /** Access tokens that the stand-ins for the game's services accept. */
    gameTokens: new Set<string>(),
    /** Lifetime of the access tokens that the stand-in creates for the game, in seconds. */
    lifetime: 86_400,
  }
  const codes = new Map<string, Grant>()
  // For XSTS, the key is the whole authorization header that a client will send, and the value is
  // the service for which the token was issued.
  const issued = { microsoft: new Set<string>(), xbox: new Set<string>(), xsts: new Map<string, string>() }
  let clientId: string | undefined
  let count = 0

  // Creates a token with the next number if none is given. The default is evaluated only then, so
  // count does not rise here for a token that is passed in.
  const keep = (tokens: Set<string>, token = `secret-${++count}`) => (tokens.add(token), token)
  const refuse = (error: string, error_description = `${error}: 100% no`) => json({ error, error_description }, 400)

  /** Whether a request has the same client id as the others, as all requests of a launcher must. */
  const isKnownClient = (id: string | null) => !!id && (clientId ??= id) === id

  function issueTokens(): WorldAnswer {
    // Times in a JWT are in seconds, not in milliseconds.
    const now = Math.floor(Date.now() / 1000)
    const claims = { iss: ISSUER, aud: clientId, sub: account.id, iat: now, exp: now + 3600, preferred_username: account.username }
    return json({
      token_type: 'Bearer',
      expires_in: 3600,
      access_token: keep(issued.microsoft),
      refresh_token: keep(account.refreshTokens),
      id_token: createWebToken(claims),
    })
  }

  const grants: Record<string, (form: URLSearchParams) => WorldAnswer> = {
    authorization_code(form) {
      const code = form.get('code')!
      const grant = codes.get(code)
      // Removed before the checks, so a failed attempt uses up the code as well.
      codes.delete(code)
      const challenge = createHash('sha256')
        .update(form.get('code_verifier') ?? '')
        .digest('base64url')
      const isRight = grant && grant.redirectUri === form.get('redirect_uri') && (!grant.challenge || grant.challenge === challenge)
      return isRight ? issueTokens() : refuse('invalid_grant')
    },
    // delete() tells whether the token was there, which checks it and uses it up in one step.
    // issueTokens() then hands out its successor.
    refresh_token: (form) => (account.refreshTokens.delete(form.get('refresh_token')!) ? issueTokens() : refuse('invalid_grant')),
    'urn:ietf:params:oauth:grant-type:device_code'(form) {
      if (form.get('device_code') !== 'device') return refuse('expired_token')
      // Stays pending, however often the client asks, until a test sets hasEnteredCode.
      return account.hasEnteredCode ? issueTokens() : refuse('authorization_pending')
    },
  }

  world.on('login.microsoftonline.com', ({ url, body }) => {
    // Parameters can be in the address, as when the login page is opened, or in the body as a
    // form. The body is read only if the address has none.
    const form = new URLSearchParams(url.search || body.toString())
    const operation = url.pathname.replace('/consumers/oauth2/v2.0/', '')
    // Has to come before all operations, as issueTokens() puts the clientId that is set here into
    // its claims.
    if (!isKnownClient(form.get('client_id'))) return refuse('unauthorized_client')
    // A request without a scope passes. Otherwise all of SCOPES have to be there, in any order,
    // and others may be added.
    if (form.has('scope') && !SCOPES.every((scope) => form.get('scope')!.split(' ').includes(scope))) return refuse('invalid_scope')
    if (operation === 'authorize') {
      const redirect = new URL(form.get('redirect_uri')!)
      // hostname does not include the port, so a launcher can listen on any.
      if (redirect.hostname !== 'localhost' || redirect.pathname !== '/auth/code') return refuse('invalid_request')
      const code = `secret-${++count}`
      // Stored before the code and state are added, as the token request has to repeat the address
      // without them.
      codes.set(code, { redirectUri: redirect.href, challenge: form.get('code_challenge') ?? '' })
      redirect.searchParams.set('code', code)
      redirect.searchParams.set('state', form.get('state') ?? '')
      return { status: 302, headers: { location: redirect.href } }
    }
    if (operation === 'devicecode') {
      const verification_uri = 'https://www.microsoft.example/link'
      return json({ device_code: 'device', user_code: 'ABCD1234', verification_uri, expires_in: 900, interval: 1 })
    }
    // An unknown operation or grant type gives undefined instead of an error answer.
    return operation === 'token' ? grants[form.get('grant_type')!]?.(form) : undefined
  })

  world.on('user.auth.xboxlive.com', ({ body }) => {
    const { Properties, RelyingParty } = JSON.parse(body.toString())
    // RpsTicket holds the Microsoft access token, with or without "d=" before it.
    const isRight =
      Properties.SiteName === 'user.auth.xboxlive.com' &&
      RelyingParty === 'http://auth.xboxlive.com' &&
      issued.microsoft.has(Properties.RpsTicket.replace(/^d=/, ''))
    return isRight ? json({ Token: keep(issued.xbox) }) : { status: 401 }
  })

  world.on('xsts.auth.xboxlive.com', ({ body }) => {
    const { Properties, RelyingParty } = JSON.parse(body.toString())
    if (!issued.xbox.has(Properties.UserTokens[0]) || ![GAME, XBOX].includes(RelyingParty)) return { status: 401 }
    const Token = `secret-${++count}`
    // Stores the header that a client builds from the answer, such as "XBL3.0 x=hash;secret-5".
    // The uhs below has to stay equal to the "hash" here, or later requests will not be
    // recognised.
    issued.xsts.set(`XBL3.0 x=hash;${Token}`, RelyingParty)
    return json({ Token, DisplayClaims: { xui: [{ uhs: 'hash', ...(RelyingParty === XBOX && { xid: '1234' }) }] } })
  })

  world.on('profile.xboxlive.com', ({ headers }) => {
    // An XSTS token for the game is refused here, since only the one for Xbox maps to this
    // service.
    if (issued.xsts.get(headers.authorization!) !== XBOX) return { status: 403 }
    return json({ profileUsers: [{ settings: [{ id: 'PublicGamerpic', value: 'https://images.example/alex.png' }] }] })
  })

  const hasGameToken = ({ headers }: WorldRequest) => account.gameTokens.has((headers.authorization ?? '').replace('Bearer ', ''))
  // Makes at most one cape active. Without an id no cape matches, so all of them are taken off.
  const wear = (capeId?: string) => {
    for (const cape of account.profile.capes) cape.state = cape.id === capeId ? 'ACTIVE' : 'INACTIVE'
  }

  world.on('api.minecraftservices.com', async (request) => {
    const { method, url, headers, body } = request
    // Has to come before the check for a game token, as this is where a client gets its first one.
    if (url.pathname === '/authentication/login_with_xbox') {
      if (issued.xsts.get(JSON.parse(body.toString()).identityToken) !== GAME) return { status: 401 }
      // The rising count in the claims makes each token different.
      const access_token = keep(account.gameTokens, createWebToken({ secret: ++count }))
      return json({ username: account.id, access_token, expires_in: account.lifetime })
    }
    if (!hasGameToken(request)) return json({ path: url.pathname, errorMessage: 'Unauthorized' }, 401)
    // Matches only if the name ends the path, so that a question whether a name is available is
    // not taken for a change of name.
    const [, newName] = /^\/minecraft\/profile\/name\/([^/]+)$/.exec(url.pathname) ?? []
    // Nothing remains of the path for the profile itself, which is why the comparison below is
    // with 'GET ', including the space.
    const operation = `${method} ${url.pathname.replace('/minecraft/profile', '')}`
    if (operation === 'GET /entitlements/mcstore') return json({ items: [{ name: 'game_minecraft' }] })
    if (operation === 'GET /namechange') return json({ nameChangeAllowed: true })
    if (operation.endsWith('/available')) return json({ status: 'AVAILABLE' })
    // Changes do not return here but go on to the end, so that each answers with the whole changed
    // profile. The profile's id stays the same when the name changes.
    if (method === 'PUT' && newName) account.profile.name = decodeURIComponent(newName)
    else if (operation === 'POST /skins') account.profile.skins = [await readSkin(headers['content-type']!, body)]
    else if (operation === 'DELETE /skins/active') account.profile.skins = []
    else if (operation === 'DELETE /capes/active') wear()
    else if (operation === 'PUT /capes/active') wear(JSON.parse(body.toString()).capeId)
    else if (operation !== 'GET ') return undefined
    return json(account.profile)
  })

  async function readSkin(type: string, body: Buffer) {
    if (type === 'application/json') {
      const { url, variant } = JSON.parse(body.toString())
      return skinOf(url, variant)
    }
    // Response can parse the form, but needs the content type for it, which holds the boundary
    // between the parts.
    const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } }).formData()
    const file = Buffer.from(await (form.get('file') as File).arrayBuffer())
    return skinOf(picture(file), String(form.get('variant')))
  }

  world.on('sessionserver.mojang.com', ({ url, body }) => {
    if (url.pathname !== '/session/minecraft/join') return undefined
    return { status: account.gameTokens.has(JSON.parse(body.toString()).accessToken) ? 204 : 403 }
  })

  world.on('api.mojang.com', (request) => {
    if (!hasGameToken(request)) return { status: 401 }
    return request.url.pathname === '/user/security/location' ? { status: 204 } : json([])
  })

  return account
}

/** Creates a JWT for tests. Like all secrets in this file, it contains the word "secret", so that tests can search logs and files for it. */
const createWebToken = (claims: object) =>
  [{ alg: 'RS256' }, claims].map((part) => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.') + '.secret'

/**
 * Builds a PNG of 64 by 32 pixels in a single colour. Different colours give different content,
 * and so each cape gets an address of its own.
 */
function createCape(colour: number[]): Buffer {
  const [width, height] = [64, 32]
  // The length counts the data alone, while the checksum also covers the type, as the PNG format
  // demands.
  const chunk = (type: string, data: Buffer) => {
    const named = Buffer.concat([Buffer.from(type), data])
    const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)]
    length.writeUInt32BE(data.length)
    checksum.writeUInt32BE(crc32(named))
    return Buffer.concat([length, named, checksum])
  }
  // Width and height take four bytes each, with the highest first. Writing them into the last byte
  // works only for sizes below 256. The 8 and 2 mean eight bits per channel and RGB without
  // transparency.
  const header = Buffer.from([0, 0, 0, width, 0, 0, 0, height, 8, 2, 0, 0, 0])
  // A row starts with a byte of 0, for no filter, followed by three bytes per pixel: 1 + 64 * 3 =
  // 193 bytes. alloc() repeats the colour to fill them.
  const row = Buffer.concat([Buffer.alloc(1), Buffer.alloc(width * 3, Buffer.from(colour))])
  const rows = deflateSync(Buffer.concat(Array(height).fill(row)))
  const signature = Buffer.from('89504e470d0a1a0a', 'hex')
  return Buffer.concat([signature, chunk('IHDR', header), chunk('IDAT', rows), chunk('IEND', Buffer.alloc(0))])
}

/**
 * Gives 32 hexadecimal digits, the form of a player's id without hyphens. The same name gives the
 * same id in each run, unlike the random id of the account.
 */
const digest = (text: string) => createHash('md5').update(text).digest('hex')
