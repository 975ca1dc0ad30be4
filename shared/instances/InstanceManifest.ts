import type { InstanceData } from './Instance.ts'
import type { InstanceFile } from './InstanceFile.ts'

/** All settings and files that are needed to create the instance on another machine. */
export interface InstanceManifest extends Pick<InstanceData, 'name' | 'description' | 'runtime' | 'mcOptions' | 'vmOptions' | 'minMemory' | 'maxMemory'> {
  files: InstanceFile[]
}
