import type { InstanceFile } from '../instances/InstanceFile.ts'
import type { InstanceManifest } from '../instances/InstanceManifest.ts'

export interface InstanceManifestOptions {
  /** Path of the instance. */
  path: string
  /** Digests to compute for every file, such as "sha1". */
  hashes?: string[]
  /** Timeout for the markets' answers about mods and packs, in ms. By default the same as for any server. */
  patience?: number
}

/** Lists the files of instances, with their download URLs. */
export interface InstanceManifestServiceMethods {
  getInstanceManifest(options: InstanceManifestOptions): Promise<InstanceManifest>
  /** Returns the files of the instance's own server, with paths relative to the server folder. */
  getInstanceServerManifest(options: { path: string }): Promise<InstanceFile[]>
}
