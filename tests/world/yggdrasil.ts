/*
 * Simulates an authentication server in memory, and a Java agent with the metadata needed to
 * download it. One handler for the host strips the API prefix from the path and passes the request
 * on to sign-in, profile or texture code. Sign-in fills `tokens`, which texture changes consult
 * before they write to `textures`, and profile answers read that object again at each request.
 * Tests get these same collections, so their changes take effect at the next request.
 */
import { createHash } from 'node:crypto'
import { json, type WorldAnswer } from './answer.ts'
import { compileJava, createJar } from './jars.ts'
import type { World, WorldRequest } from './World.ts'

const LOCATION_HEADER = 'X-Authlib-Injector-API-Location'

interface YggdrasilAccount {
  username: string
  password: string
  name: string
  /** Names of further players of the account. */
  otherNames?: string[]
}

/**
 * Serves a stand-in for an authentication server that is not the official one. Tests can revoke its tokens and read uploaded
 * skins. `url` is the URL of its API, to which its website refers in a header.
 */
export function serveYggdrasil(world: World, account: YggdrasilAccount, host = 'accounts.example') {
  const url = `https://${host}/api/yggdrasil`
  const userId = digest(account.username)
  const profiles = [account.name, ...(account.otherNames ?? [])].map((name) => ({ id: digest(name), name }))
  const [profile] = profiles as [(typeof profiles)[0]]
  /** Access tokens that the stand-in accepts, each with the player that it belongs to. */
  const tokens = new Map<string, typeof profile | undefined>()
  /** Access tokens that have expired, and can only be used to get a new one. */
  const expired = new Set<string>()
  let tokenCount = 0
  // Belongs to the first player alone, with upper-case types as keys. There is no CAPE until a
  // request sets one.
  const textures: Record<string, { url: string; metadata?: { model: string } }> = {
    SKIN: { url: `https://${host}/textures/first` },
  }

  const refuse = (errorMessage: string) => json({ error: 'ForbiddenOperationException', errorMessage }, 403)
  // Stores the token even if no player is chosen yet. A key with the value undefined therefore
  // means a valid token without a player, which is why validity is tested with `has` and not with
  // `get`.
  const signIn = (clientToken: string, selectedProfile?: typeof profile) => {
    const accessToken = `token-${++tokenCount}`
    tokens.set(accessToken, selectedProfile)
    return json({ accessToken, clientToken, availableProfiles: profiles, selectedProfile, user: { id: userId } })
  }

  const operations: Record<string, (body: any) => WorldAnswer> = {
    // An account with a single player gets it at once. With several, the token stays without a
    // player until the client names one in a refresh.
    authenticate: ({ username, password, clientToken }) =>
      username === account.username && password === account.password
        ? signIn(clientToken, profiles.length === 1 ? profile : undefined)
        : refuse('Invalid credentials. Invalid username or password.'),
    // With two players, signing in gives token-1 without a player, and refreshing it with a chosen
    // one gives token-2 for that player. Naming a player again with token-2 is answered with 400,
    // before the deletion, so token-2 stays valid. `delete` returns false for an unknown token, so
    // each token can be exchanged once. Expired ones are accepted here.
    refresh({ accessToken, clientToken, selectedProfile }) {
      const known = tokens.get(accessToken)
      if (known && selectedProfile) return json({ error: 'IllegalArgumentException', errorMessage: 'Access token already has a profile assigned.' }, 400)
      return tokens.delete(accessToken) ? signIn(clientToken, known ?? selectedProfile) : refuse('Invalid token.')
    },
    // An expired token has to stay in `tokens` as well, or the refresh that should replace it
    // would be refused.
    validate: ({ accessToken }) => (tokens.has(accessToken) && !expired.has(accessToken) ? { status: 204 } : refuse('Invalid token.')),
  }

  /** Handles requests that upload a player's texture, set it by URL, or delete it. */
  async function changeTexture({ method, url: { searchParams }, headers, body }: WorldRequest, type: string): Promise<WorldAnswer> {
    if (!tokens.has((headers.authorization ?? '').replace('Bearer ', ''))) return json({ error: 'Unauthorized' }, 401)
    if (method === 'DELETE') delete textures[type]
    else if (method === 'POST') textures[type] = { url: searchParams.get('url')!, metadata: { model: searchParams.get('model')! } }
    else {
      // The original content type is passed on because it contains the boundary that separates the
      // parts of the form.
      const form = await new Response(new Uint8Array(body), { headers: { 'content-type': headers['content-type']! } }).formData()
      const picture = Buffer.from(await (form.get('file') as File).arrayBuffer())
      // The address contains the hash of the picture, so a different picture gets a different URL.
      textures[type] = { url: world.offer((sha1) => `https://${host}/textures/${sha1}`, picture).url }
    }
    return { status: 204 }
  }

  world.on(host, (request) => {
    // For example, /api/yggdrasil/authserver/refresh becomes /authserver/refresh, with the area
    // authserver and the name refresh.
    const path = request.url.pathname.replace('/api/yggdrasil', '')
    const [, area, name] = path.split('/')
    // Compares the full path and comes before the metadata check, as the website's root and the
    // API's root with a slash both end up as "/" once the prefix is removed.
    if (request.url.pathname === '/') return { body: '<h1>Welcome</h1>', headers: { [LOCATION_HEADER]: '/api/yggdrasil/' } }
    if (path === '' || path === '/') return json(metadataOf(host))
    if (area === 'authserver') return operations[name](JSON.parse(request.body.toString()))
    const player = profiles.find(({ id }) => path === `/sessionserver/session/minecraft/profile/${id}`)
    if (player) {
      // Textures travel as JSON in Base64 within a property. Players other than the first get an
      // empty set.
      const value = Buffer.from(JSON.stringify({ ...player, textures: player === profile ? textures : {} })).toString('base64')
      const uploadable = { name: 'uploadableTextures', value: 'skin,cape' }
      return json({ ...player, properties: [{ name: 'textures', value }, uploadable] })
    }
    // Without a match, `type` is undefined and so is the answer. A path that ends in /skin changes
    // the key SKIN.
    const [, type] = new RegExp(`^/api/user/profile/${profile.id}/(skin|cape)$`).exec(path) ?? []
    return type ? changeTexture(request, type.toUpperCase()) : undefined
  })

  return { url, profile, profiles, tokens, expired, textures }
}

