import type { ForgeModDependency } from '#shared/resources/modMetadata'
import type { ModFile } from '../instance/mods/ModFile.ts'

export type ModSide = 'BOTH' | 'CLIENT' | 'SERVER' | ''

/** Whether a mod runs in the game, on a server or in both, according to its metadata. Empty when they do not tell. */
export function getModSide({ fabric, quilt, forge, neoforge }: ModFile, loader: string): ModSide {
  const { environment } = [fabric].flat()[0] ?? {}
  if (environment === '*') return 'BOTH'
  if (environment === 'client') return 'CLIENT'
  if (environment === 'server') return 'SERVER'

  if (loader === 'quilt' && quilt) {
    // The metadata of a mod for Quilt have the section `minecraft` in either of two places.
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
