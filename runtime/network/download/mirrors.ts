import { AnswerError, readJson } from '#shared/network/readJson'
import type { ApiSet, Settings } from '#shared/state/Settings'
import type { ResolvedLibrary, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { FORGE_MAVEN, GAME_ASSETS } from '../services.ts'
import { joinUrl, replaceHost } from './urls.ts'

type MirrorSettings = Pick<Settings, 'apiSets' | 'apiSetsPreference'>

/** Mirrors for the files of the game, the preferred one first. */
export function getApiSets({ apiSets, apiSetsPreference }: MirrorSettings): ApiSet[] {
  const preferred = apiSets.find(({ name }) => name === apiSetsPreference)
  return preferred ? [preferred, ...apiSets.filter((set) => set !== preferred)] : [...apiSets]
}

/**
 * Whether mirrors are tried before the official servers.
 * @param inside whether the network lies in mainland China, where the official servers are slow
 */
export function shouldOverrideApiSet({ apiSetsPreference }: MirrorSettings, inside: boolean): boolean {
  return apiSetsPreference === '' ? inside : apiSetsPreference !== 'mojang'
}

/** URLs for the files of the game, in the order in which they are tried. */
export interface InstallMirrors {
  /** URLs of a version's JSON file, by its entry in the game's list of versions. */
  json(version: { url: string }): string[]
  client(version: Pick<ResolvedVersion, 'downloads'>): string[]
  server(version: Pick<ResolvedVersion, 'downloads'>): string[]
  assetsIndexUrl(version: Pick<ResolvedVersion, 'assetIndex'>): string[]
  /** URLs of the file that configures the game's log. */
  logConfig(file: { url: string }): string[]
  assetsHost: string[]
  libraryHost(library: Pick<ResolvedLibrary, 'name' | 'path' | 'download'>): string[]
}

export function getInstallMirrors(settings: MirrorSettings, inside: boolean): InstallMirrors {
  const mirrors = getApiSets(settings).map(({ url }) => url)
  const isPreferred = settings.apiSets.some(({ name }) => name === settings.apiSetsPreference)
  /** The mirror that the user prefers is tried several times before the official server. */
  const chances = isPreferred ? [mirrors[0]!, mirrors[0]!, mirrors[0]!] : []
  const order = (official: string, at: (mirror: string) => string) =>
    shouldOverrideApiSet(settings, inside) ? [...[...mirrors, ...chances].map(at), official] : [official, ...mirrors.map(at)]
  const orderHosts = (official?: string) => (official ? order(official, (mirror) => replaceHost(official, mirror)) : [])

  return {
    json: ({ url }) => orderHosts(url),
    client: ({ downloads }) => orderHosts(downloads.client?.url),
    server: ({ downloads }) => orderHosts(downloads.server?.url),
    assetsIndexUrl: ({ assetIndex }) => orderHosts(assetIndex?.url),
    logConfig: ({ url }) => orderHosts(url),
    assetsHost: order(GAME_ASSETS, (mirror) => `${mirror}/assets`),
    libraryHost({ name, path, download }) {
      const urls = order(download.url, (mirror) => joinUrl(`${mirror}/maven`, path))
      const isElsewhere = ['mojang', 'minecraft', 'fabric', 'optifine'].some((vendor) => name.includes(vendor))
      return name.includes('forge') || !isElsewhere ? [...urls, joinUrl(FORGE_MAVEN, path)] : urls
    },
  }
}

/** Maven repositories with Forge, NeoForge and their libraries, in the order in which they are tried. */
export function getForgeMavens(settings: MirrorSettings, inside: boolean): string[] {
  return orderForForge(settings, inside, FORGE_MAVEN, (mirror) => `${mirror}/maven`)
}

/** URLs of the file that translates the obfuscated names in the game's code. */
export function getMappingUrls(settings: MirrorSettings, inside: boolean, official: string): string[] {
  return orderForForge(settings, inside, official, (mirror) => replaceHost(official, mirror))
}

function orderForForge(settings: MirrorSettings, inside: boolean, official: string, at: (mirror: string) => string): string[] {
  const mirrors = getApiSets(settings).map(({ url }) => at(url))
  return shouldOverrideApiSet(settings, inside) ? [...mirrors, official] : [official, ...mirrors]
}

/**
 * Reads how a mod loader starts the game. The official service and all mirrors are asked at once; the first good answer counts.
 * @param folder path of the loader's metadata on mirrors, such as "/fabric-meta"
 */
export function createMetadataReader(send: typeof fetch, settings: MirrorSettings, folder: string) {
  async function read(url: string): Promise<object> {
    const response = await send(url)
    const message = `Failed to fetch ${url}`
    const profile = await readJson<object>(response, url, message)
    // A network's sign-in page may be JSON, too.
    if (!Object(profile).mainClass) throw new AnswerError(message, url, response.status)
    return profile
  }

  return async (address: string): Promise<object> => {
    const urls = getApiSets(settings).map(({ url }) => {
      const mirrored = new URL(replaceHost(address, url))
      mirrored.pathname = joinUrl(new URL(url).pathname, joinUrl(folder, mirrored.pathname))
      return mirrored.href
    })
    return Promise.any([address, ...urls].map(read))
  }
}
