import { open as openFile } from 'node:fs'
import { basename } from 'node:path'
import { buffer } from 'node:stream/consumers'
import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { inflateRaw, inflateRawSync, type ZlibOptions } from 'node:zlib'
import { fromRandomAccessReaderPromise, type Entry, type Options, type ZipFile, type ZipFileOptions } from 'yauzl'
import { AnyError } from '#shared/exceptions/AnyError'
import { ArchiveReader, MemoryReader } from './ArchiveReader.ts'
import { decodeNames, getName } from './entryNames.ts'

export type { Entry, ZipFile }

/** The exact name of an archive's entry, or a function that tests entries. */
type EntryQuery = string | ((entry: Entry) => boolean)

/**
 * Opens a zip archive by its path, content or file descriptor. The caller has to close it. Rejects with an "InvalidZipFile"
 * error if it is no zip archive.
 */
export async function open(target: string | Buffer | number, options: Options = { autoClose: false }): Promise<ZipFile> {
  if (Buffer.isBuffer(target)) {
    return fromRandomAccessReaderPromise(new MemoryReader(target), target.length, { ...options }).catch((error) => explainFailure(error))
  }
  const reader = new ArchiveReader(typeof target === 'string' ? await promisify(openFile)(target, 'r') : target)
  try {
    return await fromRandomAccessReaderPromise(reader, await reader.getSize(), { ...options })
  } catch (error) {
    if (typeof target === 'string') reader.close(() => {})
    return explainFailure(error as Error, typeof target === 'string' ? basename(target) : undefined)
  }
}

function explainFailure(cause: Error, file = ''): never {
  if (!/^end of central directory record signature not found/i.test(cause.message)) throw cause
  throw new AnyError('InvalidZipFile', 'Invalid zip file', { cause }, { file })
}

/** Yields the entries of an archive in their stored order. Names of folders end with "/". Only works once for each open archive. */
export async function* walkEntriesGenerator(zip: ZipFile): AsyncGenerator<Entry, void> {
  for await (const entry of zip.eachEntry()) {
    entry.fileName = getName(entry)
    yield entry
  }
}

/** Finds the archive's entry for each query, in one pass. If several match, the last one counts. */
export async function filterEntries(zip: ZipFile, queries: EntryQuery[]): Promise<(Entry | undefined)[]> {
  const found: (Entry | undefined)[] = queries.map(() => undefined)
  for await (const entry of walkEntriesGenerator(zip)) {
    for (const [position, query] of queries.entries()) {
      if (typeof query === 'string' ? entry.fileName === query : query(entry)) found[position] = entry
    }
  }
  return found
}

/** Returns all entries of an archive, in a fraction of the time that `walkEntriesGenerator` needs. */
export function readAllEntries(zip: ZipFile): Promise<Entry[]> {
  return new Promise((resolve, reject) => {
    const entries: Entry[] = []
    let isAsking = false
    let isAnswered = false

    function readOn() {
      isAsking = true
      do {
        isAnswered = false
        zip.readEntry()
      } while (isAnswered)
      isAsking = false
    }

    zip.on('entry', (entry: Entry) => {
      entry.fileName = getName(entry)
      entries.push(entry)
      isAnswered = true
      // Most entries are emitted while `readEntry` runs. If the archive had to be read from the disk first, the loop has ended, and starts again here.
      if (!isAsking) readOn()
    })
    zip.on('end', () => decodeNames(entries).then(() => resolve(entries), reject))
    zip.on('error', reject)
    readOn()
  })
}

/** Returns an archive's entries by name. If several have the same name, the last one counts. */
export function getEntriesRecord(entries: Entry[]): Record<string, Entry> {
  return Object.fromEntries(entries.map((entry) => [entry.fileName, entry]))
}

export function openEntryReadStream(zip: ZipFile, entry: Entry, options?: ZipFileOptions): Promise<Readable> {
  return zip.openReadStreamPromise(entry, options)
}

/** Maximum size, in bytes, of entries that are unpacked in this thread: faster for the thousands of classes in a mod. */
const SMALL_ENTRY = 64 * 1024

/** Maximum size, in bytes, of entries that are unpacked in one piece. This is faster than a stream. */
const LARGE_ENTRY = 16 * 1024 * 1024

const inflateAside = promisify<Buffer, ZlibOptions, Buffer>(inflateRaw)

/** Returns the whole content of an archive's entry. For small files, such as manifests. */
export async function readEntry(zip: ZipFile, entry: Entry, options?: ZipFileOptions): Promise<Buffer> {
  const largestSize = Math.max(entry.compressedSize, entry.uncompressedSize)
  if (largestSize > LARGE_ENTRY || options || !zip.isOpen || !entry.canDecodeFileData()) {
    return buffer(await openEntryReadStream(zip, entry, options))
  }

  const data = await readPackedData(zip, entry)
  if (entry.compressionMethod === 0) return data
  const size = entry.uncompressedSize
  // With room for one byte more, the content arrives in one piece, and an entry that is longer than it claims is noticed.
  const limits = { chunkSize: Math.max(size + 1, 64), maxOutputLength: size + 1 }
  try {
    const content = largestSize <= SMALL_ENTRY ? inflateRawSync(data, limits) : await inflateAside(data, limits)
    if (content.length === size) return content
    throw new Error(`It has ${content.length} bytes, not ${size}.`)
  } catch (cause) {
    throw new AnyError('InvalidZipFile', `${entry.fileName} is damaged in its archive.`, { cause }, { file: entry.fileName })
  }
}

async function readPackedData(zip: ZipFile, entry: Entry): Promise<Buffer> {
  const { reader } = zip as ZipFile & { reader: Pick<ArchiveReader, 'read'> & { ref(): void; unref(): void } }
  const data = Buffer.alloc(entry.compressedSize)
  // Keeps the archive's file open until the entry has been read, even if the archive is closed meanwhile.
  reader.ref()
  try {
    const { fileDataStart } = await zip.readLocalFileHeaderPromise(entry, { minimal: true })
    if (data.length === 0) return data
    return await new Promise((resolve, reject) => {
      reader.read(data, 0, data.length, fileDataStart, (error) => (error ? reject(error) : resolve(data)))
    })
  } finally {
    reader.unref()
  }
}
