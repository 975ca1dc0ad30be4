import type { InjectionKey } from '../core/registry/ObjectFactory.ts'

export type NetworkRegion = 'cn' | 'global'

/** The region of the network. In mainland China, mirrors are tried before the official servers. */
export class GFW {
  env: NetworkRegion = 'global'
  /** Whether the network lies in mainland China. False until that is known. */
  inside = false
  #signal?: Promise<NetworkRegion>

  constructor(private readonly detect: () => Promise<NetworkRegion>) {}

  /** Resolves with the region. The first access starts the detection. */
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
