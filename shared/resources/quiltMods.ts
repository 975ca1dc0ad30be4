import type { CarriedMod, QuiltModMetadata } from './modMetadata.ts'

type QuiltProvision = string | { id: string; version?: string }

/** Returns the id of a Quilt mod without the Maven group in front. */
export const getQuiltModId = (id: string) => id.slice(id.indexOf(':') + 1)

/** Returns the ids by which other mods can require a Quilt mod, with their versions. */
export function listQuiltIds({ id, version, provides }: QuiltModMetadata['quilt_loader']): CarriedMod[] {
  const others = [(provides as QuiltProvision | QuiltProvision[]) ?? []].flat()
  return [
    { modid: id, version },
    ...others.map((other) =>
      typeof other === 'string' ? { modid: getQuiltModId(other), version } : { modid: getQuiltModId(other.id), version: other.version ?? version },
    ),
  ]
}
