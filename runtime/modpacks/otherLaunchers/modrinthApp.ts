import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { ModrinthVersion } from '#shared/market/modrinth'
import type { OtherInstance } from '#shared/services/InstanceIOService'
import { getMediaUrl } from '#shared/util/getMediaUrl'
import { parseJson } from '../../files/parseJson.ts'

/** `profile.json` */
interface ModrinthProfile {
  metadata: {
    name: string
    icon?: string
    game_version: string
    loader?: string
    loader_version?: { id: string }
    linked_data?: { project_id: string; version_id: string }
  }
  /** By the files' paths. */
  projects?: Record<string, { sha512?: string; metadata?: { project?: { id: string }; version?: ModrinthVersion | string } }>
}

const LOADERS: Record<string, string> = { forge: 'forge', fabric: 'fabricLoader', quilt: 'quiltLoader', neoforge: 'neoForged' }

const readProfile = async (path: string): Promise<ModrinthProfile> => parseJson(await readFile(join(path, 'profile.json'), 'utf8'))

export async function parseModrinthInstance(path: string): Promise<OtherInstance> {
  const { name, icon, game_version: minecraft, loader = '', loader_version: loaderVersion, linked_data: linked } = (await readProfile(path)).metadata
  const loaderKey = LOADERS[loader]
  return {
    path,
    options: {
      name,
      icon: icon ? getMediaUrl(icon) : '',
      runtime: { minecraft, ...(loaderKey && loaderVersion && { [loaderKey]: loaderVersion.id }) },
      upstream: linked && { type: 'modrinth-modpack', projectId: linked.project_id, versionId: linked.version_id },
    },
  }
}

/** Adds to the files of a profile where Modrinth offers them. */
export async function addModrinthSources(path: string, files: InstanceFile[]): Promise<InstanceFile[]> {
  const { projects = {} } = await readProfile(path)
  return files
    .filter((file) => file.path !== 'profile.json')
    .map((file) => {
      const { sha512, metadata } = projects[file.path] ?? projects[file.path.replaceAll('/', '\\')] ?? {}
      const version = typeof metadata?.version === 'object' ? metadata.version : undefined
      const source = version?.files.find(({ hashes }) => hashes.sha512 === sha512)
      if (!version || !source || !metadata?.project) return file
      return {
        ...file,
        hashes: { ...file.hashes, sha1: source.hashes.sha1 },
        modrinth: { projectId: metadata.project.id, versionId: version.id },
        downloads: [...(file.downloads ?? []), source.url],
      }
    })
}
