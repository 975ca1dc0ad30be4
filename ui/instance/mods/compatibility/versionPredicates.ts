/*
 * Turns the text of a requirement into an object that accepts or refuses versions. The text is
 * split at whitespace into terms, and each term becomes an operator with a reference version,
 * which its test looks up in the operator table. Several terms must all hold, while a text without
 * any limit gives one shared predicate that accepts everything. A reference that cannot be read
 * throws out of parseVersionPredicate.
 */
import { SemanticVersion, SingleWildcardError } from './SemanticVersion.ts'

/**
 * Narrows "~" and "^" after their comparison: "^1.2" takes 1.9, as both begin with 1, but refuses
 * 2.0 although that is higher.
 */
const isSame = (left: SemanticVersion, right: SemanticVersion, index: number) => left.getVersionComponent(index) === right.getVersionComponent(index)

/** Operators before a version. The longer ones come first, as ">=" begins with ">". */
const VersionOperator = {
  '>=': (version, reference) => version.compareTo(reference) >= 0,
  '<=': (version, reference) => version.compareTo(reference) <= 0,
  '>': (version, reference) => version.compareTo(reference) > 0,
  '<': (version, reference) => version.compareTo(reference) < 0,
  '=': (version, reference) => version.compareTo(reference) === 0,
  '~': (version, reference) => version.compareTo(reference) >= 0 && isSame(version, reference, 0) && isSame(version, reference, 1),
  '^': (version, reference) => version.compareTo(reference) >= 0 && isSame(version, reference, 0),
} satisfies Record<string, (version: SemanticVersion, reference: SemanticVersion) => boolean>

type Operator = keyof typeof VersionOperator
/**
 * Keys keep the order of the table, and the parser takes the first match. If ">" came first,
 * ">=1.20" would leave "=1.20" as the version.
 */
const operators = Object.keys(VersionOperator) as Operator[]

/** Lowest and highest version that a requirement names. Both are missing if every version is accepted. */
interface VersionInterval {
  min?: SemanticVersion
  max?: SemanticVersion
  isMinInclusive: boolean
  isMaxInclusive: boolean
}

interface VersionPredicate {
  test(version: SemanticVersion): boolean
  /**
   * The single comparisons, which must all hold. An empty list means that there is no limit.
   */
  getTerms(): SingleVersionPredicate[]
  getInterval(): VersionInterval
  toString(): string
}

class SingleVersionPredicate implements VersionPredicate {
  constructor(
    private readonly operator: Operator,
    private readonly reference: SemanticVersion,
  ) {}

  getOperator() {
    return this.operator
  }

  getReferenceVersion() {
    return this.reference
  }

  test(version: SemanticVersion) {
    return VersionOperator[this.operator](version, this.reference)
  }

  getTerms() {
    return [this]
  }

  getInterval() {
    const { operator, reference } = this
    return {
      min: reference,
      max: operator === '~' ? reference.increase(1) : operator === '^' ? reference.increase(0) : reference,
      isMinInclusive: operator === '>=' || operator === '=',
      isMaxInclusive: operator === '<=' || operator === '=',
    }
  }

  toString() {
    // No space may stand between the two, as parseVersionPredicate splits at whitespace.
    return `${this.operator}${this.reference}`
  }
}

/**
 * Joins terms by "and". It is created for two or more terms, so the reduce below, which has no
 * initial value, does not meet an empty list.
 */
class AllVersionPredicate implements VersionPredicate {
  constructor(private readonly members: SingleVersionPredicate[]) {}

  test(version: SemanticVersion) {
    return this.members.every((member) => member.test(version))
  }

  getTerms() {
    return this.members
  }

  getInterval() {
    return this.members
      .map((member) => member.getInterval())
      .reduce((narrowest, { min, max, isMinInclusive, isMaxInclusive }) => ({
        min: min.compareTo(narrowest.min) > 0 ? min : narrowest.min,
        max: max.compareTo(narrowest.max) < 0 ? max : narrowest.max,
        isMinInclusive: isMinInclusive && narrowest.isMinInclusive,
        isMaxInclusive: isMaxInclusive && narrowest.isMaxInclusive,
      }))
  }

  toString() {
    return this.members.join(' ')
  }
}

const AnyVersionPredicate: VersionPredicate = {
  test: () => true,
  getTerms: () => [],
  getInterval: () => ({ isMinInclusive: true, isMaxInclusive: true }),
  toString: () => '*',
}

/** Parses a requirement such as ">=1.20 <1.21", "~1.20" or "1.19.x". */
export function parseVersionPredicate(text: string): VersionPredicate {
  // Splitting "  " yields empty strings, which are dropped. A "*" beside other terms adds no
  // limit, so "* >=1" is the same as ">=1".
  const terms = text.split(/\s+/).filter((term) => term && term !== '*')
  if (terms.length === 0) return AnyVersionPredicate
  const predicates = terms.map((term) => {
    const operator = operators.find((operator) => term.startsWith(operator))
    // A term without an operator means "=" and is kept whole by slice(0). From ">=1.20", two
    // characters are cut, which leaves "1.20".
    return new SingleVersionPredicate(operator ?? '=', parseReference(term.slice(operator?.length ?? 0)))
  })
  return predicates.length === 1 ? predicates[0] : new AllVersionPredicate(predicates)
}

/**
 * A lone "x" is refused while the second argument is true, so it is read again with false. Other
 * errors go on to the caller.
 */
function parseReference(text: string): SemanticVersion {
  try {
    return new SemanticVersion(text, true)
  } catch (error) {
    if (error instanceof SingleWildcardError) return new SemanticVersion(text, false)
    throw error
  }
}
