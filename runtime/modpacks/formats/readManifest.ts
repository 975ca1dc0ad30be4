import { InternalError } from '#shared/exceptions/AnyError'
import { readEntry, type Entry, type ZipFile } from '../../files/zip.ts'
import type { ArchiveEntries } from '../ModpackHandler.ts'

/** The largest manifests of real modpacks have some hundred kilobytes. One that unpacks to gigabytes would end the launcher. */
const MAX_MANIFEST_SIZE = 8 * 1024 * 1024

/** The text of a manifest. Editors on Windows begin theirs with a mark. */
export async function readManifestText(zip: ZipFile, entry: Entry): Promise<string> {
  if (entry.uncompressedSize > MAX_MANIFEST_SIZE) {
    throw new InternalError('ModpackManifestTooLargeError', `${entry.fileName} has ${entry.uncompressedSize} bytes: too many for a manifest.`)
  }
  return (await readEntry(zip, entry)).toString('utf8').replace(/^\ufeff/, '')
}

/** All formats list their files under one name, if they list any. */
const isFileList = (files: unknown = []) => Array.isArray(files) && files.every((file) => typeof file === 'object' && file)

/** Reads the manifest of that name at the root of the archive. */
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

/** What is left of a name without its prefix; nothing when it has another, or only that. */
export const getPathBelow = (name: string, prefix: string) => (name.startsWith(prefix) && name.slice(prefix.length)) || undefined
