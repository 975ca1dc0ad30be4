import type { RuntimeVersions } from '../instances/Instance.ts'

/** Versions of an instance's mod loaders, by the names that Modrinth, CurseForge and mods use. Most instances have at most one. */
export function getLoaders({ forge, fabricLoader, quiltLoader, liteloader, neoForged }: RuntimeVersions) {
  const loaders = { forge, fabric: fabricLoader, quilt: quiltLoader, liteloader, neoforge: neoForged }
  return Object.fromEntries(Object.entries(loaders).filter(([, version]) => version)) as { [Name in keyof typeof loaders]?: string }
}
