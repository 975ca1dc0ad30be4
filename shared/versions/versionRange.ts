/*
 * Parses version ranges into intervals and tests versions against them. The text is cut after each
 * closing bracket, each piece becomes a Restriction, and each must start no earlier than the one
 * before it ends. Malformed ranges throw while they are parsed, so that a later test of a version
 * only has to compare bounds.
 */
import { parseVersion, type ParsedVersion } from './mavenVersion.ts'

/** A range of versions. An undefined bound means that the range is open on that side. */
class Restriction {
  static readonly EVERYTHING = new Restriction(undefined, false, undefined, false)

  constructor(
    readonly lowerBound: ParsedVersion | undefined,
    readonly lowerBoundInclusive: boolean,
    readonly upperBound: ParsedVersion | undefined,
    readonly upperBoundInclusive: boolean,
  ) {}

  /**
   * Each order is that of the bound relative to the version. For "[1.0,2.0)", version 2.0 gives 0
   * at the upper bound, which is exclusive, so it is outside; 2.0-rc1 gives a positive number
   * there and is inside.
   */
  containsVersion(version: ParsedVersion): boolean {
    if (this.lowerBound) {
      const order = this.lowerBound.compareTo(version)
      if (order > 0 || (order === 0 && !this.lowerBoundInclusive)) return false
    }
    if (this.upperBound) {
      const order = this.upperBound.compareTo(version)
      if (order < 0 || (order === 0 && !this.upperBoundInclusive)) return false
    }
    return true
  }
}

/** A version range in Maven's syntax: "[1.0,2.0)", "[1.5]", "(,1.0],[1.2,)", or "1.0" for a recommended version. */
export class VersionRange {
  /**
   * Works without a bound `this`, as the method refers to the class by its name.
   */
  static readonly from = VersionRange.createFromVersionSpec

  constructor(
    readonly recommendedVersion: ParsedVersion | undefined,
    readonly restrictions: Restriction[],
  ) {}

  static createFromVersionSpec(spec: string): VersionRange
  static createFromVersionSpec(spec: string | undefined | null): VersionRange | undefined
  static createFromVersionSpec(spec: string | undefined | null): VersionRange | undefined {
    if (spec === undefined || spec === null) return undefined
    const restrictions: Restriction[] = []
    let rest = spec
    while (rest.startsWith('[') || rest.startsWith('(')) {
      const end = rest.search(/[\])]/)
      if (end === -1) throw new Error(`Unbounded range: ${spec}`)

      const restriction = VersionRange.parseRestriction(rest.slice(0, end + 1))
      const previousBound = restrictions.at(-1)?.upperBound
      // Comparing with the last range is enough, as the earlier ones are in order already. Bounds
      // may touch: "[1.0,2.0],[2.0,3.0]" passes. After a range without an upper bound there is
      // nothing to compare, so "[1.0,),[2.0,3.0]" passes too.
      if (previousBound && !(restriction.lowerBound && restriction.lowerBound.compareTo(previousBound) >= 0)) {
        throw new Error(`Ranges overlap: ${spec}`)
      }
      restrictions.push(restriction)
      // From "(,1.0] , [1.2,)" this leaves "[1.2,)", which the loop takes next. The trim has to
      // come first, as the comma is only removed at the start.
      rest = rest
        .slice(end + 1)
        .trim()
        .replace(/^,\s*/, '')
    }
    if (!rest) return new VersionRange(undefined, restrictions)
    if (restrictions.length > 0) {
      throw new Error(`Only fully-qualified sets allowed in multiple set scenario: ${spec}`)
    }
    // The version is kept for callers that want it, while the open restriction lets
    // `containsVersion` accept every version.
    return new VersionRange(parseVersion(rest), [Restriction.EVERYTHING])
  }

  static parseRestriction(text: string): Restriction {
    const lowerInclusive = text.startsWith('[')
    const upperInclusive = text.endsWith(']')
    const inside = text.slice(1, -1).trim()
    const comma = inside.indexOf(',')

    if (comma === -1) {
      if (!lowerInclusive || !upperInclusive) throw new Error(`Single version must be surrounded by []: ${text}`)
      const version = parseVersion(inside)
      return new Restriction(version, true, version, true)
    }

    const lower = inside.slice(0, comma).trim()
    const upper = inside.slice(comma + 1).trim()
    // Compares texts, not versions: "[1.0,1.0]" is refused, but "[1,1.0]" is not. "(,)" is refused
    // as well, as both sides are empty.
    if (lower === upper) throw new Error(`Range cannot have identical boundaries: ${text}`)
    const lowerBound = lower ? parseVersion(lower) : undefined
    const upperBound = upper ? parseVersion(upper) : undefined
    if (lowerBound && upperBound && upperBound.compareTo(lowerBound) < 0) {
      throw new Error(`Range defies version ordering: ${text}`)
    }
    return new Restriction(lowerBound, lowerInclusive, upperBound, upperInclusive)
  }

  /** Whether one of the restrictions contains the version. A recommended version restricts nothing. */
  containsVersion(version: ParsedVersion): boolean {
    return this.restrictions.some((restriction) => restriction.containsVersion(version))
  }
}

/** Whether a version range contains the version. "[*]" contains all versions. */
export const isVersionInRange = (range: string, version: string) => range === '[*]' || VersionRange.from(range).containsVersion(parseVersion(version))
