import { readdir, readFile, stat } from 'node:fs/promises'
import { basename, join } from 'node:path'
import splitWords from 'string-argv'
import type { OtherInstance, OtherLauncherData } from '#shared/services/InstanceIOService'
import { getBareVersion, getResolvedVersionHeader } from '#shared/versions/loaderVersions'
import { isSamePath } from '../../files/isSamePath.ts'
import { parseJson } from '../../files/parseJson.ts'
import { ENOENT_ERROR, exists, isDirectory, isSystemError } from '../../files/presence.ts'
import { isInside } from '../../files/resolveInside.ts'
import { hasOwnGame } from '../../game/versions/hasOwnGame.ts'
import { Version } from '../../game/versions/Version.ts'
import type { VersionMetadataService } from '../../game/versions/VersionMetadataService.ts'
import { parsePCLInstance } from './pcl.ts'

/** Where the launcher keeps its profiles. The one from Microsoft's store has a list of its own. */
export const PROFILE_LISTS = ['launcher_profiles.json', 'launcher_profiles_microsoft_store.json']

/** A profile in one of these lists. */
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

export type FoundGames = Pick<OtherLauncherData, 'instances' | 'unreadable'>

type NewestVersions = Pick<VersionMetadataService, 'getLatestRelease' | 'getLatestSnapshot'>

/**
 * The games of a folder like that of the game's own launcher: its profiles, then the versions that no profile uses. Most have
 * their worlds and mods in that folder, together with all others. Some have a folder of their own.
 */
export async function parseVanillaInstance(root: string, newest: NewestVersions): Promise<FoundGames> {
  const profiles = await readProfiles(root)
  const versionIds = await readdir(join(root, 'versions'))
  const unused = new Set(profiles.length > 0 ? versionIds : await listTopVersions(root, versionIds))
  /** The names of those that may not be read, by their folders. */
  const names = new Map(versionIds.map((id) => [join(root, 'versions', id), id]))
  const read = await Promise.all(
    profiles.filter(isPlayed).map(async (profile): Promise<OtherInstance[]> => {
      const gameDirectory = profile.gameDir ? await findGameDirectory(root, profile.gameDir) : root
      const instance = await parseProfile(root, profile, newest, unused).catch(() => undefined)
      if (!instance) names.set(gameDirectory, profile.name || basename(gameDirectory))
      return instance ? [{ ...instance, gameDirectory }] : []
    }),
  )
  const games = read.flat()
  // The profile has its worlds elsewhere. Those beside its version are of another game.
  const isListed = (folder: string) => games.some(({ gameDirectory }) => isSamePath(gameDirectory!, folder))
  for (const { path } of games) if (!isListed(path) && (await hasOwnGame(path))) unused.add(basename(path))

  games.push(...(await readVersions(root, [...unused])))
  const folders = [root, ...games.map(({ path, gameDirectory = path }) => gameDirectory)]
  const instances = games.map(({ path, gameDirectory, options }) => {
    const folder = folders.find((each) => isSamePath(each, gameDirectory ?? path))!
    const otherFolders = folders.filter((each) => each !== folder && isInside(folder, each))
    return { path, options, otherFolders, gameDirectory: gameDirectory && folder }
  })
  const unreadable: string[] = []
  for (const [folder, name] of names) if (!folders.some((each) => isSamePath(each, folder)) && (await hasOwnGame(folder))) unreadable.push(name)
  return { instances, unreadable }
}

/** Another launcher adds a profile for installers of mod loaders, which want one. Nobody plays it. */
const isPlayed = ({ name, type }: LauncherProfile) => !(name === 'PCL' && type === 'latest-release')

/** The versions as games, the one that probably ran last first. */
async function readVersions(root: string, ids: string[]): Promise<OtherInstance[]> {
  const read = await Promise.all(
    ids.map(async (id) => {
      const path = join(root, 'versions', id)
      const runtime = await readRuntime(root, id).catch(() => undefined)
      if (!runtime) return []
      const game = { path, options: await parsePCLInstance(path, { name: id, runtime }), gameDirectory: (await hasOwnGame(path)) ? undefined : root }
      return [{ game, time: (await stat(path)).mtimeMs }]
    }),
  )
  return read
    .flat()
    .sort((a, b) => b.time - a.time)
    .map(({ game }) => game)
}

/** An archive with a whole game has the version that is played, and those that it is built on. They count where they have worlds, too. */
async function listTopVersions(root: string, ids: string[]): Promise<string[]> {
  const listBases = async (id: string) => (await Version.parse(root, id)).inheritances.filter((each) => each !== id)
  const bases = await Promise.all(ids.map((id) => listBases(id).catch(() => [])))
  const arePlayed = await Promise.all(ids.map((id) => hasOwnGame(join(root, 'versions', id))))
  return ids.filter((id, index) => arePlayed[index] || !bases.flat().includes(id))
}

/** The profiles of all lists, the one that was used last first. A game that was unpacked from an archive has no list. */
async function readProfiles(root: string): Promise<LauncherProfile[]> {
  const read = await Promise.allSettled(PROFILE_LISTS.map((name) => readProfileList(join(root, name))))
  const lists = read.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []))
  const failures = read.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []))
  const damage = failures.find((error) => !isSystemError(error, ENOENT_ERROR))
  if (lists.length === 0 && damage) throw damage
  const profiles = lists.flat().sort((a, b) => (b.lastUsed ?? '').localeCompare(a.lastUsed ?? ''))
  // Whoever has both launchers has most games in both lists.
  const isRepeated = (profile: LauncherProfile, earlier: LauncherProfile) =>
    isSameGame(profile, earlier) && !lists.some((list) => list.includes(profile) && list.includes(earlier))
  return profiles.filter((profile, index) => !profiles.slice(0, index).some((earlier) => isRepeated(profile, earlier)))
}

async function readProfileList(path: string): Promise<LauncherProfile[]> {
  const { profiles }: { profiles?: Record<string, LauncherProfile | null> } = parseJson(await readFile(path, 'utf8'))
  return Object.values(profiles ?? {}).filter(isReadable)
}

const isSameGame = (one: LauncherProfile, other: LauncherProfile) =>
  (['type', 'name', 'lastVersionId', 'gameDir'] as const).every((field) => (one[field] ?? '') === (other[field] ?? ''))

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
  // Most are the names of that launcher's own pictures.
  const options = { java, icon: /^data:/.test(icon ?? '') ? icon : undefined, vmOptions: javaArgs ? splitWords(javaArgs) : [] }

  const wanted = type === 'custom' ? lastVersionId : type
  if (type !== 'custom' || wanted.startsWith('latest-')) {
    const isRelease = wanted === 'latest-release'
    const minecraft = isRelease ? newest.getLatestRelease() : newest.getLatestSnapshot()
    unused.delete(minecraft)
    const name = profile.name || (isRelease ? 'Minecraft' : 'Minecraft Snapshot')
    return { path: join(root, 'versions', minecraft), options: { ...options, name, runtime: { minecraft } } }
  }
  unused.delete(lastVersionId)
  const runtime = await readRuntime(root, lastVersionId)
  return { path: join(root, 'versions', lastVersionId), options: { ...options, name: profile.name || lastVersionId, runtime } }
}

async function readRuntime(root: string, id: string) {
  const { minecraft, forge, fabric, quilt, optifine, labyMod, neoForged } = getResolvedVersionHeader(await Version.parse(root, id))
  // Some versions of Forge have that of the game around them, which lists of them leave out.
  return { minecraft, forge: getBareVersion(forge, minecraft), fabricLoader: fabric, quiltLoader: quilt, optifine, labyMod, neoForged }
}
