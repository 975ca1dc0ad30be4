import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import splitWords from 'string-argv'
import type { OtherInstance } from '#shared/services/InstanceIOService'
import { getResolvedVersionHeader } from '#shared/versions/loaderVersions'
import { isSamePath } from '../../files/isSamePath.ts'
import { parseJson } from '../../files/parseJson.ts'
import { exists, isDirectory } from '../../files/presence.ts'
import { Version } from '../../game/versions/Version.ts'
import type { VersionMetadataService } from '../../game/versions/VersionMetadataService.ts'
import { parsePCLInstance } from './pcl.ts'

/** A profile in `launcher_profiles.json`. */
interface LauncherProfile {
  name?: string
  type?: string
  icon?: string
  javaDir?: string
  javaArgs?: string
  lastVersionId?: string
  lastUsed?: string
  gameDir?: string
}

type NewestVersions = Pick<VersionMetadataService, 'getLatestRelease' | 'getLatestSnapshot'>

/**
 * The games of a folder like that of the game's own launcher: its profiles, then the versions that no profile uses.
 * A profile has its worlds and mods in a folder of its own, or shares those in the launcher's folder with others: they come
 * along with the one that was used last.
 */
export async function parseVanillaInstance(root: string, newest: NewestVersions): Promise<OtherInstance[]> {
  const { profiles }: { profiles?: Record<string, LauncherProfile | null> } = parseJson(await readFile(join(root, 'launcher_profiles.json'), 'utf8'))
  const all = await Promise.all(
    Object.values(profiles ?? {})
      .filter(isReadable)
      .map(async (profile) => ({ ...profile, gameDir: profile.gameDir && (await findGameDirectory(root, profile.gameDir)) })),
  )
  const sharing = all.filter(({ gameDir }) => !gameDir || isSamePath(gameDir, root))
  const lastUsed = sharing.sort((a, b) => (b.lastUsed ?? '').localeCompare(a.lastUsed ?? ''))[0]
  const versions = new Set(await readdir(join(root, 'versions')))

  const fromProfiles = await Promise.all(
    all.map(async (profile) => {
      const gameDirectory = profile === lastUsed ? root : sharing.includes(profile) ? undefined : profile.gameDir
      const instance = await parseProfile(root, profile, newest, versions).catch(() => undefined)
      return instance && { ...instance, ...(gameDirectory && { gameDirectory }) }
    }),
  )
  const fromVersions = await Promise.all(
    [...versions].map(async (id) => {
      const path = join(root, 'versions', id)
      const runtime = await readRuntime(root, id).catch(() => undefined)
      return runtime && { path, options: await parsePCLInstance(path, { name: id, runtime }) }
    }),
  )
  return [...fromProfiles, ...fromVersions].filter((instance) => !!instance)
}

/** Whether it tells where its game lies. One that does not must not keep the others from being read. */
const isReadable = (profile: LauncherProfile | null): profile is LauncherProfile =>
  !!profile && [profile.gameDir, profile.lastUsed].every((value) => typeof (value ?? '') === 'string')

/** The launcher's folder may come from another machine, and a game that lay in it is still there. */
async function findGameDirectory(root: string, path: string): Promise<string> {
  if (await exists(path)) return path
  // On macOS its name has no dot.
  const [, inside] = /.*[\\/]\.?minecraft(?=$|[\\/])(.*)/i.exec(path) ?? []
  const moved = inside === undefined ? path : join(root, ...inside.split(/[\\/]/))
  return (await exists(moved)) ? moved : path
}

/** @param unused the names of versions that no profile has taken so far */
async function parseProfile(root: string, profile: LauncherProfile, newest: NewestVersions, unused: Set<string>): Promise<OtherInstance> {
  const { type = 'custom', javaDir = '', javaArgs, icon, lastVersionId = '' } = profile
  const isFolder = !!javaDir && (await isDirectory(javaDir))
  const java = isFolder ? join(javaDir, process.platform === 'win32' ? 'java.exe' : 'java') : javaDir
  const options = { java, icon, vmOptions: javaArgs ? splitWords(javaArgs) : [] }

  const wanted = type === 'custom' ? lastVersionId : type
  if (type !== 'custom' || wanted.startsWith('latest-')) {
    const isRelease = wanted === 'latest-release'
    const minecraft = isRelease ? newest.getLatestRelease() : newest.getLatestSnapshot()
    const name = profile.name || (isRelease ? 'Minecraft' : 'Minecraft Snapshot')
    return { path: join(root, 'versions', minecraft), options: { ...options, name, runtime: { minecraft } } }
  }
  unused.delete(lastVersionId)
  const runtime = await readRuntime(root, lastVersionId)
  return { path: join(root, 'versions', lastVersionId), options: { ...options, name: profile.name || lastVersionId, runtime } }
}

async function readRuntime(root: string, id: string) {
  const { minecraft, forge, fabric, quilt, optifine, labyMod, neoForged } = getResolvedVersionHeader(await Version.parse(root, id))
  return { minecraft, forge, fabricLoader: fabric, quiltLoader: quilt, optifine, labyMod, neoForged }
}
