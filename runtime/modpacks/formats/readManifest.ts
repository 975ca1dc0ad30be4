import { InternalError } from '#shared/exceptions/AnyError'
import { readEntry, type Entry, type ZipFile } from '../../files/zip.ts'
import type { ArchiveEntries } from '../ModpackHandler.ts'

/** Maximum size of a manifest, in bytes. A larger one could exhaust the memory. */
const MAX_MANIFEST_SIZE = 8 * 1024 * 1024

/** Reads the text of a manifest. Removes the byte order mark that some editors on Windows write. */
export async function readManifestText(zip: ZipFile, entry: Entry): Promise<string> {
  if (entry.uncompressedSize > MAX_MANIFEST_SIZE) {
    throw new InternalError('ModpackManifestTooLargeError', `${entry.fileName} has ${entry.uncompressedSize} bytes: too many for a manifest.`)
  }
  return (await readEntry(zip, entry)).toString('utf8').replace(/^\ufeff/, '')
}

/** Whether `files` of a manifest is a list of objects, or missing. All formats use this name. */
const isFileList = (files: unknown = []) => Array.isArray(files) && files.every((file) => typeof file === 'object' && file)

/** Reads a JSON manifest from the root of the archive, if there is one. */
export async function readJsonManifest<Manifest>(zip: ZipFile, entries: ArchiveEntries, name: string): Promise<Manifest | undefined> {
  const entry = entries.get(name)
  if (!entry) return undefined
  const text = await readManifestText(zip, entry)
  try {
    const manifest = JSON.parse(text)
    if (!isFileList(manifest?.files)) throw new TypeError('Its "files" are no list of files')
    return manifest
  } catch (cause) {
    throw new InternalError('ModpackManifestError', `${name} is damaged.`, { cause })
  }
}

/** Removes a prefix from a path. Undefined if the path does not begin with it, or contains nothing else. */
export const getPathBelow = (name: string, prefix: string) => (name.startsWith(prefix) && name.slice(prefix.length)) || undefined
