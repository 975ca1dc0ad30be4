import type { ResourceLocation } from './ResourceLocation.ts'
import type { PackInfo, PackResource, ResourcePack } from './ResourcePack.ts'

interface ResourcePackEntry {
  info: PackInfo
  source: ResourcePack
  domains: string[]
  path?: string
}

const UNKNOWN_INFO: Readonly<PackInfo> = Object.freeze({ pack_format: -1, description: '' })

/** Resource packs in their order. If several have the same file, the uppermost one counts. */
export class ResourcePackStack {
  /** @param list resource packs from the bottom to the top */
  constructor(readonly list: ResourcePackEntry[] = []) {}

  get allResourcePacks(): PackInfo[] {
    return this.list.map(({ info }) => info)
  }

  async addResourcePack(source: ResourcePack): Promise<ResourcePackEntry> {
    const info = await source.info().catch(() => ({ ...UNKNOWN_INFO }))
    const entry = { info, source, domains: await source.domains() }
    this.list.push(entry)
    return entry
  }

  remove(index: number): ResourcePackEntry | undefined {
    return index in this.list ? this.list.splice(index, 1)[0] : undefined
  }

  /** Removes all resource packs, but does not close them. */
  clear(): ResourcePackEntry[] {
    return this.list.splice(0)
  }

  swap(first: number, second: number) {
    const { list } = this
    if (!(first in list && second in list)) throw new Error('Illegal index')
    ;[list[first], list[second]] = [list[second], list[first]]
  }

  async get(location: ResourceLocation): Promise<PackResource | undefined> {
    for (const { source } of this.list.toReversed()) {
      const resource = await source.get(location)
      if (resource) return resource
    }
    return undefined
  }
}
