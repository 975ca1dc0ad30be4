import { posix } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { Entry } from '../files/zip.ts'
import { parseZipUri } from '../instances/install/parseZipUri.ts'

/** Where a file lies in a modpack, for the installation: by the archive's path, and by its content should that have moved. */
const getZipUris = (path: string, sha1: string, entry: string) => [
  `zip:///${encodeURIComponent(path)}?entry=${encodeURIComponent(entry)}`,
  `zip://${sha1}/${encodeURIComponent(entry)}`,
]

/** A file that the modpack itself holds. */
export function getArchiveFile(modpack: string, sha1: string, { fileName, uncompressedSize, crc32 }: Entry, path: string): InstanceFile {
  return {
    path,
    size: uncompressedSize,
    hashes: { crc32: `${crc32}` },
    downloads: getZipUris(modpack, sha1, fileName),
  }
}

/** Whether the file comes out of an archive. */
export const isArchiveFile = ({ downloads = [] }: InstanceFile) => downloads.some((address) => address.startsWith('zip:'))

/** Windows programs write "\" and digests in capitals into their manifests, others "./mods" or "mods//". */
export const transformFile = (file: InstanceFile): InstanceFile => ({
  ...file,
  path: posix.normalize(file.path.replaceAll('\\', '/')),
  hashes: Object.fromEntries(Object.entries(file.hashes ?? {}).flatMap(([name, digits]) => (digits ? [[name, `${digits}`.toLowerCase()]] : []))),
})

/** The files as they were listed when the modpack was opened before, taken from where it lies now. */
export function moveArchiveFiles(files: InstanceFile[], modpack: string, sha1: string): InstanceFile[] {
  return files.map((file) => {
    const place = file.downloads?.map(parseZipUri).find((known) => known?.path)
    return transformFile(place ? { ...file, downloads: getZipUris(modpack, sha1, place.entry) } : file)
  })
}
