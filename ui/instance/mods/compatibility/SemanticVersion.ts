/** Stands for any number in a version, like the "x" in "1.20.x". */
const WILDCARD = -1
const isWildcard = (text: string) => text === 'x' || text === 'X' || text === '*'

/** A version in the format of Fabric's mods: numbers, then optionally a pre-release as in "-beta.1" and a build as in "+3". */
export class SemanticVersion {
  private readonly components: number[] = []
  private readonly prerelease?: string
  private readonly build?: string

  constructor(text: string, allowWildcards: boolean) {
    const [beforeBuild, build] = splitAt(text, '+')
    const [numbers, prerelease] = splitAt(beforeBuild, '-')
    this.build = build
    this.prerelease = prerelease
    if (prerelease && !/^[0-9A-Za-z-]+(\.[0-9A-Za-z-]+)*$/.test(prerelease)) {
      throw new Error(`Invalid prerelease string '${prerelease}'!`)
    }
    if (numbers.endsWith('.')) throw new Error('Negative version number component found!')
    if (numbers.startsWith('.')) throw new Error('Missing version component!')

    const pieces = numbers.split('.')
    const firstWildcard = allowWildcards ? pieces.findIndex(isWildcard) : -1
    for (const [index, piece] of pieces.entries()) {
      if (allowWildcards && isWildcard(piece)) {
        if (prerelease !== undefined) throw new Error('Pre-release versions are not allowed to use X-ranges!')
        this.components.push(WILDCARD)
      } else {
        if (firstWildcard !== -1 && index > firstWildcard) throw new Error('Interjacent wildcard (1.x.2) are disallowed!')
        if (!piece.trim()) throw new Error('Missing version number component!')
        // A part of the version without a leading number becomes `NaN`, which is not equal to, less or greater than any number.
        this.components.push(parseInt(piece))
      }
    }
    if (firstWildcard === 0 && pieces.length === 1) throw new SingleWildcardError()
    if (firstWildcard > 0) this.components.length = firstWildcard + 1
  }

  getVersionComponentCount() {
    return this.components.length
  }

  /** Returns one number of the version. Missing ones are 0, or wildcards if the version ends in one. */
  getVersionComponent(index: number): number {
    if (index < 0) throw new Error('Tried to access negative version number component!')
    return this.components[index] ?? (this.components.at(-1) === WILDCARD ? WILDCARD : 0)
  }

  getVersionComponents() {
    return [...this.components]
  }

  getPrereleaseKey() {
    return this.prerelease
  }

  getBuildKey() {
    return this.build
  }

  getFriendlyString(): string {
    const numbers = this.components.map((component) => (component === WILDCARD ? 'x' : component)).join('.')
    return numbers + (this.prerelease === undefined ? '' : `-${this.prerelease}`) + (this.build ? `+${this.build}` : '')
  }

  toString() {
    return this.getFriendlyString()
  }

  hasWildcard() {
    return this.components.includes(WILDCARD)
  }

  equalsComponentsExactly(other: SemanticVersion): boolean {
    const count = Math.max(this.components.length, other.components.length)
    return range(count).every((index) => this.getVersionComponent(index) === other.getVersionComponent(index))
  }

  equals(other: SemanticVersion): boolean {
    return this.equalsComponentsExactly(other) && this.prerelease === other.prerelease && this.build === other.build
  }

  increase(index: number): SemanticVersion {
    const increased = new SemanticVersion(this.getFriendlyString(), true)
    const { components } = increased
    while (components.length <= index) components.push(increased.getVersionComponent(components.length))
    if (components[index] !== WILDCARD) components[index]++
    return increased
  }

  /**
   * Returns a negative number if this version is older, a positive one if it is newer, 0 if both are equal, or `NaN` if they cannot be
   * compared. Ignores the build.
   */
  compareTo(other: SemanticVersion): number {
    for (const index of range(Math.max(this.components.length, other.components.length))) {
      const [mine, its] = [this.getVersionComponent(index), other.getVersionComponent(index)]
      if (mine !== WILDCARD && its !== WILDCARD && mine !== its) return mine - its
    }
    if (this.prerelease !== undefined && other.prerelease !== undefined) return comparePrereleases(this.prerelease, other.prerelease)
    if (this.prerelease !== undefined) return other.hasWildcard() ? 0 : -1
    if (other.prerelease !== undefined) return this.hasWildcard() ? 0 : 1
    return 0
  }
}

export class SingleWildcardError extends Error {
  constructor() {
    super("Versions of form 'x' or 'X' not allowed!")
  }
}

const range = (count: number) => Array.from({ length: count }, (_, index) => index)

function splitAt(text: string, separator: string): [string, string | undefined] {
  const index = text.indexOf(separator)
  return index === -1 ? [text, undefined] : [text.slice(0, index), text.slice(index + 1)]
}

const isNumber = (text: string) => /^(0|[1-9]\d*)$/.test(text)

function comparePrereleases(left: string, right: string): number {
  // An empty pre-release, as in "1.20-", comes before all others.
  const [own, others] = [left, right].map((text) => (text ? text.split('.') : []))
  for (const [index, mine] of own.entries()) {
    const its = others[index]
    if (its === undefined) return 1
    if (isNumber(mine) !== isNumber(its)) return isNumber(mine) ? -1 : 1
    if (isNumber(mine) && mine.length !== its.length) return mine.length - its.length
    if (mine !== its) return mine < its ? -1 : 1
  }
  return own.length < others.length ? -1 : 0
}
