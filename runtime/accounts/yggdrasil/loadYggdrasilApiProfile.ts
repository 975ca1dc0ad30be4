import { Parser } from 'htmlparser2'
import type { AuthlibInjectorApiProfile, OpenIdConfiguration, YggdrasilApi } from '#shared/accounts/YggdrasilApi'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { findDeviceEndpoint } from './YggdrasilOCIDAuthClient.ts'

/** Header in which a website tells the URL of its authentication server. */
const LOCATION_HEADER = 'x-authlib-injector-api-location'

/** Defaults for what not all authentication servers send, but the schema of `yggdrasil.json` requires. Sign-ins do not need it. */
const UNUSED_BY_SIGN_INS = {
  jwks_uri: '',
  userinfo_endpoint: '',
  subject_types_supported: [],
  id_token_signing_alg_values_supported: [],
  scopes_supported: [],
}

/**
 * Loads the description of an authentication server.
 * @param address URL of the server, or of any page of its website
 * @param known servers that were added before. Their OpenID sign-in is kept if its description cannot be loaded now
 * @returns only the URL if the server does not describe itself
 */
export async function loadYggdrasilApiProfile(address: string, send: typeof fetch, known: YggdrasilApi[]): Promise<YggdrasilApi> {
  const [favicon, description] = await Promise.all([findIcon(address, send), loadDescription(address, send, known)])
  return { url: address, favicon, ...description }
}

/** Whether two URLs of authentication servers are equal, except for a "/" at the end. */
export const isSameServer = (one: string, other: string) => one.replace(/\/$/, '') === other.replace(/\/$/, '')

async function loadDescription(address: string, send: typeof fetch, known: YggdrasilApi[]): Promise<Partial<YggdrasilApi>> {
  const found: Partial<YggdrasilApi> = {}
  try {
    let response = await send(address)
    const location = response.headers.get(LOCATION_HEADER)
    const root = location && new URL(location, response.url || address).href
    if (root && !isSameServer(root, address)) {
      await response.body?.cancel()
      response = await send(root)
      found.url = root
    }
    const answer = await response.json()
    const { 'feature.openid_configuration_url': openIdUrl, ...meta } = answer.meta
    found.authlibInjector = readDescription(answer, meta)
    if (!openIdUrl) return found
    const openId = await send(openIdUrl)
      .then(readOpenIdConfiguration)
      .catch(() => undefined)
    found.ocidConfig = openId ?? known.find(({ url }) => isSameServer(url, found.url ?? address))?.ocidConfig
  } catch {
    // Some authentication servers do not describe themselves, but users can still sign in there.
  }
  return found
}

function readDescription({ skinDomains, signaturePublickey }: any, meta: any): AuthlibInjectorApiProfile {
  return {
    meta: {
      // All properties are kept: the agent in the game knows more features of servers than the launcher does.
      ...meta,
      serverName: toText(meta.serverName),
      implementationName: toText(meta.implementationName),
      implementationVersion: toText(meta.implementationVersion),
      links: { homepage: toText(meta.links?.homepage), register: toText(meta.links?.register) },
      'feature.non_email_login': meta['feature.non_email_login'] === true,
    },
    skinDomains: Array.isArray(skinDomains) ? skinDomains.filter((domain) => typeof domain === 'string') : [],
    signaturePublickey: toText(signaturePublickey),
  }
}

/** Reads a server's OpenID description. Returns undefined if it is not sufficient for signing in. */
async function readOpenIdConfiguration(response: Response): Promise<OpenIdConfiguration | undefined> {
  const answer = await response.json()
  const isUsable = response.ok && [answer.issuer, answer.token_endpoint].every(isHttpUrl)
  return isUsable ? { ...UNUSED_BY_SIGN_INS, ...answer, device_authorization_endpoint: findDeviceEndpoint(answer) } : undefined
}

const toText = (value: unknown) => (typeof value === 'string' ? value : '')

async function findIcon(address: string, send: typeof fetch): Promise<string | undefined> {
  const icon = new URL('/favicon.ico', address).href
  try {
    const response = await send(icon)
    await response.body?.cancel()
    return response.ok ? icon : undefined
  } catch {
    return findLinkedIcon(new URL('/', address).href, send).catch(() => undefined)
  }
}

async function findLinkedIcon(page: string, send: typeof fetch): Promise<string | undefined> {
  let icon: string | undefined
  const parser = new Parser({
    onopentag(name, { rel, href }) {
      if (name === 'link' && rel === 'shortcut icon') icon ??= href
    },
  })
  parser.end(await (await send(page)).text())
  return icon && new URL(icon, page).href
}
