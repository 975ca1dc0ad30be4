import type { RuntimeVersions } from '#shared/instances/Instance'
import { type CurseforgeFile, ModLoaderType } from '#shared/market/curseforge'

// The names by which Modrinth, CurseForge and the instances speak of the same mod loaders.

const TYPES: Record<string, ModLoaderType | undefined> = {
  fabric: ModLoaderType.Fabric,
  forge: ModLoaderType.Forge,
  quilt: ModLoaderType.Quilt,
  neoforge: ModLoaderType.NeoForge,
}

/** CurseForge's numbers for loaders that Modrinth names. */
export function getLoaderTypes(loader: string | string[] | undefined): ModLoaderType[] {
  if (!loader) return [ModLoaderType.Any]
  return [loader].flat().flatMap((name) => TYPES[name] ?? [])
}

/** The loader of an instance, by CurseForge's number. */
export function getCurseforgeLoaderType({ forge, fabricLoader, quiltLoader, neoForged }: RuntimeVersions): ModLoaderType {
  if (forge) return ModLoaderType.Forge
  if (fabricLoader) return ModLoaderType.Fabric
  if (quiltLoader) return ModLoaderType.Quilt
  return neoForged ? ModLoaderType.NeoForge : ModLoaderType.Any
}

/** The loaders of an instance, by Modrinth's names. */
export function getModrinthLoaders({ forge, fabricLoader, quiltLoader, liteloader, neoForged }: RuntimeVersions): string[] {
  const loaders = { forge, fabric: fabricLoader, quilt: quiltLoader, liteloader, neoforge: neoForged }
  return Object.entries(loaders).flatMap(([name, version]) => (version ? [name] : []))
}

export const isRuntimeWithoutLoader = (runtime: RuntimeVersions) => getModrinthLoaders(runtime).length === 0

/** The loaders that a file of CurseForge is for. */
export function getCurseforgeFileLoaderTypes({ sortableGameVersions = [] }: CurseforgeFile): Set<ModLoaderType> {
  const names = ['Forge', 'Fabric', 'Quilt', 'LiteLoader', 'NeoForge'] as const
  return new Set(sortableGameVersions.flatMap(({ gameVersionName }) => names.filter((name) => name === gameVersionName).map((name) => ModLoaderType[name])))
}

// CurseForge mixes versions of the game, loaders and sides in one list.
const isVersion = (name: string) => /^\d/.test(name)

export const getCurseforgeFileLoaders = ({ gameVersions }: CurseforgeFile) =>
  gameVersions.filter((name) => !isVersion(name)).map((name) => name.toLowerCase())

export const getCurseforgeFileGameVersions = ({ gameVersions }: CurseforgeFile) => gameVersions.filter(isVersion)
