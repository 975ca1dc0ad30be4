import type { StoreProjectVersion } from './StoreProjectView.ts'

const TYPES = ['release', 'beta', 'alpha']

/** Separates the versions that most users want from the others: one for each combination of game versions and mod loaders. */
export function pickVersions(versions: StoreProjectVersion[]): { featured: StoreProjectVersion[]; others: StoreProjectVersion[] } {
  const kinds = new Map<string, StoreProjectVersion[]>()
  for (const version of versions) {
    const kind = `${version.game_versions.join(' ')}|${version.loaders.join(' ')}`
    kinds.set(kind, [...(kinds.get(kind) ?? []), version])
  }
  const featured = [...kinds.values()].flatMap((kind) => {
    const type = TYPES.find((type) => kind.some((version) => version.version_type === type))
    return kind.find((version) => version.version_type === type) ?? []
  })
  return { featured, others: versions.filter((version) => !featured.includes(version)) }
}
