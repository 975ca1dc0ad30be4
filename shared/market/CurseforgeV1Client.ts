/*
 * Turns questions about CurseForge projects, files, categories and fingerprints into HTTP requests
 * and hands back typed answers. Each public method builds a path with a query or a JSON body and
 * passes it to the inherited `read`, most of them through `readData`, which adds the common path
 * prefix and unwraps the `data` field. A blank goes along with each request and supplies defaults
 * for what the answer omits. A refused request or an answer of the wrong shape rejects with
 * `CurseforgeApiError`. No call changes the client, so calls may run in any order or at once.
 */
import {
  CURSEFORGE_GAME_ID,
  type CurseforgeCategory,
  type CurseforgeFile,
  type CurseforgeFingerprintFuzzyMatches,
  type CurseforgeFingerprintMatches,
  type CurseforgeMod,
  type CurseforgePage,
  type ModLoaderType,
  type ModsSearchSortField,
} from './curseforge.ts'
import { CATEGORY, FILE, FILES_PAGE, MOD, MODS_PAGE } from './curseforgeBlanks.ts'
import type { Blank } from './fillAnswer.ts'
import { MARKET_RELAY, MarketApiError, MarketClient, type MarketClientOptions, type ClientRequest, jsonBody } from './MarketClient.ts'

interface CurseforgeSearchOptions {
  classId?: number
  categoryId?: number
  gameVersion?: string
  searchFilter?: string
  sortField?: ModsSearchSortField
  sortOrder?: 'asc' | 'desc'
  modLoaderType?: ModLoaderType
  /** Mod loaders, such as "Forge". The projects support at least one of them. */
  modLoaderTypes?: string[]
  gameVersionTypeId?: number
  /** Position of the first project to return among all results, from 0. */
  index?: number
  pageSize?: number
  /** Name of the project in URLs. */
  slug?: string
}

interface CurseforgeFilesOptions {
  modId: number
  gameVersion?: string
  modLoaderType?: ModLoaderType
  gameVersionTypeId?: number
  index?: number
  pageSize?: number
}

export class CurseforgeApiError extends MarketApiError {
  /**
   * `isMarketApiError` compares this exact text, since an error from another process can't be told
   * by its class. Renaming it here alone would leave such errors unrecognised.
   */
  override readonly name = 'CurseforgeApiError'

  constructor(url: string, status: number, body: string) {
    super('curseforge', url, status, body)
  }
}

/** Client for CurseForge's API. The last argument of each method cancels its request. */
export class CurseforgeV1Client extends MarketClient {
  /** @param key API key of CurseForge; empty if the requests go through the launcher, which adds its own */
  constructor(key: string, { headers, ...options }: MarketClientOptions = {}) {
    // Headers from the options follow the key and may replace it, while `accept` comes last and
    // overrides theirs. The default base URL has no path, so the requests below carry `/v1`
    // themselves.
    super({ ...options, headers: { 'x-api-key': key, ...headers, accept: 'application/json' } }, MARKET_RELAY, CurseforgeApiError)
  }

  getCategories(signal?: AbortSignal) {
    // The blank in brackets describes the items of the list, however many come back.
    return this.readData<CurseforgeCategory[]>('/categories', [CATEGORY], { query: [['gameId', `${CURSEFORGE_GAME_ID}`]], signal })
  }

  getMod(modId: number, signal?: AbortSignal) {
    return this.readData<CurseforgeMod>(`/mods/${encodeURIComponent(modId)}`, MOD, { signal })
  }

  /** Returns the long description of a project, as HTML. */
  getModDescription(modId: number, signal?: AbortSignal) {
    return this.readData<string>(`/mods/${encodeURIComponent(modId)}/description`, '', { signal })
  }

  /** Returns the files of a project, the newest first. */
  getModFiles(options: CurseforgeFilesOptions, signal?: AbortSignal) {
    // Filters left out still appear in the query as empty parameters, except `modLoaderType`,
    // which is dropped. Its test is for `undefined` and not for falsy values, so
    // `ModLoaderType.Any` is sent as `modLoaderType=0`.
    const { modId, gameVersion = '', modLoaderType, gameVersionTypeId = '', index = '', pageSize = '' } = options
    // Calls `read` directly because callers get `pagination` beside `data`, which `readData` would
    // discard.
    return this.read<CurseforgePage<CurseforgeFile>>(`/v1/curseforge/mods/${encodeURIComponent(modId)}/files`, FILES_PAGE, {
      query: [
        ['gameVersion', gameVersion],
        ...(modLoaderType === undefined ? [] : [['modLoaderType', `${modLoaderType}`] as [string, string]]),
        ['gameVersionTypeId', `${gameVersionTypeId}`],
        ['index', `${index}`],
        ['pageSize', `${pageSize}`],
      ],
      signal,
    })
  }

