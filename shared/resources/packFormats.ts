import type { ResourcePackMetadata, WrittenPackFormat } from './ResourceMetadata.ts'

const packFormatVersionRanges: Readonly<Record<number, string>> = {
  1: '[1.6, 1.9)',
  2: '[1.9, 1.11)',
  3: '[1.11, 1.13)',
  4: '[1.13,1.14.4]',
  5: '[1.15, 1.16.1]',
  6: '[1.16.2, 1.16.5]',
  7: '[1.17,1.17.1]',
  8: '[1.18,1.18.2]',
  9: '[1.19,1.19.2]',
  11: '[1.19.3]',
  12: '[1.19.3]',
  13: '[1.19.4]',
  15: '[1.20.0,1.20.1]',
  18: '[1.20.2]',
  22: '[1.20.3,1.20.4]',
  32: '[1.20.5,1.20.6]',
  34: '[1.21,1.21.1]',
  42: '[1.21.2,1.21.3]',
  46: '[1.21.4]',
  55: '[1.21.5]',
  63: '[1.21.6]',
  64: '[1.21.7,1.21.8]',
  69: '[1.21.9,1.21.10]',
}
const FORMATS = Object.keys(packFormatVersionRanges).map(Number)
/** Stands for every pack format that is newer than the known ones. */
const FUTURE = FORMATS.at(-1)! + 1
const FUTURE_VERSIONS = `(${packFormatVersionRanges[FUTURE - 1]!.split(/[,[\]]/).at(-2)},)`

/**
 * Range of the game versions that a resource pack supports, or "[*]" if its format is unknown. A pack without metadata counts as
 * format 3.
 */
export function getPackVersionRange(pack: Partial<ResourcePackMetadata> = { pack_format: 3 }): string {
  const isSuited = (format: number) => isMadeFor({ ...pack, pack_format: pack.format ?? pack.pack_format }, [format, 0])
  /** Groups of consecutive pack formats, each of which becomes one range of game versions. */
  const series: number[][] = []
  for (const [index, format] of FORMATS.entries()) {
    if (!isSuited(format)) continue
    const latest = series.at(-1)
    if (latest && latest.at(-1) === FORMATS[index - 1]) latest.push(format)
    else series.push([format])
  }
  const [first = 0] = [pack.min_format ?? pack.format ?? pack.pack_format ?? 0].flat()
  return series.map((formats) => joinRanges(formats, isSuited(FUTURE))).join(',') || (first >= FUTURE ? FUTURE_VERSIONS : '[*]')
}

function joinRanges(formats: number[], isOpen: boolean): string {
  const [first, last] = [formats[0]!, formats.at(-1)!].map((format) => packFormatVersionRanges[format]!)
  const [start] = first!.split(/[,\]]/)
  if (isOpen && formats.at(-1) === FORMATS.at(-1)) return `${start},)`
  return first === last ? first! : `${start},${last!.split(/[,[]\s*/).at(-1)}`
}

export type PackFormat = [major: number, minor: number]

const FIRST_WITH_RANGES = 18
const FIRST_WITH_TWO_NUMBERS = 65

/** Whether a resource pack supports the format of a game version. */
export function isMadeFor({ pack_format, supported_formats: range, min_format, max_format }: Partial<ResourcePackMetadata>, format: PackFormat): boolean {
  if (format[0] >= FIRST_WITH_TWO_NUMBERS && min_format && max_format) {
    return compare(toFormat(min_format, 0), format) <= 0 && compare(format, toFormat(max_format, Infinity)) <= 0
  }
  if (format[0] < FIRST_WITH_RANGES || !range) return pack_format === format[0]
  const [min, max] = typeof range === 'number' ? [range, range] : Array.isArray(range) ? range : [range.min_inclusive, range.max_inclusive]
  return min! <= format[0] && format[0] <= max!
}

const toFormat = (written: WrittenPackFormat, minor: number): PackFormat => {
  const [major, writtenMinor = minor] = [written].flat()
  return [major!, writtenMinor]
}
const compare = (a: PackFormat, b: PackFormat) => a[0] - b[0] || a[1] - b[1]
