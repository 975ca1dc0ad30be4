import { getPackVersionRange } from '#shared/resources/packFormats'
import { isVersionInRange } from '#shared/versions/versionRange'
import { parseJson } from '../../../files/parseJson.ts'
import { openFileSystem } from '../../../formats/fileSystem/openFileSystem.ts'

/** The number of a pack format, and since 1.21.9 a second one. */
type Format = [major: number, minor: number]
/** As a pack writes it: without the second number, all of them are meant. */
type WrittenFormat = number | number[]

/** What a pack says of the formats that it suits. Newer versions of the game read more of it. */
interface PackFormats {
  pack_format?: number
  supported_formats?: WrittenFormat | { min_inclusive: number; max_inclusive: number }
  min_format?: WrittenFormat
  max_format?: WrittenFormat
}

const FIRST_WITH_RANGES = 18
const FIRST_WITH_TWO_NUMBERS = 65

/**
 * Tells whether the game takes a resource pack for one of its own version.
 * @param jar of the game, which has said since 1.14 which format it wants
 */
export async function createPackCheck(jar: string, minecraft: string): Promise<(pack: string) => Promise<boolean>> {
  const format = await readGameFormat(jar).catch(() => undefined)
  return async (path) => {
    const { pack } = await readJson(path, 'pack.mcmeta')
    return format ? isMadeFor(pack, format) : isVersionInRange(getPackVersionRange(pack), minecraft)
  }
}

async function readGameFormat(jar: string): Promise<Format> {
  const { pack_version: version } = await readJson(jar, 'version.json')
  const major = typeof version === 'number' ? version : (version.resource_major ?? version.resource)
  if (typeof major !== 'number') throw new TypeError(`${jar} names no format of resource packs`)
  return [major, version.resource_minor ?? 0]
}

export function isMadeFor({ pack_format, supported_formats: range, min_format, max_format }: PackFormats, format: Format): boolean {
  if (format[0] >= FIRST_WITH_TWO_NUMBERS && min_format !== undefined && max_format !== undefined) {
    return compare(toFormat(min_format, 0), format) <= 0 && compare(format, toFormat(max_format, Infinity)) <= 0
  }
  if (format[0] < FIRST_WITH_RANGES || range === undefined) return pack_format === format[0]
  const [min, max] = typeof range === 'number' ? [range, range] : Array.isArray(range) ? range : [range.min_inclusive, range.max_inclusive]
  return min! <= format[0] && format[0] <= max!
}

const toFormat = (written: WrittenFormat, minor: number): Format => {
  const [major, writtenMinor = minor] = [written].flat()
  return [major!, writtenMinor]
}
const compare = (a: Format, b: Format) => a[0] - b[0] || a[1] - b[1]

async function readJson(archive: string, name: string): Promise<any> {
  const files = await openFileSystem(archive)
  try {
    return parseJson(await files.readFile(name, 'utf-8'))
  } finally {
    files.close()
  }
}
