import { readFile } from 'node:fs/promises'
import { AnyError } from '#shared/exceptions/AnyError'
import type { ResolvedLibrary, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { parseJson } from '../../files/parseJson.ts'
import { exists } from '../../files/presence.ts'
import { inherits, mixinArgumentString } from './inherits.ts'
import { resolveLibraries, resolveLibrary } from './libraries.ts'
import { MinecraftFolder, type MinecraftLocation } from './MinecraftFolder.ts'
import { normalizeVersionJson, type NormalizedVersion } from './normalizeVersionJson.ts'
import { getPlatform, type Platform } from './platform.ts'
import { checkAllowed } from './rules.ts'

/** Functions that read and merge version files. Nothing is cached: every call reads the files again. */
export const Version = {
  parse,
  resolveDependency,
  resolve,
  normalizeVersionJson,
  resolveLibrary,
  resolveLibraries,
  checkAllowed,
  inherits,
  mixinArgumentString,
}

/** Reads a version file and merges it with all versions that it inherits from. */
async function parse(root: MinecraftLocation, id: string, platform: Platform = getPlatform()): Promise<ResolvedVersion> {
  const chain = await resolveDependency(root, id, platform)
  const version = resolve(root, chain)
  const game = chain.at(-1)!
  // A version file that names its game version in a separate field expects the jar of that version.
  const isJarShared = getToldVersion(game) || game.id === version.minecraftVersion
  if (!isJarShared && (await exists(MinecraftFolder.from(root).getVersionJar(game.id)))) version.jarVersion = game.id
  return version
}

const getToldVersion = ({ clientVersion, _minecraftVersion }: NormalizedVersion) => clientVersion || _minecraftVersion

/** Ids that old installers of mod loaders gave to versions without `inheritsFrom`, such as "1.6.4-Forge9.11.1.1345". */
const NAMED_AFTER_LOADER = /^(\d+(?:\.\d+)+)[-_ ]?(?:forge|neoforge|fabric|quilt|liteloader|optifine)/i

/**
 * The game's version in the name of a mod loader's library, such as "1.20.1" in "net.minecraftforge:fmlloader:1.20.1-47.3.0". Fabric's
 * library has the version "0.0.0" since Minecraft 26.1.
 */
const GAME_IN_LIBRARY = /(?<=^net\.minecraftforge:(?:fmlloader|forge):)[\d.]+(?=-)|(?<=^net\.fabricmc:intermediary:)[1-9].*/

/** Finds the game's version in a file without `inheritsFrom`. The file's id may be any name. */
function findMinecraftVersion(game: NormalizedVersion): string {
  const patch = game.patches?.find(({ id }) => id === 'game')
  const library = game.libraries.flatMap(({ name }) => GAME_IN_LIBRARY.exec(name) ?? [])[0]
  return getToldVersion(game) || patch?.version || NAMED_AFTER_LOADER.exec(game.id)?.[1] || library || game.id
}

/** Reads the version's file and those of all versions that it inherits from. The game's own version comes last. */
async function resolveDependency(root: MinecraftLocation, id: string, platform: Platform = getPlatform()): Promise<NormalizedVersion[]> {
  const folder = MinecraftFolder.from(root)
  const chain: NormalizedVersion[] = []
  // Remembers folder names and ids to detect a cycle. They may differ, as users rename folders.
  const seen = new Set<string>()
  for (let name: string | undefined = id; name; name = chain.at(-1)!.inheritsFrom) {
    if (seen.has(name)) {
      throw versionError('CircularDependenciesError', 'Cannot resolve circular dependencies', {
        version: id,
        chain: [...chain.map((version) => version.id), name],
      })
    }
    const version = await readVersion(folder, name, platform)
    chain.push(version)
    seen.add(name).add(version.id)
  }
  return chain
}

async function readVersion(folder: MinecraftFolder, name: string, platform: Platform): Promise<NormalizedVersion> {
  let path = ''
  let json: string
  try {
    path = folder.getVersionJson(name)
    json = await readFile(path, 'utf-8')
  } catch (error) {
    throw versionError('MissingVersionJson', (error as Error).message, { version: name, path })
  }
  try {
    parseJson(json)
  } catch (error) {
    throw versionError('CorruptedVersionJson', (error as Error).message, { version: name, json })
  }
  return normalizeVersionJson(json, folder.root, platform)
}

/** Each file overrides those that it inherits from. */
function resolve(root: MinecraftLocation, chain: NormalizedVersion[]): ResolvedVersion {
  const folder = MinecraftFolder.from(root)
  const [version] = chain
  const game = chain.at(-1)!
  const merged: ResolvedVersion = {
    id: version.id,
    minecraftVersion: findMinecraftVersion(game),
    inheritances: chain.map(({ id }) => id),
    pathChain: chain.map(({ id }) => folder.getVersionRoot(id)),
    arguments: { jvm: [], game: [] },
    libraries: [],
    mainClass: '',
    assets: '',
    downloads: {},
    javaVersion: { majorVersion: 8, component: 'jre-legacy' },
    minimumLauncherVersion: 0,
    releaseTime: '',
    time: '',
    type: '',
    minecraftDirectory: version.minecraftDirectory,
  }
  // A library replaces an inherited one of the same group and artifact, whatever their versions, at the same place in the class
  // path. Natives are separate, as they may have the same name as their library.
  const libraries = new Map<string, ResolvedLibrary>()
  const natives = new Map<string, ResolvedLibrary>()

  for (const layer of chain.toReversed()) {
    merged.minimumLauncherVersion = Math.max(merged.minimumLauncherVersion, layer.minimumLauncherVersion ?? 0)
    if (layer.replace) {
      merged.arguments = { jvm: [...layer.arguments.jvm], game: [...layer.arguments.game] }
    } else {
      merged.arguments.jvm.push(...layer.arguments.jvm)
      merged.arguments.game.push(...layer.arguments.game)
    }
    merged.releaseTime = layer.releaseTime || merged.releaseTime
    merged.time = layer.time || merged.time
    // Some mod loaders write an empty `logging`, which must not replace the inherited one.
    merged.logging = layer.logging?.client ? layer.logging : merged.logging
    merged.assets = layer.assets || merged.assets
    merged.type = layer.type || merged.type
    merged.mainClass = layer.mainClass || merged.mainClass
    merged.assetIndex = layer.assetIndex || merged.assetIndex
    merged.javaVersion = layer.javaVersion || merged.javaVersion
    Object.assign(merged.downloads, layer.downloads)
    for (const library of layer.libraries) {
      const { groupId, artifactId, classifier, isNative } = library
      ;(isNative ? natives : libraries).set(`${groupId}:${artifactId}:${classifier}`, library)
    }
  }

  if (!merged.mainClass) throw versionError('BadVersionJson', '', { version: version.id, missing: 'MainClass' })
  merged.libraries = [...libraries.values(), ...natives.values()]
  return merged
}

function versionError(kind: string, message: string, properties: object) {
  return new AnyError(kind, message, undefined, { error: kind, ...properties })
}
