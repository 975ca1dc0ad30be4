import { basename, extname } from 'node:path'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { openFileSystem } from '../../formats/fileSystem/openFileSystem.ts'
import { fabricModParser } from './fabricModParser.ts'
import { forgeModParser } from './forge/forgeModParser.ts'
import { limitMetadata } from './limitMetadata.ts'
import { liteloaderModParser } from './liteloaderModParser.ts'
import { neoforgeModParser } from './neoforgeModParser.ts'
import { quiltModParser } from './quiltModParser.ts'
import { isPicture } from './readIcon.ts'
import { resourcePackParser } from './resourcePackParser.ts'
import type { ResourceParseRequest, ResourceParseResult, ResourceTypeParser } from './ResourceTypeParser.ts'
import { saveParser } from './saveParser.ts'
import { shaderPackParser } from './shaderPackParser.ts'

/** Parsers of mods, packs and worlds in the order of their use. The first that finds a name for a mod decides it. */
const defaultParsers: ResourceTypeParser<any>[] = [
  fabricModParser,
  quiltModParser,
  liteloaderModParser,
  forgeModParser,
  neoforgeModParser,
  shaderPackParser,
  resourcePackParser,
  saveParser,
]

export class ResourceParser {
  constructor(private readonly parsers = defaultParsers) {}

  /** Reads a file's metadata. Rejects only if the file cannot be opened. An unknown file gets its file name, and no metadata. */
  async parse(request: ResourceParseRequest): Promise<ResourceParseResult> {
    const fileName = basename(request.path)
    const result: ResourceParseResult = { name: '', metadata: {}, uris: [], icons: [] }
    const files = await openFileSystem(request.path).catch(nameFailure)
    try {
      for (const parser of this.#choose(request)) await read(parser, files, fileName, result).catch(() => {})
    } finally {
      files.close()
    }
    return { ...result, name: result.name || fileName }
  }

  #choose({ path, fileType, domain }: ResourceParseRequest): ResourceTypeParser<any>[] {
    if (domain !== 'unclassified') return this.parsers.filter((parser) => parser.domain === domain)
    const ext = extname(path)
    const claiming = this.parsers.filter((parser) => parser.ext === ext)
    if (claiming.length > 0) return claiming
    if (fileType !== 'zip') return ext ? [] : this.parsers
    return [...this.parsers.filter((parser) => parser.ext === '.zip'), ...this.parsers.filter((parser) => parser.type === 'forge')]
  }
}

/** Adds the metadata that one parser finds. If the parser fails, its results up to then are kept. */
async function read(parser: ResourceTypeParser<any>, files: FileSystem, fileName: string, result: ResourceParseResult) {
  const metadata = limitMetadata(toPlainRecord(await parser.parseMetadata(files, fileName, result.metadata)))
  const icon = await parser.parseIcon(metadata, files).catch(() => undefined)
  Object.assign(result.metadata, { [parser.type]: metadata } satisfies ResourceMetadata)
  result.uris.push(...parser.getUri(metadata))
  result.name ||= parser.getSuggestedName(metadata)
  if (icon && (await isPicture(icon))) result.icons.push(icon)
}

/**
 * Converts metadata to the form in which the database returns it later. Removes "__proto__", which would change the prototype of
 * a record that it is copied to.
 */
const toPlainRecord = (metadata: object) => JSON.parse(JSON.stringify(metadata), (name, value) => (name === '__proto__' ? undefined : value))

/** Error messages of the archive reader, with the error names that they lead to. */
const failures: [message: RegExp, name: string][] = [
  [/^Invalid zip file$/i, 'InvalidZipFileError'],
  [/multi-disk/i, 'MultiDiskZipFileError'],
  [/^invalid central directory file header signature/i, 'InvalidCentralDirectoryFileHeaderError'],
  [/^compressed\/uncompressed size mismatch/i, 'CompressedUncompressedSizeMismatchError'],
]

function nameFailure(error: NodeJS.ErrnoException): never {
  const systemErrors: Record<string, string | undefined> = { ENOENT: 'FileNotFoundError', EPERM: 'PermissionError' }
  const name = systemErrors[error.code ?? ''] ?? failures.find(([message]) => message.test(error.message))?.[1]
  if (name) error.name = name
  throw error
}
