/*
 * Turns the `server.json` of an installed version into the two forms that the rest of the program
 * works with. Reading comes first and fills in empty lists for whatever the profile leaves out.
 * The header is then derived from that result alone, without another look at the disk, by
 * searching the libraries and game arguments for a mod loader.
 */
import { readFile } from 'node:fs/promises'
import { filterForgeVersion, findNeoForgedVersion, isFabricLoaderLibrary, isForgeLibrary, isQuiltLibrary } from '#shared/versions/loaderVersions'
import type { ResolvedServerVersion } from '#shared/versions/ResolvedVersion'
import type { ServerVersionHeader } from '#shared/versions/VersionHeader'
import type { VersionManifest } from '#shared/versions/VersionManifest'
import { resolveLibraries } from './libraries.ts'
import type { MinecraftFolder } from './MinecraftFolder.ts'

/** Content of the file server.json in a version's folder. */
type ServerProfile = Pick<VersionManifest, 'id' | 'inheritsFrom' | 'libraries'> & {
  mainClass: string
  jar?: string
  arguments?: Partial<ResolvedServerVersion['arguments']>
}

/**
 * A profile without a parent counts as its own Minecraft version: with the id "1.20.1" and no
 * `inheritsFrom`, both fields are "1.20.1", which `getServerHeader` takes as vanilla.
 */
export async function readServerVersion(folder: MinecraftFolder, id: string): Promise<ResolvedServerVersion> {
  const profile: ServerProfile = JSON.parse(await readFile(folder.getVersionServerJson(id), 'utf-8'))
  return {
    id: profile.id,
    minecraftVersion: profile.inheritsFrom || profile.id,
    mainClass: profile.mainClass,
    jar: profile.jar,
    libraries: resolveLibraries(profile.libraries ?? []),
    arguments: { jvm: profile.arguments?.jvm ?? [], game: profile.arguments?.game ?? [] },
  }
}

export function getServerHeader(id: string, server: ResolvedServerVersion): ServerVersionHeader {
  const { minecraftVersion: minecraft, libraries } = server
  if (server.id === minecraft) return { id, type: 'vanilla', minecraft }
  const { game } = server.arguments
  // The first entry with a version wins. The last one yields false without the flag and undefined
  // if nothing follows the flag, so neither counts as found.
  const loaders = [
    ['neoforge', findNeoForgedVersion(minecraft, server)],
    ['forge', filterForgeVersion(libraries.find(isForgeLibrary)?.version)],
    ['fabric', libraries.find(isFabricLoaderLibrary)?.version],
    ['quilt', libraries.find(isQuiltLibrary)?.version],
    // Newer servers of Forge do not list Forge as a library, but have its version in their arguments.
    ['forge', game.includes('--fml.forgeVersion') && game[game.indexOf('--fml.forgeVersion') + 1]],
  ] as const
  // If no loader is found, `type` and `version` both stay undefined.
  const [type, version] = loaders.find(([, found]) => found) ?? []
  return { id, type, minecraft, version: version || undefined }
}
