import type { InjectionKey } from '../core/registry/ObjectFactory.ts'

export type NetworkRegion = 'cn' | 'global'

/** Where the launcher's network ends: within mainland China, mirrors there are tried before the official servers. */
export class GFW {
  env: NetworkRegion = 'global'
  /** False until the region is known. */
  inside = false

  /** @param signal settles with the region */
  constructor(readonly signal: Promise<NetworkRegion>) {
    void signal.then((env) => {
      this.env = env
      this.inside = env === 'cn'
    })
  }
}

export const kGFW: InjectionKey<GFW> = Symbol('GFW')
