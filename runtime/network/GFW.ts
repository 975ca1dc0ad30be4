import type { InjectionKey } from '../core/registry/ObjectFactory.ts'

export type NetworkRegion = 'cn' | 'global'

/** Where the launcher's network ends: within mainland China, mirrors there are tried before the official servers. */
export class GFW {
  env: NetworkRegion = 'global'
  /** False until the region is known. */
  inside = false
  #signal?: Promise<NetworkRegion>

  constructor(private readonly detect: () => Promise<NetworkRegion>) {}

  /** Settles with the region, which is looked for when this is first asked. */
  get signal(): Promise<NetworkRegion> {
    return (this.#signal ??= this.find())
  }

  private async find(): Promise<NetworkRegion> {
    this.env = await this.detect()
    this.inside = this.env === 'cn'
    return this.env
  }
}

export const kGFW: InjectionKey<GFW> = Symbol('GFW')
