import type { InstanceData } from '../instances/Instance.ts'
import type { InstanceFile } from '../instances/InstanceFile.ts'

/** What an instance consists of, so that it can be made again elsewhere. */
export interface InstanceManifest extends Pick<InstanceData, 'name' | 'description' | 'mcOptions' | 'vmOptions' | 'runtime' | 'maxMemory' | 'minMemory'> {
  files: InstanceFile[]
}

export interface InstanceManifestOptions {
  /** The path of the instance. */
  path: string
  /** The digests that every file shall have, such as "sha1". */
  hashes?: string[]
  /** How long the markets may keep silent about its mods and packs, in milliseconds; by default as long as any server. */
  patience?: number
}

/** Lists the files of instances, with where they can be downloaded. */
export interface InstanceManifestServiceMethods {
  getInstanceManifest(options: InstanceManifestOptions): Promise<InstanceManifest>
  /** The files of the instance's own server, by their paths in its folder. */
  getInstanceServerManifest(options: { path: string }): Promise<InstanceFile[]>
}