  getModFile(modId: number, fileId: number, signal?: AbortSignal) {
    return this.readData<CurseforgeFile>(`/mods/${encodeURIComponent(modId)}/files/${encodeURIComponent(fileId)}`, FILE, { signal })
  }

  getMods(modIds: number[], signal?: AbortSignal) {
    return this.readData<CurseforgeMod[]>('/mods', [MOD], { method: 'POST', ...jsonBody({ modIds }), signal })
  }

  getFiles(fileIds: number[], signal?: AbortSignal) {
    return this.readData<CurseforgeFile[]>('/mods/files', [FILE], { method: 'POST', ...jsonBody({ fileIds }), signal })
  }

  searchMods(options: CurseforgeSearchOptions, signal?: AbortSignal) {
    // `index` gets a default and bypasses `given`, which would drop the first position, 0.
    const { sortOrder = 'desc', modLoaderTypes, index = 0, pageSize = 25 } = options
    // Drops falsy values: with `classId: 0` and `searchFilter: 'a'`, only `searchFilter=a` is
    // added. The option's name doubles as the parameter's name, so renaming a field of the options
    // changes the request.
    const given = (name: keyof CurseforgeSearchOptions): [string, string][] => (options[name] ? [[name, `${options[name]}`]] : [])
    // The loaders are joined in brackets without quotes: `['Forge', 'Fabric']` becomes
    // `[Forge,Fabric]`. An empty array is truthy and is sent as `[]`.
    return this.read<CurseforgePage<CurseforgeMod>>('/v1/curseforge/mods/search', MODS_PAGE, {
      query: [
        ['gameId', `${CURSEFORGE_GAME_ID}`],
        ...given('classId'),
        ...given('categoryId'),
        ...given('gameVersion'),
        ...given('searchFilter'),
        ...given('sortField'),
        ['sortOrder', sortOrder],
        ...given('modLoaderType'),
        ...(modLoaderTypes ? [['modLoaderTypes', `[${modLoaderTypes.join(',')}]`] as [string, string]] : []),
        ...given('gameVersionTypeId'),
        ['index', `${index}`],
        ['pageSize', `${pageSize}`],
        ...given('slug'),
      ],
      signal,
    })
  }

  /** Returns the changelog of a file, as HTML. */
  getModFileChangelog(modId: number, fileId: number, signal?: AbortSignal) {
    return this.readData<string>(`/mods/${encodeURIComponent(modId)}/files/${encodeURIComponent(fileId)}/changelog`, '', { signal })
  }

  /** Finds files by the fingerprints of their contents. */
  async getFingerprintsMatchesByGameId(gameId: number, fingerprints: number[], signal?: AbortSignal) {
    const request: ClientRequest = { method: 'POST', ...jsonBody({ fingerprints }), signal }
    // This path lacks the `curseforge` segment that `readData` adds, so `data` is unwrapped here
    // instead.
    return (
      await this.read<{ data: CurseforgeFingerprintMatches }>(
        `/v1/fingerprints/${encodeURIComponent(gameId)}`,
        { data: { exactMatches: [{ file: FILE }] } },
        request,
      )
    ).data
  }

  async getFingerprintsFuzzyMatchesByGameId(gameId: number, fingerprints: number[], signal?: AbortSignal) {
    const request: ClientRequest = { method: 'POST', ...jsonBody({ fingerprints }), signal }
    const path = `/v1/fingerprints/fuzzy/${encodeURIComponent(gameId)}`
    return (await this.read<{ data: CurseforgeFingerprintFuzzyMatches }>(path, { data: { fuzzyMatches: [{ file: FILE }] } }, request)).data
  }

  /**
   * Expects a path that starts with a slash: `/mods/1` becomes `/v1/curseforge/mods/1`. The blank
   * is wrapped in `data` too, because `read` checks and fills the whole answer before it is
   * unwrapped.
   */
  private async readData<Data>(path: string, blank: Blank<Data>, request: ClientRequest): Promise<Data> {
    return (await this.read<{ data: Data }>(`/v1/curseforge${path}`, { data: blank } as Blank<{ data: Data }>, request)).data
  }
}
