/*
 * Asks Modrinth for projects, versions, users, tags and collections, and changes follows and
 * collections. Methods that return data go through the inherited `read`, which checks the JSON
 * answer against a blank and fills its gaps; those that only change something use `send` and
 * ignore the answer's content. The two lookups that return versions by digest share `readByHash`,
 * as their answers need an extra step. Failures reject with `ModerinthApiError`. The client holds
 * no state of its own between calls, so they need no particular order.
 */
import { fillAnswer } from './fillAnswer.ts'
import { MARKET_RELAY, MarketApiError, MarketClient, type MarketClientOptions, type ClientRequest, jsonBody } from './MarketClient.ts'
import type {
  ModrinthCategoryTag,
  ModrinthCollection,
  ModrinthGameVersionTag,
  ModrinthLicenseTag,
  ModrinthLoaderTag,
  ModrinthProject,
  ModrinthSearchResult,
  ModrinthTeamMember,
  ModrinthUser,
  ModrinthVersion,
} from './modrinth.ts'
import { CATEGORY_TAG, COLLECTION, GAME_VERSION_TAG, LICENSE_TAG, LOADER_TAG, MEMBER, PROJECT, SEARCH_RESULT, USER, VERSION } from './modrinthBlanks.ts'

interface ModrinthSearchOptions {
  query?: string
  filter?: string
  /** Sort order of the results. */
  index?: 'relevance' | 'downloads' | 'follows' | 'newest' | 'updated' | (string & {})
  offset?: number
  limit?: number
  /** Conditions that found projects meet, as JSON: one list of alternatives for each condition. */
  facets?: string
}

interface ModrinthVersionFilter {
  loaders?: string[]
  gameVersions?: string[]
}

interface ModrinthHashFilter extends ModrinthVersionFilter {
  algorithm?: 'sha1' | 'sha512'
}

export class ModerinthApiError extends MarketApiError {
  /**
   * Must keep this spelling, which `isMarketApiError` looks for when an error from another process
   * has lost its class.
   */
  override readonly name = 'ModerinthApiError'

  constructor(url: string, status: number, body: string) {
    super('modrinth', url, status, body)
  }
}

/** Client for Modrinth's API. The last argument of each method cancels its request. */
export class ModrinthV2Client extends MarketClient {
  constructor(options: MarketClientOptions = {}) {
    // Here the default base URL already contains the API's path, and the methods append only what
    // follows it. A `baseUrl` in the options must therefore include its API path as well, such as
    // a trailing `/v2`.
    super(options, `${MARKET_RELAY}/v1/modrinth`, ModerinthApiError)
  }

  searchProjects(options: ModrinthSearchOptions, signal?: AbortSignal) {
    // The default order depends on `query`, which must be destructured before `index`: a search
    // for a text sorts by relevance, one without a text by downloads. An empty text counts as
    // none.
    const { query = '', filter = '', index = query ? 'relevance' : 'downloads', offset = 0, limit = 10, facets } = options
    return this.read<ModrinthSearchResult>('/search', SEARCH_RESULT, {
      query: [['query', query], ['filter', filter], ['index', index], ['offset', `${offset}`], ['limit', `${limit}`], ...optional('facets', facets)],
      signal,
    })
  }

  /** @param projectId the project's id, or its name in URLs */
  getProject(projectId: string, signal?: AbortSignal) {
    // Strips one leading `local-`, so `local-abc` asks for `abc`. Encoding then keeps slashes and
    // question marks in the id from changing the path: `../user?a` becomes `..%2Fuser%3Fa`.
    return this.read<ModrinthProject>(`/project/${encodeURIComponent(projectId.replace(/^local-/, ''))}`, PROJECT, { signal })
  }

  getProjects(projectIds: string[], signal?: AbortSignal) {
    // The ids form one parameter that holds a JSON array, such as `["a","b"]`, and not one
    // parameter for each id.
    return this.read<ModrinthProject[]>('/projects', [PROJECT], { query: [['ids', JSON.stringify(projectIds)]], signal })
  }

