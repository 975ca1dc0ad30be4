import type { ForgeModDependency } from '#shared/resources/modMetadata'
import type { ModFile } from '../instance/mods/ModFile.ts'

export type ModSide = 'BOTH' | 'CLIENT' | 'SERVER' | ''

/** The side on which a mod runs; empty when its metadata do not tell. */
export function getModSide({ fabric, quilt, forge, neoforge }: ModFile, loader: string): ModSide {
  const { environment } = [fabric].flat()[0] ?? {}
  if (environment === '*') return 'BOTH'
  if (environment === 'client') return 'CLIENT'
  if (environment === 'server') return 'SERVER'

  if (loader === 'quilt' && quilt) {
    // Mods use either of these two fields.
    const minecraft = (quilt.minecraft ?? quilt.quilt_loader?.minecraft) as typeof quilt.minecraft
    if (minecraft?.environment === '*') return 'BOTH'
    if (minecraft?.environment === 'client') return 'CLIENT'
    if (minecraft?.environment === 'dedicated_server') return 'SERVER'
  }
  if (loader === 'forge' && forge) return getSideOf((forge.modsToml ?? []).flatMap((mod) => mod.dependencies ?? []))
  if (loader === 'neoforge' && neoforge) return getSideOf(neoforge.dependencies ?? [])
  return ''
}

function getSideOf(dependencies: ForgeModDependency[]): ModSide {
  const sides = new Set(dependencies.map(({ side }) => side))
  if (sides.has('BOTH') || (sides.has('CLIENT') && sides.has('SERVER'))) return 'BOTH'
  return sides.has('CLIENT') ? 'CLIENT' : sides.has('SERVER') ? 'SERVER' : ''
}
