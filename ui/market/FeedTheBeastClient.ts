import type { FTBModpackManifest, FTBVersionManifest } from '#shared/market/ftb'
import { FTB_MODPACKS } from '#shared/network/services'

interface FTBSearchResult {
  /** The ids of modpacks; missing when there are none. */
  packs?: number[]
}

interface FTBVersionRequest {
  modpack: number | { id: number }
  version: { id: number }
}

/** Asks for the modpacks of Feed The Beast. */
export class FeedTheBeastClient {
  /** @param endpoints the addresses of the service, to be tried in this order */
  constructor(private readonly endpoints = FTB_MODPACKS) {}

  searchModpacks({ keyword = '' }: { keyword?: string } = {}) {
    return this.read<FTBSearchResult>(`/search/8?${new URLSearchParams({ term: keyword })}`)
  }

  getFeaturedModpacks() {
    return this.read<FTBSearchResult>('/featured/5')
  }

  getModpackManifest(id: number) {
    return this.read<FTBModpackManifest>(`/${id}`)
  }

  async getModpackVersionManifest(request: FTBVersionRequest): Promise<FTBVersionManifest> {
    const path = getVersionPath(request)
    const manifest = await this.read<FTBVersionManifest & { status?: string }>(path)
    if (manifest.status === 'error') throw new Error(`Fail to get manifest for ${path.slice(1).replace('/', ' ')}`)
    return manifest
  }

  async getModpackVersionChangelog(request: FTBVersionRequest): Promise<string> {
    return (await this.read<{ content: string }>(`${getVersionPath(request)}/changelog`)).content
  }

  /** The service has moved once. An address that it has left answers with a web page, or not at all. */
  private async read<Answer>(path: string): Promise<Answer> {
    let failure: unknown
    for (const endpoint of this.endpoints) {
      try {
        const response = await fetch(`${endpoint}/public/modpack${path}`)
        if (response.ok) return await response.json()
        const { url, status: statusCode, statusText } = response
        failure ??= Object.assign(new Error(`Fail to search modpacks: ${statusCode} ${statusText}`), { url, statusCode })
      } catch (error) {
        failure ??= error
      }
    }
    throw failure
  }
}

const getVersionPath = ({ modpack, version }: FTBVersionRequest) => `/${typeof modpack === 'number' ? modpack : modpack.id}/${version.id}`
