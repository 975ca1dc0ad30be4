/** Part of a version. An item that is null counts as equal to a missing one, such as the zeros in "1.0.0". */
type Item = IntItem | StringItem | ListItem

class IntItem {
  constructor(readonly value: number) {}

  get isNull() {
    return this.value === 0
  }

  /**
   * Compares two numbers within versions. Returns their difference, not only its sign, as callers need to know whether two
   * versions are neighbours.
   */
  compareTo(other?: Item): number {
    if (!other) return this.isNull ? 0 : 1
    return other instanceof IntItem ? this.value - other.value : 1
  }
}

class StringItem {
  /** Known qualifiers of versions, in ascending order. All others come after them. */
  static readonly QUALIFIERS = ['alpha', 'beta', 'milestone', 'rc', 'snapshot', '', 'sp']
  static readonly ALIASES: ReadonlyMap<string, string> = new Map([
    ['ga', ''],
    ['final', ''],
    ['release', ''],
    ['cr', 'rc'],
  ])
  static readonly RELEASE_VERSION_INDEX = String(StringItem.QUALIFIERS.indexOf(''))

  readonly value: string

  constructor(text: string, followedByDigit: boolean) {
    const word = (followedByDigit && LETTERS.get(text)) || text
    this.value = StringItem.ALIASES.get(word) ?? word
  }

  get isNull() {
    return this.value === ''
  }

  /** Position of this text among the qualifiers. A text itself, as Maven compares positions as texts. */
  private get rank() {
    const index = StringItem.QUALIFIERS.indexOf(this.value)
    return index === -1 ? `${StringItem.QUALIFIERS.length}-${this.value}` : String(index)
  }

  compareTo(other?: Item): number {
    if (other && !(other instanceof StringItem)) return -1
    const otherRank = other ? other.rank : StringItem.RELEASE_VERSION_INDEX
    return this.rank === otherRank ? 0 : this.rank < otherRank ? -1 : 1
  }
}

/** Qualifiers that a letter in front of a number stands for, as in "1.0a1". */
const LETTERS = new Map([
  ['a', 'alpha'],
  ['b', 'beta'],
  ['m', 'milestone'],
])

class ListItem {
  readonly items: Item[] = []

  get isNull() {
    return this.items.length === 0
  }

  /** Removes the last parts of the version that count as missing, so that 1.0.0 equals 1, and 1.0-1 equals 1-1. */
  normalize() {
    for (let index = this.items.length - 1; index >= 0; index--) {
      const item = this.items[index]
      if (item.isNull) this.items.splice(index, 1)
      else if (!(item instanceof ListItem)) break
    }
  }

  compareTo(other?: Item): number {
    if (!other) return this.isNull ? 0 : this.items[0].compareTo()
    if (other instanceof IntItem) return -1
    if (other instanceof StringItem) return 1
    for (let index = 0; index < Math.max(this.items.length, other.items.length); index++) {
      const left = this.items[index]
      const right = other.items[index]
      const result = left ? left.compareTo(right) : -right.compareTo()
      if (result !== 0) return result
    }
    return 0
  }
}

const isDigit = (character: string) => character >= '0' && character <= '9'
const isNumber = (text: string | undefined) => text !== undefined && /^[0-9]+$/.test(text)

/** Maximum length of a version, in characters. Longer texts could overflow the stack, as digits and letters in turn nest lists. */
const MAX_LENGTH = 256

/** A version that is compared by Maven's rules. */
class ComparableVersion {
  readonly items = new ListItem()

  constructor(readonly version: string) {
    const text = version.slice(0, MAX_LENGTH).toLowerCase()
    const lists = [this.items]
    let start = 0
    let inDigits = false

    const add = (end: number, followedByDigit = false) => {
      const component = text.slice(start, end)
      const isInt = inDigits || component === ''
      lists.at(-1)!.items.push(isInt ? new IntItem(Number(component)) : new StringItem(component, followedByDigit))
    }
    const openList = () => {
      const list = new ListItem()
      lists.at(-1)!.items.push(list)
      lists.push(list)
    }

    for (let index = 0; index < text.length; index++) {
      const character = text[index]
      if (character === '.' || character === '-') {
        add(index)
        start = index + 1
        if (character === '-') openList()
      } else {
        const digit = isDigit(character)
        if (digit !== inDigits && index > start) {
          add(index, digit)
          start = index
          openList()
        }
        inDigits = digit
      }
    }
    if (start < text.length) add(text.length)
    for (const list of lists.reverse()) list.normalize()
  }

  /** Returns a negative number, zero or a positive number. If numbers differ, it is their difference: 1.18.2 and 1.20 give -2. */
  compareTo(other: ComparableVersion): number {
    return this.items.compareTo(other.items)
  }
}

export interface ParsedVersion {
  majorVersion?: number
  minorVersion?: number
  incrementalVersion?: number
  buildNumber?: number
  /** Text after the numbers of the version, such as "beta1", or the whole version if it does not have the usual form. */
  qualifier?: string
  comparable: ComparableVersion
  compareTo(other: ParsedVersion): number
}

export function parseVersion(text: string): ParsedVersion {
  const comparable = new ComparableVersion(text)
  return {
    ...splitVersion(text),
    comparable,
    compareTo: (other) => comparable.compareTo(other.comparable),
  }
}

function splitVersion(text: string): Omit<ParsedVersion, 'comparable' | 'compareTo'> {
  const whole = { qualifier: text }
  const dash = text.indexOf('-')
  const numbers = dash === -1 ? text : text.slice(0, dash)
  const rest = dash === -1 ? undefined : text.slice(dash + 1)
  const buildNumber = toPart(rest)
  const qualifier = buildNumber === undefined ? rest : undefined

  if (numbers.startsWith('.') || numbers.endsWith('.') || numbers.includes('..')) return whole
  const pieces = numbers.split('.')
  const [majorVersion, minorVersion, incrementalVersion] = pieces.map(toPart)
  // If the fourth part is not a number, the first three need not be numbers either.
  const sound = pieces.length > 3 ? !isNumber(pieces[3]) : pieces.every((piece) => toPart(piece) !== undefined)
  if (!sound) return whole
  return { majorVersion, minorVersion, incrementalVersion, buildNumber, qualifier: pieces[3] ?? qualifier }
}

/** Parses a number without leading zeros. */
function toPart(text: string | undefined): number | undefined {
  return isNumber(text) && (text!.length === 1 || !text!.startsWith('0')) ? Number(text) : undefined
}
