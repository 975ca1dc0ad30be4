import { toValue, type MaybeRefOrGetter } from 'vue'
import { AnswerError } from '#shared/network/readJson'
import { BMCL_MIRROR_URL, FABRIC_META, FORGE_DOWNLOADS, GAME_META, LABYMOD_RELEASES, NEOFORGED_MAVEN, QUILT_META } from '#shared/network/services'
import type { LabyModManifest, MinecraftVersionEntry, OptifineVersion } from '#shared/services/InstallService'
import type { CachedFetch } from '../../shell/cache/fetchCache.ts'
import { parseForgePage, type ForgeVersionEntry } from './parseForgePage.ts'
import { fetchList, preferOfficial, takeFirst } from './sources.ts'

// Lists of the versions that can be installed. `useCachedFetch` keeps a list up to date, `getCached` reads it once.

interface MinecraftVersionManifest {
  latest: { release: string; snapshot: string }
  versions: MinecraftVersionEntry[]
}

/** A version of the Fabric or Quilt loader. Each works with every version of the game. */
export interface LoaderVersion {
  version: string
  /** Whether this version of the loader is stable. Missing in Quilt's list. */
  stable?: boolean
  [field: string]: unknown
}

const askBoth = <Answer>(official: string, mirror: string, signal?: AbortSignal, name?: keyof Answer) =>
  [fetchList(official, signal, name), fetchList(BMCL_MIRROR_URL + mirror, signal, name)] as const

export const useMinecraftVersions: CachedFetch<MinecraftVersionManifest> = {
  key: '/minecraft-versions',
  fetcher(signal) {
    const path = '/mc/game/version_manifest.json'
    return takeFirst(...askBoth<MinecraftVersionManifest>(GAME_META + path, path, signal, 'versions'))
  },
}

export const useFabricGameVersions: CachedFetch<string[]> = {
  key: '/fabric-game-versions',
  fetcher: async (signal) => getVersions(await preferOfficial(...askLoader(FABRIC_META, '/v2/versions/game', '/fabric-meta', signal))),
}

export const useFabricLoaderVersions: CachedFetch<LoaderVersion[]> = {
  key: '/fabric-versions',
  fetcher: (signal) => takeFirst(...askLoader(FABRIC_META, '/v2/versions/loader', '/fabric-meta', signal)),
}

export const useQuiltGameVersions: CachedFetch<string[]> = {
  key: '/quilt-game-versions',
  fetcher: async (signal) => getVersions(await preferOfficial(...askLoader(QUILT_META, '/v3/versions/game', '/quilt-meta', signal))),
}

export const useQuiltLoaderVersions: CachedFetch<LoaderVersion[]> = {
  key: '/quilt-versions',
  fetcher: (signal) => takeFirst(...askLoader(QUILT_META, '/v3/versions/loader', '/quilt-meta', signal)),
}

const askLoader = (service: string, path: string, mirrorFolder: string, signal?: AbortSignal) =>
  askBoth<LoaderVersion[]>(service + path, mirrorFolder + path, signal)
const getVersions = (entries: { version: string }[]) => entries.map(({ version }) => version)

export const useNeoForgedVersions = (minecraft: MaybeRefOrGetter<string>): CachedFetch<string[]> => ({
  key: () => `/neoforged-versions/${toValue(minecraft)}`,
  async fetcher(signal) {
    const game = toValue(minecraft)
    if (!game) return []
    // NeoForge for 1.20.1 was still called Forge, and its versions begin with that of the game. Builds for a snapshot end with the
    // snapshot's name, and begin like those for the coming release.
    const [release, snapshot] = game.split(/-(.*)/)
    const [artifact, prefix] = game === '1.20.1' ? ['forge', '1.20.1-'] : ['neoforge', getNeoForgedPrefix(release!)]
    const isForGame = (version: string) => version.split('+')[1] === snapshot
    const path = `/api/maven/versions/releases/net/neoforged/${artifact}`
    const all = fetchList<{ versions: string[] }>(NEOFORGED_MAVEN + path, signal, 'versions')
    return takeFirst(
      all.then(({ versions }) => versions.filter((version) => version.startsWith(prefix) && isForGame(version))),
      fetchList<{ version: string }[]>(`${BMCL_MIRROR_URL}/neoforge/list/${game}`, signal).then((entries) => getVersions(entries).filter(isForGame)),
    )
  },
})

/** Returns the beginning of NeoForge's versions: "21.1." for 1.21.1, "21.0." for 1.21, and "26.1.0." for 26.1. */
function getNeoForgedPrefix(minecraft: string): string {
  const segments = [...minecraft.split('.'), '0', '0'].slice(0, 3)
  return `${(segments[0] === '1' ? segments.slice(1) : segments).join('.')}.`
}

export const useForgeVersions = (minecraft: MaybeRefOrGetter<string>): CachedFetch<ForgeVersionEntry[]> => ({
  key: () => `/forge-versions/${toValue(minecraft)}`,
  async fetcher(signal) {
    const game = toValue(minecraft)
    if (!game) return []
    return takeFirst(fetchForgePage(game, signal), fetchMirroredForgeVersions(game, signal))
  },
})

async function fetchForgePage(minecraft: string, signal?: AbortSignal): Promise<ForgeVersionEntry[]> {
  const url = `${FORGE_DOWNLOADS}/net/minecraftforge/forge/index_${minecraft}.html`
  const response = await fetch(url, { signal })
  // 404: Forge does not exist for this version of the game.
  if (response.status === 404) return []
  const versions = response.ok ? parseForgePage(await response.text()) : []
  // This is no download page of Forge, as each of them lists some versions.
  if (versions.length === 0) throw new AnswerError(`Failed to load ${url}`, url, response.status)
  return versions
}

async function fetchMirroredForgeVersions(minecraft: string, signal?: AbortSignal): Promise<ForgeVersionEntry[]> {
  type Entry = { mcversion: string; version: string; modified: string }
  const entries = await fetchList<Entry[]>(`${BMCL_MIRROR_URL}/forge/minecraft/${minecraft}`, signal)
  return entries.map(({ mcversion, version, modified }) => ({ mcversion, version, type: 'common', date: modified }))
}

export const useLabyModManifest: CachedFetch<LabyModManifest> = {
  key: '/labymod',
  fetcher: (signal) => fetchList(`${LABYMOD_RELEASES}/api/v1/manifest/production/latest.json`, signal, 'minecraftVersions'),
}

/** The main process answers this request, from OptiFine's website or from the mirror, depending on the settings. */
export const optifineVersions: CachedFetch<OptifineVersion[]> = {
  key: '/optifine-versions',
  fetcher: (signal) => fetchList(`${BMCL_MIRROR_URL}/optifine/versionList`, signal),
}
