import type { InstanceData } from './Instance.ts'
import type { InstanceFile } from './InstanceFile.ts'

/** What another machine needs to make the same instance. */
export interface InstanceManifest extends Pick<InstanceData, 'name' | 'description' | 'runtime' | 'mcOptions' | 'vmOptions' | 'minMemory' | 'maxMemory'> {
  files: InstanceFile[]
}