/** Serves a stand-in for authlib-injector, which only prints that it was loaded. Returns its jar, which mirrors can serve too. */
export async function serveAuthlibInjector(world: World) {
  const source = 'public class Agent { public static void premain(String server) { System.out.println("Agent for " + server); } }'
  // Java finds the agent class through `Premain-Class`. The final line break matters, since a
  // manifest's last line may be ignored without one.
  const manifest = 'Manifest-Version: 1.0\nPremain-Class: Agent\n'
  const jar = await createJar({ ...(await compileJava(undefined, { 'Agent.java': source })), 'META-INF/MANIFEST.MF': manifest })
  const { url } = world.offer('https://authlib-injector.yushi.moe/artifact/53/authlib-injector-1.2.5.jar', jar)
  // Computed from the very bytes that are offered, so a client that compares the checksum accepts
  // the download.
  const sha256 = createHash('sha256').update(jar).digest('hex')
  const latest = { build_number: 53, version: '1.2.5', download_url: url, checksums: { sha256 } }
  world.offer('https://authlib-injector.yushi.moe/artifact/latest.json', JSON.stringify(latest))
  return jar
}

/**
 * Gives 32 hexadecimal digits, the length of a UUID without dashes, and the same id for the same
 * name in each run.
 */
const digest = (text: string) => createHash('md5').update(text).digest('hex')

const metadataOf = (host: string) => ({
  meta: {
    serverName: 'Accounts of the test internet',
    implementationName: 'test',
    implementationVersion: '1.0',
    links: { homepage: `https://${host}/`, register: `https://${host}/register` },
    'feature.non_email_login': true,
  },
  skinDomains: [host],
  signaturePublickey: '-----BEGIN PUBLIC KEY-----\n-----END PUBLIC KEY-----\n',
})
