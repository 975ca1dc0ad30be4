import { readFile } from 'node:fs/promises'
import { dirname, join, relative, sep } from 'node:path'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import type { InstallProfile } from '#shared/versions/InstallProfile'
import type { LibraryEntry, VersionManifest } from '#shared/versions/VersionManifest'
import { LibraryInfo } from '../../versions/libraries.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import { findMainClass, readManifest } from '../jarManifest.ts'
import { createResolver } from './processors.ts'

/** Java's command line for a dedicated server, split into its parts. */
interface ServerStart {
  jvm: string[]
  game: string[]
  mainClass?: string
  /** Path of the server's jar, after "-jar". `mainClass` is absent then. */
  jar?: string
}

/**
 * Creates a server's version file. The command line is from the installer's file of arguments, or the manifest of the server's jar.
 */
export async function createServerProfile(profile: InstallProfile, manifest: VersionManifest, folder: MinecraftFolder) {
  const name = process.platform === 'win32' ? 'win_args.txt' : 'unix_args.txt'
  const argument = profile.processors?.flatMap(({ args }) => args).find((text) => text.startsWith('{ROOT}') && text.endsWith(name))
  // The list of processors may be empty: Forge for 1.12.2 needs no processing.
  if (!profile.processors || (!argument && !profile.path)) {
    throw new AnyError('NoServerError', `The installer of ${profile.version} cannot set up a server`)
  }
  const file = argument && createResolver('server', profile, folder)(argument)
  const start = file ? parseArgumentsFromArgsFile(await readArguments(file, name), dirname(file)) : { jvm: [], game: [] }
  const jar = start.jar ?? (file ? undefined : folder.getLibraryByPath(LibraryInfo.resolve(profile.path!).path))
  if (!jar && !start.mainClass) throw new InternalError('PostProcessNoMainClassError', `${file} names nothing to start`)
  const time = new Date().toISOString()
  return {
    id: profile.version,
    libraries: jar ? await findServerLibraries(jar, profile, manifest, folder) : [],
    type: 'release',
    arguments: { game: start.game, jvm: start.jvm },
    releaseTime: time,
    time,
    minimumLauncherVersion: 13,
    mainClass: jar ? await findMainClass(jar) : start.mainClass!,
    inheritsFrom: profile.minecraft,
  }
}

async function readArguments(file: string, name: string): Promise<string> {
  return readFile(file, 'utf8').catch((cause) => {
    throw new InternalError('ForgeJarError', `No ${name} found in the forge jar`, { cause })
  })
}

/**
 * Parses an installer's file with Java's arguments for a server.
 * @param folder folder of the file, to which the path after "-jar" is relative
 */
export function parseArgumentsFromArgsFile(text: string, folder: string): ServerStart {
  const words = text.split(/\s+/).filter(Boolean)
  const start: ServerStart = { jvm: [], game: [] }
  while (words.length > 0) {
    const word = words.shift()!
    if (word === '-jar') start.jar = join(folder, words.shift() ?? '')
    else if (start.jar || start.mainClass) start.game.push(word)
    else if (!word.startsWith('-')) start.mainClass = word
    else if (word.startsWith('-D') || word.startsWith('-X') || word.includes('=')) start.jvm.push(word)
    else start.jvm.push(word, ...words.splice(0, 1))
  }
  return start
}

/** The version's libraries, those in the class path of the server's jar, and the jar itself. */
async function findServerLibraries(jar: string, profile: InstallProfile, manifest: VersionManifest, folder: MinecraftFolder) {
  const libraries: LibraryEntry[] = (manifest.libraries ?? []).filter(({ name }) => !name.endsWith(':client'))
  const known = new Set(libraries.map(({ name }) => name))
  const { classPath } = await readManifest(jar)
  for (const path of [...classPath, relative(folder.libraries, jar).replaceAll(sep, '/')]) {
    const bare = path.replace(/^libraries\//, '')
    // A path with fewer parts is no Maven path: it is the jar of the game's own server.
    if (bare.split('/').length < 4) continue
    const { name } = LibraryInfo.resolveFromPath(bare)
    if (!known.has(name)) libraries.push(profile.libraries.find((entry) => entry.name === name) ?? { name })
    known.add(name)
  }
  return libraries
}