  /** Returns the versions of a project, the newest first. */
  getProjectVersions(projectId: string, { loaders, gameVersions, featured }: ModrinthVersionFilter & { featured?: boolean } = {}, signal?: AbortSignal) {
    // A filter left out adds no parameter, but an empty array is truthy and is sent as `[]`.
    // Likewise `featured: false` is sent as `false`, since only `undefined` is dropped.
    return this.read<ModrinthVersion[]>(`/project/${encodeURIComponent(projectId)}/versions`, [VERSION], {
      query: [
        ...optional('loaders', loaders && JSON.stringify(loaders)),
        ...optional('game_versions', gameVersions && JSON.stringify(gameVersions)),
        ...optional('featured', featured?.toString()),
      ],
      signal,
    })
  }

  getProjectVersion(versionId: string, signal?: AbortSignal) {
    return this.read<ModrinthVersion>(`/version/${encodeURIComponent(versionId)}`, VERSION, { signal })
  }

  getProjectVersionsById(ids: string[], signal?: AbortSignal) {
    return this.read<ModrinthVersion[]>('/versions', [VERSION], { query: [['ids', JSON.stringify(ids)]], signal })
  }

  /** Finds the versions to which files belong, by the files' digests. Files that Modrinth does not know are left out. */
  getProjectVersionsByHash(hashes: string[], algorithm: 'sha1' | 'sha512' = 'sha1', signal?: AbortSignal) {
    return this.readByHash('/version_files', {
      method: 'POST',
      ...jsonBody({ hashes, algorithm }),
      signal,
    })
  }

  /** Finds the newest suitable version of each file's project, by the files' digests. */
  getLatestVersionsFromHashes(hashes: string[], { algorithm, loaders = [], gameVersions = [] }: ModrinthHashFilter = {}, signal?: AbortSignal) {
    // `JSON.stringify` omits `algorithm` when it is undefined, so the request then names none,
    // while absent loaders and game versions are sent as empty arrays.
    return this.readByHash('/version_files/update', {
      method: 'POST',
      ...jsonBody({ hashes, algorithm, loaders, game_versions: gameVersions }),
      signal,
    })
  }

  /**
   * Resolves to a record from digest to version. A digest without an entry in the answer has none
   * here either, so callers must expect gaps.
   */
  private async readByHash(path: string, request: ClientRequest): Promise<Record<string, ModrinthVersion>> {
    // The keys are digests, which no fixed blank can list, so the empty blank adds no defaults to
    // the versions.
    const versions = await this.read<Record<string, ModrinthVersion>>(path, {}, request)
    // Fills each version separately, so that callers can rely on the same defaults as with the
    // other methods. The digests stay as keys.
    return Object.fromEntries(Object.entries(versions).map(([hash, version]) => [hash, fillAnswer<ModrinthVersion>(version, VERSION)]))
  }

  getLatestProjectVersion(sha1: string, { algorithm = 'sha1', loaders = [], gameVersions = [] }: ModrinthHashFilter = {}, signal?: AbortSignal) {
    // The digest is part of the path and its algorithm part of the query; the body carries only
    // the filters.
    return this.read<ModrinthVersion>(`/version_file/${encodeURIComponent(sha1)}/update`, VERSION, {
      method: 'POST',
      query: [['algorithm', algorithm]],
      ...jsonBody({ loaders, game_versions: gameVersions }),
      signal,
    })
  }

  getLicenseTags(signal?: AbortSignal) {
    return this.read<ModrinthLicenseTag[]>('/tag/license', [LICENSE_TAG], { signal })
  }

  getCategoryTags(signal?: AbortSignal) {
    return this.read<ModrinthCategoryTag[]>('/tag/category', [CATEGORY_TAG], { signal })
  }

  getGameVersionTags(signal?: AbortSignal) {
    return this.read<ModrinthGameVersionTag[]>('/tag/game_version', [GAME_VERSION_TAG], { signal })
  }

