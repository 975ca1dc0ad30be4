import { readFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { DesktopHost } from '#host/DesktopHost'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { ModrinthVersion } from '#shared/market/modrinth'
import type { OtherInstance } from '#shared/services/InstanceIOService'
import { getMediaUrl } from '#shared/util/getMediaUrl'
import { isSamePath } from '../../files/isSamePath.ts'
import { parseJson } from '../../files/parseJson.ts'
import { exists } from '../../files/presence.ts'
import { loadSqlite } from '../../resources/database/loadSqlite.ts'
import { findRoot } from './findRoot.ts'

/** Content of `profile.json`, in which old versions of the Modrinth app described an instance. */
interface ModrinthProfile {
  metadata: {
    name: string
    icon?: string
    game_version: string
    loader?: string
    loader_version?: { id: string }
    linked_data?: { project_id: string; version_id: string }
  }
  /** Installed projects, by the path of their file. */
  projects?: Record<string, { sha512?: string; metadata?: { project?: { id: string }; version?: ModrinthVersion | string } }>
}

const LOADERS: Record<string, string> = { forge: 'forge', fabric: 'fabricLoader', quilt: 'quiltLoader', neoforge: 'neoForged' }

/** Returns the data folder of the Modrinth app. Newer versions use another one, and import the data of the old one. */
export async function findModrinthApp(host: Pick<DesktopHost, 'getPath'>): Promise<string> {
  const appData = host.getPath('appData')
  const folder = process.platform === 'linux' ? process.env.XDG_DATA_HOME || join(host.getPath('home'), '.local/share') : appData
  const current = join(folder, 'ModrinthApp')
  return (await exists(current)) ? current : join(appData, 'com.modrinth.theseus')
}

/** Returns the folder that contains `profiles`. If it was moved to another disk, its path is in the app's database. */
export async function findModrinthRoot(path: string): Promise<string> {
  const root = await findRoot(path, 'profiles')
  const moved = await readMovedFolder(root)
  return moved && (await exists(join(moved, 'profiles'))) ? moved : root
}

const readMovedFolder = async (app: string) => (await readRow(app, 'select custom_dir from settings'))?.custom_dir

/** Reads a row from the database of the Modrinth app, in which newer versions store all data. */
async function readRow(app: string, query: string, ...values: string[]): Promise<Record<string, string | null> | undefined> {
  const file = join(app, 'app.db')
  if (!(await exists(file))) return undefined
  try {
    const database = (await loadSqlite())(file, { readOnly: true })
    try {
      return database.prepare(query).get(...values) as Record<string, string | null> | undefined
    } finally {
      database.close()
    }
  } catch {
    // The tables differ between versions of the app.
    return undefined
  }
}

/** @param app data folder of the app on this machine. Its database also describes profiles in another folder */
async function readProfile(path: string, app?: string): Promise<ModrinthProfile> {
  const root = dirname(dirname(path))
  const moved = app && (await readMovedFolder(app))
  const stored = await readStoredProfile(moved && isSamePath(moved, root) ? app : root, basename(path))
  // Old profiles may still have this file.
  return stored ?? parseJson(await readFile(join(path, 'profile.json'), 'utf8'))
}

async function readStoredProfile(app: string, name: string): Promise<ModrinthProfile | undefined> {
  const row = await readRow(app, 'select * from profiles where path = ?', name)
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
}

export async function parseModrinthInstance(path: string, app?: string): Promise<OtherInstance> {
  const { name, icon, game_version: minecraft, loader = '', loader_version: loaderVersion, linked_data: linked } = (await readProfile(path, app)).metadata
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

/** Adds the download URLs from Modrinth to the files of a profile. */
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
