import { fillAnswer, type Blank } from '#shared/market/fillAnswer'
import type { FTBModpackManifest, FTBVersionManifest } from '#shared/market/ftb'
import { readJson } from '#shared/network/readJson'
import { FTB_MODPACKS } from '#shared/network/services'

interface FTBSearchResult {
  /** Ids of the modpacks that were found. Missing when there are none. */
  packs?: number[]
}

interface FTBVersionRequest {
  modpack: number | { id: number }
  version: { id: number }
}

const MODPACK: Blank<FTBModpackManifest> = {
  ...{ name: '', synopsis: '', description: '', installs: 0, released: 0, refreshed: 0 },
  ...{ art: [{ type: '', url: '' }], authors: [{ name: '' }], tags: [{ name: '' }], versions: [{ name: '', type: '' }] },
}

const VERSION: Blank<FTBVersionManifest> = {
  ...{ name: '', type: '', targets: [{ name: '', type: '', version: '' }] },
  files: [{ path: '', name: '', sha1: '', size: 0 }],
}

export class FeedTheBeastClient {
  /** @param endpoints base URLs of FTB's API, tried in this order */
  constructor(private readonly endpoints = FTB_MODPACKS) {}

  searchModpacks({ keyword = '' }: { keyword?: string } = {}, signal?: AbortSignal) {
    return this.read<FTBSearchResult>(`/search/8?${new URLSearchParams({ term: keyword })}`, signal)
  }

  getFeaturedModpacks(signal?: AbortSignal) {
    return this.read<FTBSearchResult>('/featured/5', signal)
  }

  async getModpackManifest(id: number, signal?: AbortSignal) {
    return fillAnswer<FTBModpackManifest>(await this.readManifest(`/${id}`, signal), MODPACK)
  }

  async getModpackVersionManifest(request: FTBVersionRequest): Promise<FTBVersionManifest> {
    return fillAnswer<FTBVersionManifest>(await this.readManifest(getVersionPath(request)), VERSION)
  }

  async getModpackVersionChangelog(request: FTBVersionRequest): Promise<string> {
    return (await this.read<{ content: string }>(`${getVersionPath(request)}/changelog`)).content
  }

  /** Requests a modpack or its version. If it is missing, the API says so in a field of the answer, not by an HTTP error. */
  private async readManifest(path: string, signal?: AbortSignal) {
    const manifest = await this.read<{ status?: string }>(path, signal)
    if (manifest.status === 'error') throw new Error(`Fail to get manifest for ${path.slice(1).replace('/', ' ')}`)
    return manifest
  }

  /**
   * Sends a request to one endpoint after another until one answers: the service has moved once, and its old address answers with
   * a web page or not at all.
   */
  private async read<Answer>(path: string, signal?: AbortSignal): Promise<Answer> {
    let failure: unknown
    for (const endpoint of this.endpoints) {
      try {
        const url = `${endpoint}/public/modpack${path}`
        const response = await fetch(url, { signal })
        return await readJson(response, url, `Fail to search modpacks: ${response.statusText}`)
      } catch (error) {
        failure ??= error
      }
    }
    throw failure
  }
}

const getVersionPath = ({ modpack, version }: FTBVersionRequest) => `/${typeof modpack === 'number' ? modpack : modpack.id}/${version.id}`