  getLoaderTags(signal?: AbortSignal) {
    return this.read<ModrinthLoaderTag[]>('/tag/loader', [LOADER_TAG], { signal })
  }

  getCollections(userId: string, signal?: AbortSignal) {
    // A path with `/v3` is appended to the base URL like the others, so by default it follows
    // `/v1/modrinth`.
    return this.read<ModrinthCollection[]>(`/v3/user/${encodeURIComponent(userId)}/collections`, [COLLECTION], { signal })
  }

  async uppdateCollectionIcon(collectionId: string, icon: ArrayBuffer, mimeType: string, signal?: AbortSignal) {
    // `ext` is the part of the MIME type after the slash: `image/png` gives `png`. The bytes are
    // sent as they are, so the content type is set here and `jsonBody` is not used.
    await this.send(`/v3/collection/${encodeURIComponent(collectionId)}/icon`, {
      method: 'PATCH',
      query: [['ext', mimeType.split('/')[1] ?? '']],
      headers: { 'content-type': mimeType },
      body: icon,
      signal,
    })
  }

  createCollection(name: string, description: string, projectIds: string[], signal?: AbortSignal) {
    // An empty name or description becomes `undefined`, which `JSON.stringify` leaves out of the
    // body. Any status from 200 to 299 counts as success, but the answer must still be JSON,
    // because `read` parses it.
    return this.read<ModrinthCollection>('/v3/collection', COLLECTION, {
      method: 'POST',
      ...jsonBody({ name: name || undefined, description: description || undefined, projects: projectIds }),
      acceptsAnySuccess: true,
      signal,
    })
  }

  /** @param projectIds the new content of the collection, which replaces the old one */
  async updateCollection(collectionId: string, projectIds: string[], signal?: AbortSignal) {
    // Uses `send` because nothing is returned, so a success without a body, such as 204, is
    // accepted.
    await this.send(`/v3/collection/${encodeURIComponent(collectionId)}`, {
      method: 'PATCH',
      ...jsonBody({ new_projects: projectIds }),
      acceptsAnySuccess: true,
      signal,
    })
  }

  /** The user to whom the token of the request belongs. */
  getAuthenticatedUser(signal?: AbortSignal) {
    // The token is not an argument: it comes from the client's headers or from the launcher's
    // relay.
    return this.read<ModrinthUser>('/user', USER, { signal })
  }

  async followProject(projectId: string, signal?: AbortSignal) {
    // Following and unfollowing share one address and differ only in the HTTP method.
    await this.send(`/project/${encodeURIComponent(projectId)}/follow`, { method: 'POST', acceptsAnySuccess: true, signal })
  }

  async unfollowProject(projectId: string, signal?: AbortSignal) {
    await this.send(`/project/${encodeURIComponent(projectId)}/follow`, { method: 'DELETE', acceptsAnySuccess: true, signal })
  }

  getUserFollowedProjects(userId: string, signal?: AbortSignal) {
    return this.read<ModrinthProject[]>(`/user/${encodeURIComponent(userId)}/follows`, [PROJECT], { signal })
  }

  getProjectTeamMembers(projectId: string, signal?: AbortSignal) {
    return this.read<ModrinthTeamMember[]>(`/project/${encodeURIComponent(projectId)}/members`, [MEMBER], { signal })
  }

  getUser(userId: string, signal?: AbortSignal) {
    return this.read<ModrinthUser>(`/user/${encodeURIComponent(userId)}`, USER, { signal })
  }

  getUserProjects(userId: string, signal?: AbortSignal) {
    return this.read<ModrinthProject[]>(`/user/${encodeURIComponent(userId)}/projects`, [PROJECT], { signal })
  }
}

/**
 * Yields a list of zero or one pairs, to be spread into a query. An empty string is kept, unlike
 * `undefined`.
 */
const optional = (name: string, value: string | undefined): [string, string][] => (value === undefined ? [] : [[name, value]])
