import { posix } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { Entry } from '../files/zip.ts'
import { parseZipUri } from '../instances/install/parseZipUri.ts'

/** URLs of a file in a modpack: one with the path of the archive, and one with its SHA-1, in case the archive has moved. */
const getZipUris = (path: string, sha1: string, entry: string) => [
  `zip:///${encodeURIComponent(path)}?entry=${encodeURIComponent(entry)}`,
  `zip://${sha1}/${encodeURIComponent(entry)}`,
]

export function getArchiveFile(modpack: string, sha1: string, { fileName, uncompressedSize, crc32 }: Entry, path: string): InstanceFile {
  return {
    path,
    size: uncompressedSize,
    hashes: { crc32: `${crc32}` },
    downloads: getZipUris(modpack, sha1, fileName),
  }
}

export const isArchiveFile = ({ downloads = [] }: InstanceFile) => downloads.some((address) => address.startsWith('zip:'))

/** Normalises paths and digests. Some programs write "\", "./mods" or "mods//" into manifests, and digests in capital letters. */
export const transformFile = (file: InstanceFile): InstanceFile => ({
  ...file,
  path: posix.normalize(file.path.replaceAll('\\', '/')),
  hashes: Object.fromEntries(Object.entries(file.hashes ?? {}).flatMap(([name, digits]) => (digits ? [[name, `${digits}`.toLowerCase()]] : []))),
})

/** Updates the URLs of a modpack's stored files to the archive's current path. */
export function moveArchiveFiles(files: InstanceFile[], modpack: string, sha1: string): InstanceFile[] {
  return files.map((file) => {
    const place = file.downloads?.map(parseZipUri).find((known) => known?.path)
    return transformFile(place ? { ...file, downloads: getZipUris(modpack, sha1, place.entry) } : file)
  })
}
