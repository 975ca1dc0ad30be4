import type { MarketName } from '#shared/market/MarketType'
import { CURSEFORGE_API, MODRINTH_API } from '../network/services.ts'

/** Targets in the markets' APIs for paths under "http://launcher". The first match is used. */
const ROUTES: { path: RegExp; market: MarketName; target: string }[] = [
  // Changelogs are left out: those of a popular project take megabytes, and pages show only one at a time.
  {
    path: /^\/v1\/modrinth\/project\/([^/]+)\/versions$/,
    market: 'modrinth',
    target: `${MODRINTH_API}/v2/project/$1/version?include_changelog=false`,
  },
  { path: /^\/v1\/modrinth\/v3\/(.*)$/, market: 'modrinth', target: `${MODRINTH_API}/v3/$1` },
  { path: /^\/v1\/modrinth\/(.*)$/, market: 'modrinth', target: `${MODRINTH_API}/v2/$1` },
  { path: /^\/v1\/curseforge\/(.*)$/, market: 'curseforge', target: `${CURSEFORGE_API}/v1/$1` },
  { path: /^\/v1\/fingerprints\/(.*)$/, market: 'curseforge', target: `${CURSEFORGE_API}/v1/fingerprints/$1` },
]

/** Finds the market and its URL for a URL under "http://launcher". */
export function findMarketAddress({ host, pathname, searchParams }: URL): { market: MarketName; address: URL } | undefined {
  const route = host === 'launcher' ? ROUTES.find(({ path }) => path.test(pathname)) : undefined
  if (!route) return undefined
  const address = new URL(pathname.replace(route.path, route.target))
  // The markets reject some parameters without a value.
  for (const [name, value] of searchParams) if (value) address.searchParams.append(name, value)
  return { market: route.market, address }
}

/** Maximum number of ids in one URL. Longer lists are requested in parts. */
const LONGEST_LIST = 100

export function splitIds(address: URL): URL[] {
  const ids: string[] = JSON.parse(address.searchParams.get('ids') ?? '[]')
  if (ids.length <= LONGEST_LIST) return [address]
  return Array.from({ length: Math.ceil(ids.length / LONGEST_LIST) }, (_, part) => {
    const url = new URL(address)
    url.searchParams.set('ids', JSON.stringify(ids.slice(part * LONGEST_LIST, (part + 1) * LONGEST_LIST)))
    return url
  })
}
