import { parseVersion } from '#shared/versions/mavenVersion'
import { nameStage } from '#shared/versions/versionOrder'
import { VersionRange } from '#shared/versions/versionRange'
import type { ModDependency } from '../ModFile.ts'
import { SemanticVersion } from './SemanticVersion.ts'
import { parseVersionPredicate } from './versionPredicates.ts'

/** Whether the version in an instance meets a requirement. "maybe" if it is just outside the range or cannot be compared. */
export type Compatibility = boolean | 'maybe'

export interface DependencyCheck {
  modId: string
  optional?: boolean
  /** Whether this mod is incompatible with the other one, which is installed. */
  isUnwanted?: boolean
  compatible: Compatibility
  requirements: string | string[]
  /** Version of the other mod in the instance. Empty if that mod is missing. */
  version: string
}

/** Stands for the unknown version of an installed mod, a loader or Java. */
export const UNKNOWN_VERSION = '?'

/**
 * Checks the requirements of a mod.
 * @param provided versions of the game, its loaders, Java and all enabled mods, by id
 */
export function checkDependencies(dependencies: ModDependency[], provided: Record<string, string>): DependencyCheck[] {
  return dependencies.flatMap((dependency) => {
    const { modId, optional, isUnwanted, versionRange, semanticVersion } = dependency
    const version = provided[modId] ?? ''
    const requirements = versionRange || semanticVersion || '[*]'
    const compatible = isUnwanted ? canStandBeside(dependency, version) : isFor121(dependency, provided) || isDependencyCompatible(dependency, version)
    // A mod that would be incompatible, but is not installed, is not worth listing.
    return isUnwanted && compatible === true ? [] : { modId, optional, isUnwanted, compatible, requirements, version }
  })
}

/** NeoForge for 1.21.1 also accepts mods for 1.21. */
const isFor121 = (dependency: ModDependency, { minecraft, neoforge }: Record<string, string>) =>
  dependency.modId === 'minecraft' && minecraft === '1.21.1' && !!neoforge && isDependencyCompatible(dependency, '1.21') === true

/** Whether a requirement accepts every version. */
const isAnyVersion = ({ versionRange, semanticVersion }: ModDependency) =>
  [versionRange || (semanticVersion ?? '')].flat().some((text) => ['', '*', '[*]'].includes(text))

/**
 * Whether a mod can run although it declares an installed mod as incompatible.
 * @param version installed version of the incompatible mod, or empty
 */
function canStandBeside(dependency: ModDependency, version: string): Compatibility {
  if (!version) return true
  if (isAnyVersion(dependency)) return false
  if (version === UNKNOWN_VERSION) return 'maybe'
  try {
    return !VersionRange.from(dependency.versionRange!).containsVersion(parseVersion(version))
  } catch {
    return 'maybe'
  }
}

export function combineCompatibility(checks: DependencyCheck[]): Compatibility {
  // Ignore optional mods that are not installed.
  const relevant = checks.filter(({ optional, version }) => !optional || version)
  if (relevant.some(({ compatible }) => compatible === false)) return false
  return relevant.some(({ compatible }) => compatible === 'maybe') ? 'maybe' : true
}

export function isDependencyCompatible(dependency: ModDependency, version: string): Compatibility {
  const { versionRange, semanticVersion = [], isLanguage } = dependency
  if (!version) return isLanguage ? 'maybe' : false
  if (isAnyVersion(dependency)) return true
  if (version === UNKNOWN_VERSION) return 'maybe'
  try {
    if (versionRange) return isInRange(versionRange, version)
    const parsed = new SemanticVersion(dependency.modId === 'minecraft' ? nameStage(version) : version, true)
    return [semanticVersion].flat().some((requirement) => parseVersionPredicate(requirement).test(parsed))
  } catch {
    // Some mods have an invalid requirement or version. The game may still accept it.
    return 'maybe'
  }
}

function isInRange(versionRange: string, version: string): Compatibility {
  const range = VersionRange.from(versionRange)
  const parsed = parseVersion(version)
  if (range.containsVersion(parsed)) return true
  // A version just outside the range usually works: many authors only list the versions that they have tested.
  const { lowerBound, upperBound } = range.restrictions[0]
  return [lowerBound, upperBound].some((bound) => bound && Math.abs(bound.compareTo(parsed)) === 1) ? 'maybe' : false
}
