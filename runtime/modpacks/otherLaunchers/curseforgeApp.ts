import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getInstanceConfigFromCurseforgeModpack } from '#shared/modpacks/instanceConfigs'
import type { CurseforgeModpackManifest } from '#shared/modpacks/manifests'
import type { OtherInstance } from '#shared/services/InstanceIOService'
import { parseJson } from '../../files/parseJson.ts'

/** `minecraftinstance.json` */
interface CurseforgeInstance {
  name: string
  manifest: CurseforgeModpackManifest
  customAuthor?: string
  lastPlayed?: string
  isMemoryOverride?: boolean
  allocatedMemory?: number
  projectID?: number
  fileID?: number
}

export async function parseCurseforgeInstance(path: string): Promise<OtherInstance> {
  const instance: CurseforgeInstance = parseJson(await readFile(join(path, 'minecraftinstance.json'), 'utf8'))
  const config = getInstanceConfigFromCurseforgeModpack(instance.manifest)
  const { projectID: modId, fileID: fileId, allocatedMemory } = instance
  return {
    path,
    options: {
      ...config,
      name: instance.name,
      author: instance.customAuthor || config.author,
      lastPlayedDate: (instance.lastPlayed && Date.parse(instance.lastPlayed)) || undefined,
      assignMemory: instance.isMemoryOverride ? true : 'auto',
      minMemory: allocatedMemory ? Number(allocatedMemory) : undefined,
      upstream: modId && fileId ? { type: 'curseforge-modpack', modId, fileId } : undefined,
    },
  }
}
