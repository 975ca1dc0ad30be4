import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { DesktopHost } from '#host/DesktopHost'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { ModrinthVersion } from '#shared/market/modrinth'
import type { OtherInstance } from '#shared/services/InstanceIOService'
import { getMediaUrl } from '#shared/util/getMediaUrl'
import { parseJson } from '../../files/parseJson.ts'
import { exists } from '../../files/presence.ts'
import { loadSqlite } from '../../resources/database/loadSqlite.ts'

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

/** Where the app keeps its data. Newer versions have another folder, and take over what was in the one before. */
export async function findModrinthApp(host: Pick<DesktopHost, 'getPath'>): Promise<string> {
  const appData = host.getPath('appData')
  const folder = process.platform === 'linux' ? process.env.XDG_DATA_HOME || join(host.getPath('home'), '.local/share') : appData
  const current = join(folder, 'ModrinthApp')
  return (await exists(current)) ? current : join(appData, 'com.modrinth.theseus')
}

/** Newer versions of the app keep what they know of all profiles in a database. Files from before may still lie there. */
async function readProfile(path: string): Promise<ModrinthProfile> {
  const database = join(dirname(dirname(path)), 'app.db')
  const stored = (await exists(database)) ? await readStoredProfile(database, basename(path)).catch(() => undefined) : undefined
  return stored ?? parseJson(await readFile(join(path, 'profile.json'), 'utf8'))
}

async function readStoredProfile(file: string, name: string): Promise<ModrinthProfile | undefined> {
  const openDatabase = await loadSqlite()
  const database = openDatabase(file, { readOnly: true })
  try {
    const row = database.prepare('select * from profiles where path = ?').get(name) as Record<string, string | null> | undefined
    if (!row?.game_version) return undefined
    const { mod_loader_version: loaderVersion, linked_project_id: project, linked_version_id: version } = row
    const metadata = {
      name: row.name ?? name,
      icon: row.icon_path ?? undefined,
      game_version: row.game_version,
      loader: row.mod_loader ?? undefined,
      loader_version: loaderVersion ? { id: loaderVersion } : undefined,
      linked_data: project && version ? { project_id: project, version_id: version } : undefined,
    }
    return { metadata }
  } finally {
    database.close()
  }
}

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
