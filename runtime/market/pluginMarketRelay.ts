import { buffer } from 'node:stream/consumers'
import { Readable } from 'node:stream'
import type { MarketName } from '#shared/market/MarketType'
import { kModrinthAccount } from '../accounts/modrinth/ModrinthAccount.ts'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { dropAnswer, type ProtocolAnswer, type ProtocolBody, type ProtocolRequest } from '../core/protocol/LauncherProtocolHandler.ts'
import { readWhole } from '../core/protocol/readWhole.ts'
import { CURSEFORGE_API_KEY } from '../network/services.ts'
import { findMarketAddress, splitIds } from './marketAddresses.ts'
import { RequestGate } from './RequestGate.ts'

const KEY_MISSING = 'CurseForge needs an API key. Set CURSEFORGE_API_KEY and start the launcher again.'

/** Headers that are passed on to the markets. Others of the browser may identify the user, or belong to the page's site. */
const PASSED_HEADERS = ['accept', 'content-type']

/** Forwards requests under "http://launcher" to the markets, with the keys and tokens that pages and services lack. */
export function pluginMarketRelay(app: LauncherApp) {
  const gates: Record<MarketName, RequestGate> = { modrinth: new RequestGate(), curseforge: new RequestGate() }

  app.protocol.registerHandler('http', async ({ request, response }) => {
    const route = findMarketAddress(request.url)
    if (!route) return
    const { market, address } = route
    if (market === 'curseforge' && !CURSEFORGE_API_KEY) {
      Object.assign(response, { status: 403, headers: { 'content-type': 'text/plain' }, body: KEY_MISSING })
      return
    }

    const headers = Object.fromEntries(Object.entries(request.headers).filter(([name]) => PASSED_HEADERS.includes(name.toLowerCase())))
    // Keys are added only here, not to direct requests to the markets: embedded pages can send those, and read the answers.
    if (market === 'modrinth') Object.assign(headers, await authorize(app, address))
    if (market === 'curseforge') headers['x-api-key'] = CURSEFORGE_API_KEY
    const body = await readBody(request, address)
    const { method, signal } = request
    const ask = (url: URL) => gates[market].send(() => app.protocol.handle({ method, url, headers, body, signal }))
    Object.assign(response, await join(splitIds(address).map(ask)))
  })
}

async function authorize(app: LauncherApp, { pathname }: URL): Promise<Record<string, string>> {
  // Requests by digest reveal which mods are installed, so they are sent without the user's identity.
  if (pathname === '/v2/version_files') return {}
  const token = await (await app.registry.get(kModrinthAccount)).getModrinthAccessToken()
  // Modrinth rejects a token with the prefix "Bearer".
  return token ? { authorization: token } : {}
}

async function readBody({ body }: ProtocolRequest, { pathname }: URL): Promise<Uint8Array | string | undefined> {
  const content = body instanceof Readable ? await buffer(body) : body
  if (!content || pathname !== '/v2/version_files/update') return content
  // Without `algorithm`, Modrinth expects SHA-512.
  return JSON.stringify({ algorithm: 'sha1', ...JSON.parse(Buffer.from(content).toString()) })
}

async function join(asked: Promise<ProtocolAnswer>[]): Promise<ProtocolAnswer> {
  if (asked.length === 1) return asked[0]!
  let failure: ProtocolAnswer | undefined
  try {
    const answers = await Promise.all(asked)
    failure = answers.find(({ status }) => status !== 200)
    if (failure) return failure
    const lists = await Promise.all(answers.map(({ body }) => readList(body)))
    return { status: 200, headers: { 'content-type': 'application/json' }, body: JSON.stringify(lists.flat()) }
  } finally {
    // If the request for one part of the ids fails, the other answers are not read, and their connections have to be closed.
    for (const part of asked)
      part.then(
        (answer) => answer === failure || dropAnswer(answer),
        () => {},
      )
  }
}

const readList = async (body: ProtocolBody = '[]') => JSON.parse(Buffer.from(body instanceof Readable ? await readWhole(body) : body).toString()) as unknown[]
