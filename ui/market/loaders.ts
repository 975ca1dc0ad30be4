import type { RuntimeVersions } from '#shared/instances/Instance'
import { type CurseforgeFile, ModLoaderType } from '#shared/market/curseforge'
import { getLoaders } from '#shared/versions/getLoaders'

// The names by which Modrinth and CurseForge speak of the same mod loaders.

const TYPES: Record<string, ModLoaderType | undefined> = {
  fabric: ModLoaderType.Fabric,
  forge: ModLoaderType.Forge,
  liteloader: ModLoaderType.LiteLoader,
  quilt: ModLoaderType.Quilt,
  neoforge: ModLoaderType.NeoForge,
}

/** CurseForge's numbers for loaders that Modrinth names. */
export function getLoaderTypes(loader: string | string[] | undefined): ModLoaderType[] {
  if (!loader) return [ModLoaderType.Any]
  return [loader].flat().flatMap((name) => TYPES[name] ?? [])
}

/** The loaders of an instance, by Modrinth's names. */
export const getModrinthLoaders = (runtime: RuntimeVersions): string[] => Object.keys(getLoaders(runtime))

export const isRuntimeWithoutLoader = (runtime: RuntimeVersions) => getModrinthLoaders(runtime).length === 0

// CurseForge mixes versions of the game, loaders and sides in one list.
const isVersion = (name: string) => /^\d/.test(name)

export const getCurseforgeFileLoaders = ({ gameVersions }: CurseforgeFile) => gameVersions.filter((name) => !isVersion(name)).map((name) => name.toLowerCase())

export const getCurseforgeFileGameVersions = ({ gameVersions }: CurseforgeFile) => gameVersions.filter(isVersion)

/** Without the sides and versions of Java that stand among them. */
export const getCurseforgeFileModLoaders = (file: CurseforgeFile) => getCurseforgeFileLoaders(file).filter((name) => TYPES[name])
