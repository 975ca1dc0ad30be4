import type { RuntimeVersions } from '../instances/Instance.ts'
import type { LaunchArgument, LibraryCoordinate, ResolvedVersion } from './ResolvedVersion.ts'
import type { VersionHeader } from './VersionHeader.ts'

type Library = Pick<LibraryCoordinate, 'groupId' | 'artifactId'>
/** The parts of a version of the game or its server by which mod loaders are recognised. */
type LoaderTraces = { arguments: { game: LaunchArgument[] }; libraries: Pick<LibraryCoordinate, 'groupId'>[] }
type NamedLibraries = { libraries: Pick<LibraryCoordinate, 'name'>[] }

const FORGE_ARTIFACTS = ['forge', 'fmlloader', 'minecraftforge']

export const isForgeLibrary = ({ groupId, artifactId }: Library) => groupId === 'net.minecraftforge' && FORGE_ARTIFACTS.includes(artifactId)

export const isFabricLoaderLibrary = ({ groupId, artifactId }: Library) => groupId === 'net.fabricmc' && artifactId === 'fabric-loader'

export const isQuiltLibrary = ({ groupId, artifactId }: Library) => groupId === 'org.quiltmc' && artifactId === 'quilt-loader'

export const isOptifineLibrary = ({ groupId, artifactId }: Library) => groupId === 'optifine' && (artifactId === 'Optifine' || artifactId === 'OptiFine')

const isLabyModLibrary = ({ groupId, artifactId }: Library) => groupId === 'net.labymod' && artifactId === 'LabyMod'

const afterFirst = (separator: string, text: string) => text.slice(text.indexOf(separator) + 1)

/** Removes the game's version from a version of Forge or NeoForge: "1.20.1-47.1.0" gives "47.1.0". */
export const filterForgeVersion = (version = '') => afterFirst('-', version)

/** Removes the game's version from a version of OptiFine: "1.12.2_HD_U_F5" gives "HD_U_F5". */
export const filterOptifineVersion = (version = '') => afterFirst('_', version)

/** Splits a version of OptiFine into type and patch: "HD_U_F5" gives "HD_U" and "F5". */
export function splitOptifineVersion(version: string): { type: string; patch: string } {
  const index = version.lastIndexOf('_')
  return { type: version.slice(0, Math.max(index, 0)), patch: version.slice(index + 1) }
}

function findLabyModVersion({ libraries }: Pick<ResolvedVersion, 'libraries'>): string {
  return libraries.find(isLabyModLibrary)?.version ?? ''
}

/** Finds NeoForge's version in the game's arguments. NeoForge's first versions used Forge's argument. */
export function findNeoForgedVersion(minecraft: string, version: LoaderTraces): string {
  const neoForged = findArgument(version, '--fml.neoForgeVersion')
  if (neoForged) return neoForged
  const isNeoForged = version.libraries.some(({ groupId }) => groupId === 'net.neoforged.fancymodloader')
  const forge = isNeoForged && findArgument(version, '--fml.forgeVersion')
  return forge ? `${minecraft}-${forge}` : ''
}

function findArgument(version: LoaderTraces, name: string): string | undefined {
  const { game } = version.arguments
  const index = game.indexOf(name)
  const value = index === -1 ? undefined : game[index + 1]
  return typeof value === 'string' ? value : undefined
}

export function getResolvedVersionHeader(version: ResolvedVersion): VersionHeader {
  const { libraries } = version
  return {
    id: version.id,
    path: version.pathChain[0],
    inheritances: version.inheritances,
    minecraft: version.minecraftVersion,
    neoForged: findNeoForgedVersion(version.minecraftVersion, version),
    forge: filterForgeVersion(libraries.find(isForgeLibrary)?.version),
    fabric: libraries.find(isFabricLoaderLibrary)?.version ?? '',
    optifine: filterOptifineVersion(libraries.find(isOptifineLibrary)?.version),
    quilt: libraries.find(isQuiltLibrary)?.version ?? '',
    labyMod: findLabyModVersion(version),
    liteloader: '',
  }
}

/** Version of the first library whose Maven coordinate starts with `beginning`. */
function findCoordinateVersion({ libraries }: NamedLibraries, beginning: string): string {
  const library = libraries.find(({ name }) => name.startsWith(beginning))
  return library?.name.split(':')[2] ?? ''
}

/** Version of Forge in a coordinate such as "net.minecraftforge:forge:1.7.10-10.13.4.1614-1.7.10", here "10.13.4.1614". */
export function resolveForgeVersion(version: NamedLibraries): string {
  return findCoordinateVersion(version, 'net.minecraftforge:forge:').split('-')[1] ?? ''
}

export const resolveFabricLoaderVersion = (version: NamedLibraries) => findCoordinateVersion(version, 'net.fabricmc:fabric-loader:')
export const resolveQuiltVersion = (version: NamedLibraries) => findCoordinateVersion(version, 'org.quiltmc:quilt-loader:')

/** Removes the game's version from the start and end of a loader's version. Some lists and installed versions include it. */
export function getBareVersion(version: string, minecraft: string): string {
  let bare = version
  while (bare.startsWith(`${minecraft}-`)) bare = bare.slice(minecraft.length + 1)
  return bare.endsWith(`-${minecraft}`) ? bare.slice(0, -minecraft.length - 1) : bare
}

/** Whether the installed version of Forge is the wanted one. The installed one may include the game's version. */
export function isSameForgeVersion(forgeVersion: string, version: string, minecraft: string): boolean {
  const installed = getBareVersion(version, minecraft)
  if (installed === forgeVersion) return true
  const dash = installed.indexOf('-')
  return dash !== -1 && (installed.slice(dash + 1) === forgeVersion || installed.slice(0, dash) === forgeVersion)
}

/** Whether a version has exactly the wanted game version and loaders. */
function hasExactly(version: VersionHeader, wanted: RuntimeVersions): boolean {
  const { minecraft, forge, neoForged } = wanted
  const isForgeMatched = forge && version.forge ? isSameForgeVersion(forge, version.forge, minecraft) : !forge && !version.forge
  return (
    // Some games from other launchers were stored with the id of their version in place of Minecraft's.
    [version.minecraft, version.id].includes(minecraft) &&
    isForgeMatched &&
    getBareVersion(version.neoForged, minecraft) === getBareVersion(neoForged || '', minecraft) &&
    version.labyMod === (wanted.labyMod || '') &&
    version.fabric === (wanted.fabricLoader || '') &&
    version.optifine === (wanted.optifine || '') &&
    version.quilt === (wanted.quiltLoader || '')
  )
}

/** The installed version with this id, or else the first one with exactly the wanted game version and loaders. */
export const findMatchedVersion = <Header extends VersionHeader>(versions: readonly Header[], id: string, wanted: RuntimeVersions) =>
  versions.find((version) => version.id === id) ?? versions.find((version) => hasExactly(version, wanted))
