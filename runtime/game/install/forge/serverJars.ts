import { readFile } from 'node:fs/promises'
import { isAbsolute, relative, sep } from 'node:path'
import type { InstallProfile } from '#shared/versions/InstallProfile'
import type { VersionManifest } from '#shared/versions/VersionManifest'
import { exists } from '../../../files/presence.ts'
import { isInside } from '../../../files/resolveInside.ts'
import { resolveLibraries } from '../../versions/libraries.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import { readInstallProfile } from './installedProfile.ts'
import { createResolver, resolveProcessors, selectProcessors } from './processors.ts'

/**
 * The jars that a server of Forge or NeoForge needs beside its class path, by their paths below the libraries folder. Java's
 * arguments name some of them, and the loader finds the others by itself, where its installer has left them.
 * @param id the version of the server
 */
export async function findServerJars(folder: MinecraftFolder, id: string, javaArguments: string[]): Promise<string[]> {
  const installed = await readInstallProfile(folder, id, 'server')
  if (!installed) return []
  const { profile } = installed
  const manifest: VersionManifest = JSON.parse(await readFile(folder.getVersionJson(id), 'utf8'))
  const tools = new Set(selectProcessors('server', profile).flatMap(({ jar, classpath }) => [jar, ...classpath]))
  const libraries = [
    ...(manifest.libraries ?? []).filter(({ name }) => !name.endsWith(':client')),
    ...profile.libraries.filter(({ name }) => !tools.has(name)),
  ]
  return [
    ...javaArguments.flatMap((word) => word.match(/(?<=libraries\/)[^:;]+\.jar/g) ?? []),
    ...resolveLibraries(libraries).map(({ download }) => download.path),
    ...(await findMadeJars(folder, profile)),
  ]
}

/** What the installer's programs have made for a server. Some of it they are only told in their arguments. */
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
