import type { StoreProjectVersion } from './StoreProjectView.ts'

const TYPES = ['release', 'beta', 'alpha']

/** Separates the version of each kind that most users want. Versions of one kind support the same versions of the game and the same loaders. */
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
