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

/** Files with the official launcher's profiles. The version from Microsoft's store has its own file. */
export const PROFILE_LISTS = ['launcher_profiles.json', 'launcher_profiles_microsoft_store.json']

/** A profile of the official launcher: a version of the game with its settings. */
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
 * Reads the games in a folder like that of the official launcher: its profiles, and versions without a profile. Most share the
 * worlds and mods in this folder.
 */
export async function parseVanillaInstance(root: string, newest: NewestVersions): Promise<FoundGames> {
  const profiles = await readProfiles(root)
  const versionIds = await readdir(join(root, 'versions'))
  const unused = new Set(profiles.length > 0 ? versionIds : await listTopVersions(root, versionIds))
  /** Names with which unreadable games are reported, by the path of their folder. */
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
  // If a profile has its own game folder, the worlds in its version's folder belong to another game.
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

/** Whether a profile is a real one. The launcher PCL adds one only for installers of mod loaders, which require it. */
const isPlayed = ({ name, type }: LauncherProfile) => !(name === 'PCL' && type === 'latest-release')

/** Reads versions without a profile. The latest changed one comes first, as it was probably played last. */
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

/** Returns the versions to import from an archive without profiles: those with worlds, or from which no other inherits. */
async function listTopVersions(root: string, ids: string[]): Promise<string[]> {
  const listBases = async (id: string) => (await Version.parse(root, id)).inheritances.filter((each) => each !== id)
  const bases = await Promise.all(ids.map((id) => listBases(id).catch(() => [])))
  const arePlayed = await Promise.all(ids.map((id) => hasOwnGame(join(root, 'versions', id))))
  return ids.filter((id, index) => arePlayed[index] || !bases.flat().includes(id))
}

/** Reads the official launcher's profiles, the latest used one first. An archive with a whole game has no files with profiles. */
async function readProfiles(root: string): Promise<LauncherProfile[]> {
  const read = await Promise.allSettled(PROFILE_LISTS.map((name) => readProfileList(join(root, name))))
  const lists = read.flatMap((result) => (result.status === 'fulfilled' ? [result.value] : []))
  const failures = read.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []))
  const damage = failures.find((error) => !isSystemError(error, ENOENT_ERROR))
  if (lists.length === 0 && damage) throw damage
  const profiles = lists.flat().sort((a, b) => (b.lastUsed ?? '').localeCompare(a.lastUsed ?? ''))
  // If both editions of the official launcher are installed, most games are in both files.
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

/** Whether the fields of a profile have the right types. An invalid profile must not prevent the import of the others. */
const isReadable = (profile: LauncherProfile | null): profile is LauncherProfile =>
  !!profile && [profile.gameDir, profile.lastUsed].every((value) => typeof (value ?? '') === 'string')

/** Finds a profile's game folder. If the launcher's folder was copied from another machine, the stored path is outdated. */
async function findGameDirectory(root: string, path: string): Promise<string> {
  if (await exists(path)) return path
  // On macOS, the folder's name is "minecraft", without a dot.
  const [, inside] = /.*[\\/]\.?minecraft(?=$|[\\/])(.*)/i.exec(path) ?? []
  const moved = inside === undefined ? path : join(root, ...inside.split(/[\\/]/))
  return (await exists(moved)) ? moved : path
}

/** @param unused versions without a profile. The version of this profile is removed */
async function parseProfile(root: string, profile: LauncherProfile, newest: NewestVersions, unused: Set<string>): Promise<OtherInstance> {
  const { type = 'custom', javaDir = '', javaArgs, icon, lastVersionId = '' } = profile
  const isFolder = !!javaDir && (await isDirectory(javaDir))
  const java = isFolder ? join(javaDir, process.platform === 'win32' ? 'java.exe' : 'java') : javaDir
  // Other icons are names of pictures in the official launcher.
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
  // Some versions of Forge also contain the game's version, which lists of Forge versions do not.
  return { minecraft, forge: getBareVersion(forge, minecraft), fabricLoader: fabric, quiltLoader: quilt, optifine, labyMod, neoForged }
}
