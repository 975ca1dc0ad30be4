import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getInstanceConfigFromCurseforgeModpack } from '#shared/modpacks/instanceConfigs'
import type { CurseforgeModpackManifest } from '#shared/modpacks/manifests'
import type { OtherInstance } from '#shared/services/InstanceIOService'
import { parseJson } from '../../files/parseJson.ts'

/** Content of `minecraftinstance.json`, in which the CurseForge app describes an instance. */
interface CurseforgeInstance {
  name: string
  /** Manifest of the modpack from which the instance was created, if there was one. */
  manifest?: CurseforgeModpackManifest | null
  gameVersion?: string
  /** Mod loader, such as "forge-47.1.0" or "fabric-0.15.11-1.20.1". Old versions of the app wrote its fields with capitals. */
  baseModLoader?: { name?: string; minecraftVersion?: string; Name?: string; MinecraftVersion?: string } | null
  customAuthor?: string
  lastPlayed?: string
  isMemoryOverride?: boolean
  allocatedMemory?: number
  projectID?: number
  fileID?: number
}

export async function parseCurseforgeInstance(path: string): Promise<OtherInstance> {
  const instance: CurseforgeInstance = parseJson(await readFile(join(path, 'minecraftinstance.json'), 'utf8'))
  const config = getInstanceConfigFromCurseforgeModpack(getManifest(instance))
  const { projectID: modId, fileID: fileId, allocatedMemory } = instance
  return {
    path,
    options: {
      ...config,
      name: instance.name,
      author: instance.customAuthor || config.author,
      // The app writes the year 1 for an instance that was never played.
      lastPlayedDate: Math.max(0, Date.parse(instance.lastPlayed ?? '')) || undefined,
      assignMemory: instance.isMemoryOverride ? true : 'auto',
      minMemory: allocatedMemory ? Number(allocatedMemory) : undefined,
      // Without a maximum, the instance would use the global setting.
      maxMemory: instance.isMemoryOverride && allocatedMemory ? Number(allocatedMemory) : undefined,
      upstream: modId && fileId ? { type: 'curseforge-modpack', modId, fileId } : undefined,
    },
  }
}

/** The manifest with the present versions: the stored one still names those with which the instance was created. */
function getManifest({ manifest, name, gameVersion, baseModLoader }: CurseforgeInstance): Pick<CurseforgeModpackManifest, 'name' | 'minecraft'> {
  const first = manifest?.minecraft
  const version = gameVersion || baseModLoader?.minecraftVersion || baseModLoader?.MinecraftVersion || first?.version
  if (!version) throw new TypeError(`${name} does not say which version of the game it has`)
  const loader = baseModLoader?.name ?? baseModLoader?.Name
  // The name may contain the version of the game. NeoForge's own version only begins with it: "neoforge-26.1.0.5".
  const id = loader && `${loader}-`.replace(`-${version}-`, '-').slice(0, -1)
  return { name, ...manifest, minecraft: { version, modLoaders: id ? [{ id, primary: true }] : (first?.modLoaders ?? []) } }
}
