import { parseVersion } from '#shared/versions/mavenVersion'
import { nameStage } from '#shared/versions/versionOrder'
import { VersionRange } from '#shared/versions/versionRange'
import type { ModDependency } from '../ModFile.ts'
import { SemanticVersion } from './SemanticVersion.ts'
import { parseVersionPredicate } from './versionPredicates.ts'

/** Whether what an instance has meets one need of a mod. "maybe" when it misses narrowly, or nobody can tell. */
export type Compatibility = boolean | 'maybe'

export interface DependencyCheck {
  modId: string
  optional?: boolean
  /** It is there, and the mod cannot run beside it. */
  isUnwanted?: boolean
  compatible: Compatibility
  requirements: string | string[]
  /** What the instance has; empty when it lacks the mod. */
  version: string
}

/** Stands for the version of something that is there without a version that anybody knows. */
export const UNKNOWN_VERSION = '?'

/** @param provided what the instance has, by the ids, with its versions */
export function checkDependencies(dependencies: ModDependency[], provided: Record<string, string>): DependencyCheck[] {
  return dependencies.flatMap((dependency) => {
    const { modId, optional, isUnwanted, versionRange, semanticVersion } = dependency
    const version = provided[modId] ?? ''
    const requirements = versionRange || semanticVersion || '[*]'
    const compatible = isUnwanted ? canStandBeside(dependency, version) : isDependencyCompatible(dependency, version)
    // Nobody wants to read of all the mods that are not there to disturb.
    return isUnwanted && compatible === true ? [] : { modId, optional, isUnwanted, compatible, requirements, version }
  })
}

/** Whether a need names no range, or one that stands for all versions. */
const isAnyVersion = ({ versionRange, semanticVersion }: ModDependency) =>
  [versionRange || (semanticVersion ?? '')].flat().some((text) => ['', '*', '[*]'].includes(text))

/** @param version what the instance has of a mod that is not wanted */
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
  // Nobody is missed who needs not be there.
  const relevant = checks.filter(({ optional, version }) => !optional || version)
  if (relevant.some(({ compatible }) => compatible === false)) return false
  return relevant.some(({ compatible }) => compatible === 'maybe') ? 'maybe' : true
}

export function isDependencyCompatible(dependency: ModDependency, version: string): Compatibility {
  const { versionRange, semanticVersion = [] } = dependency
  if (!version) return false
  if (isAnyVersion(dependency)) return true
  if (version === UNKNOWN_VERSION) return 'maybe'
  try {
    if (versionRange) return isInRange(versionRange, version)
    const parsed = new SemanticVersion(dependency.modId === 'minecraft' ? nameStage(version) : version, true)
    return [semanticVersion].flat().some((requirement) => parseVersionPredicate(requirement).test(parsed))
  } catch {
    // Mods hold requirements that no rule can read. The game may well take them.
    return 'maybe'
  }
}

function isInRange(versionRange: string, version: string): Compatibility {
  const range = VersionRange.from(versionRange)
  const parsed = parseVersion(version)
  if (range.containsVersion(parsed)) return true
  // A version that misses by one step runs more often than not: authors write down what they have tried.
  const { lowerBound, upperBound } = range.restrictions[0]
  return [lowerBound, upperBound].some((bound) => bound && Math.abs(bound.compareTo(parsed)) === 1) ? 'maybe' : false
}
