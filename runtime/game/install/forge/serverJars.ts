import { readFile } from 'node:fs/promises'
import { isAbsolute, relative, sep } from 'node:path'
import type { InstallProfile } from '#shared/versions/InstallProfile'
import type { VersionManifest } from '#shared/versions/VersionManifest'
import { isSamePath } from '../../../files/isSamePath.ts'
import { parseJson } from '../../../files/parseJson.ts'
import { exists } from '../../../files/presence.ts'
import { isInside } from '../../../files/resolveInside.ts'
import { filterEntries, open, readEntry } from '../../../files/zip.ts'
import { resolveLibraries } from '../../versions/libraries.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import { readInstallProfile } from './installedProfile.ts'
import { createResolver, resolveProcessors, selectProcessors } from './processors.ts'

/**
 * Jars that a server with Forge or NeoForge needs besides its class path, relative to the libraries folder.
 * @param id version of the server
 */
export async function findServerJars(folder: MinecraftFolder, id: string, javaArguments: string[]): Promise<string[]> {
  const installed = await readInstallProfile(folder, id, 'server')
  if (!installed) return []
  const { profile } = installed
  const manifest: VersionManifest = parseJson(await readFile(folder.getVersionJson(id), 'utf8'))
  const tools = new Set(selectProcessors('server', profile).flatMap(({ jar, classpath }) => [jar, ...classpath]))
  const libraries = [...(manifest.libraries ?? []).filter(({ name }) => !name.endsWith(':client')), ...profile.libraries.filter(({ name }) => !tools.has(name))]
  return [
    ...javaArguments.flatMap((word) => word.match(/(?<=libraries\/)[^:;]+\.jar/g) ?? []),
    ...resolveLibraries(libraries).map(({ download }) => download.path),
    ...(await findMadeJars(folder, profile)),
    ...(await findUnpackedJars(folder, profile)),
  ]
}

/** Libraries from the bundled jar of the game's server. The profile only names the folder into which they are unpacked. */
async function findUnpackedJars(folder: MinecraftFolder, profile: InstallProfile): Promise<string[]> {
  const words = resolveProcessors('server', profile, folder).flatMap(({ args }) => args)
  const isUnpacked = words.some((word, index) => words[index - 1] === '--output' && isSamePath(word, folder.libraries))
  const paths = await readBundledPaths(folder.getVersionJar(profile.minecraft, 'server'))
  // This installer unpacks all libraries of the server, so all are needed. Other installers unpack only some.
  if (isUnpacked) return paths
  const isThere = await Promise.all(paths.map((path) => exists(folder.getLibraryByPath(path))))
  return paths.filter((_, index) => isThere[index])
}

async function readBundledPaths(serverJar: string): Promise<string[]> {
  const zip = await open(serverJar)
  try {
    const [list] = await filterEntries(zip, ['META-INF/libraries.list'])
    const lines = list ? (await readEntry(zip, list)).toString().split(/\r?\n/) : []
    // Each line has a digest, a name and a path.
    return lines.flatMap((line) => line.split('\t')[2] ?? [])
  } finally {
    zip.close()
  }
}

/** Jars that the installer's processors have generated for a server. Some are only named in the processors' arguments. */
async function findMadeJars(folder: MinecraftFolder, profile: InstallProfile): Promise<string[]> {
  const installer = createResolver('server', profile, folder)('{INSTALLER}')
  const processors = resolveProcessors('server', profile, folder)
  const outputs = processors.flatMap((processor) => Object.keys(processor.outputs))
  const named = processors.flatMap(({ args }) => args).filter((word) => word.endsWith('.jar') && word !== installer)
  const present = await Promise.all(named.map(async (file) => ((await exists(file)) ? [file] : [])))
  return [...outputs, ...present.flat()]
    .filter((file) => file.endsWith('.jar') && isAbsolute(file) && isInside(folder.libraries, file))
    .map((file) => relative(folder.libraries, file).replaceAll(sep, '/'))
}
