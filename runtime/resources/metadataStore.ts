import { ParseException, type ParseExceptions } from '#shared/exceptions/Exception'
import type { ResourceDomain, ResourceFile } from '#shared/resources/Resource'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import { toError } from '../core/errors/toError.ts'
import type { ResourceDatabase, ResourceSnapshot } from './database/ResourceDatabase.ts'
import { selectIcons } from './database/selectIcons.ts'
import type { ResourceJob } from './folders/ResourceWatcher.ts'
import { inSlices } from './inSlices.ts'
import { metadataKinds, pickMetadata, type MetadataColumns } from './metadataKinds.ts'
import type { ResourceContext } from './ResourceContext.ts'
import type { StoredMetadata } from './resources.ts'

const unreadableFileErrors: ParseExceptions['code'][] = [
  'InvalidZipFileError',
  'InvalidZipFile',
  'MultiDiskZipFileError',
  'InvalidCentralDirectoryFileHeaderError',
  'CompressedUncompressedSizeMismatchError',
  'FileNotFoundError',
  'PermissionError',
]

/** Copies only existing kinds of metadata. A file has one or two of them, and callers may request hundreds of files. */
function pickKnown(record: MetadataColumns): ResourceMetadata {
  const metadata = pickMetadata(record)
  for (const kind of metadataKinds) if (metadata[kind] === null || metadata[kind] === undefined) delete metadata[kind]
  return metadata
}

/** Reads the stored metadata and icons of files by their SHA-1. Unknown files are missing in the result. */
export async function readMetadata(hashes: string[], { db }: ResourceContext): Promise<Map<string, StoredMetadata>> {
  const rows = await inSlices(hashes, (slice) => db.selectFrom('resources').selectAll().select(selectIcons).where('sha1', 'in', slice).execute())
  return new Map(rows.map((row) => [row.sha1, { ...pickKnown(row), icons: row.icons ?? [] }]))
}

/** Kinds of metadata that show that a file was recognized, by the folder of the instance that contains the file. */
const readKinds: Partial<Record<ResourceDomain, (keyof ResourceMetadata)[]>> = {
  mods: ['forge', 'fabric', 'quilt', 'neoforge'],
  resourcepacks: ['resourcepack'],
  shaderpacks: ['shaderpack'],
}

/** Whether nested mods or dependencies may be missing in a mod's metadata, as older parsers overlooked some. */
const lacksMods = ({ forge, neoforge, quilt }: StoredMetadata) => [forge, neoforge, quilt].some((mod) => mod && !mod.carriedNeeds)

/**
 * Whether reading a file may add to its stored metadata. Files that were not recognized are read again once per start:
 * newer parsers may recognize them, or all their metadata came from a market.
 */
export function isWorthReadingAgain(
  sha1: string,
  known: StoredMetadata,
  file: ResourceFile,
  domain: ResourceDomain,
  { contentsReadAgain }: ResourceContext,
): boolean {
  const kinds = readKinds[domain]
  const isIncomplete = kinds?.every((kind) => !known[kind]) || (domain === 'mods' && lacksMods(known))
  return !!isIncomplete && !file.isDirectory && !contentsReadAgain.has(sha1)
}

/** Returns the stored metadata of a file together with what the job brings. Reads the file if that may add something. */
export async function getOrParseMetadata(
  file: ResourceFile,
  { sha1, fileType }: ResourceSnapshot,
  domain: ResourceDomain,
  context: ResourceContext,
  job: ResourceJob,
): Promise<StoredMetadata | undefined> {
  // If the index is damaged, the metadata can still be read from the file.
  const known = (await readMetadata([sha1], context).catch(() => new Map<string, StoredMetadata>())).get(sha1)
  if (known && file.isDirectory && isEmpty(known)) return undefined

  const parsed = !known || isWorthReadingAgain(sha1, known, file, domain, context) ? await parse() : undefined
  if (parsed) context.contentsReadAgain.add(sha1)

  const { name, ...given } = job.metadata ?? {}
  const news = { ...parsed?.metadata, ...given }
  const icons = [...new Set([...(known?.icons ?? []), ...(parsed?.icons ?? []), ...(job.icons ?? [])])]
  if (parsed || job.metadata || job.uris || job.icons) {
    const uris = [...(parsed?.uris ?? []), ...(job.uris ?? [])]
    context.writeSoon((db) => upsertMetadata(sha1, { db }, news, uris, icons, parsed?.name ?? name))
  }
  return { ...known, ...news, icons, ...(name && { name }) }

  function parse() {
    return context.parse({ path: file.path, fileType, domain }).catch((failure: unknown) => {
      const error = toError(failure)
      const code = unreadableFileErrors.find((name) => name === error.name)
      if (!code) throw error
      throw new ParseException({ type: 'parseResourceException', code }, `Fail to read ${file.path}: ${error.message}`, { cause: error })
    })
  }
}

const isEmpty = (metadata: StoredMetadata) => !metadata.icons?.length && !metadataKinds.some((kind) => metadata[kind])

/** Adds to the stored metadata of a file. Never deletes any. */
export async function upsertMetadata(
  sha1: string,
  { db }: Pick<ResourceContext, 'db'>,
  metadata?: StoredMetadata,
  uris: string[] = [],
  icons: string[] = [],
  name?: string,
): Promise<void> {
  const write = async (transaction: ResourceDatabase) => {
    if (metadata) {
      const columns = { ...pickKnown(metadata), ...(name && { name }) }
      await transaction
        .insertInto('resources')
        .values({ name: '', ...columns, sha1 })
        .onConflict((conflict) => {
          const names = Object.keys(columns) as (keyof ResourceMetadata)[]
          if (names.length === 0) return conflict.doNothing()
          return conflict.column('sha1').doUpdateSet(({ ref }) => Object.fromEntries(names.map((column) => [column, ref(`excluded.${column}`)])))
        })
        .execute()
    }
    if (uris.length > 0) {
      const rows = uris.map((uri) => ({ sha1, uri }))
      await transaction
        .insertInto('uris')
        .values(rows)
        .onConflict((conflict) => conflict.doNothing())
        .execute()
    }
    if (icons.length > 0) {
      const rows = icons.map((icon) => ({ sha1, icon }))
      await transaction
        .insertInto('icons')
        .values(rows)
        .onConflict((conflict) => conflict.doNothing())
        .execute()
    }
  }
  await (db.isTransaction ? write(db) : db.transaction().execute(write))
}
