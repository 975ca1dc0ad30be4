import type { RuntimeVersions } from '#shared/instances/Instance'
import { type CurseforgeFile, ModLoaderType } from '#shared/market/curseforge'
import { getLoaders } from '#shared/versions/getLoaders'

const TYPES: Record<string, ModLoaderType | undefined> = {
  fabric: ModLoaderType.Fabric,
  forge: ModLoaderType.Forge,
  liteloader: ModLoaderType.LiteLoader,
  quilt: ModLoaderType.Quilt,
  neoforge: ModLoaderType.NeoForge,
}

/** Translates names of mod loaders, as Modrinth writes them, into CurseForge's numbers. */
export function getLoaderTypes(loader: string | string[] | undefined): ModLoaderType[] {
  if (!loader) return [ModLoaderType.Any]
  return [loader].flat().flatMap((name) => TYPES[name] ?? [])
}

/** The instance's mod loaders, by Modrinth's names. */
export const getModrinthLoaders = (runtime: RuntimeVersions): string[] => Object.keys(getLoaders(runtime))

export const isRuntimeWithoutLoader = (runtime: RuntimeVersions) => getModrinthLoaders(runtime).length === 0

// CurseForge lists versions of the game, mod loaders, "client" and "server" in one field. Only versions begin with a digit.
const isVersion = (name: string) => /^\d/.test(name)

export const getCurseforgeFileLoaders = ({ gameVersions }: CurseforgeFile) => gameVersions.filter((name) => !isVersion(name)).map((name) => name.toLowerCase())

export const getCurseforgeFileGameVersions = ({ gameVersions }: CurseforgeFile) => gameVersions.filter(isVersion)

/** The mod loaders of a file, without the other names in the same field, such as "client" or "Java 17". */
export const getCurseforgeFileModLoaders = (file: CurseforgeFile) => getCurseforgeFileLoaders(file).filter((name) => TYPES[name])
