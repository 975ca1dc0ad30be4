import { statfs } from 'node:fs/promises'
import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { isOrdinaryPath } from '../files/isOrdinaryPath.ts'
import type { Entry, ZipFile } from '../files/zip.ts'
import { getArchiveFile, isArchiveFile, transformFile } from './modpackFiles.ts'
import type { ArchiveEntries, ModpackHandler } from './ModpackHandler.ts'

/** A modpack whose format is known. */
export interface ReadModpack {
  path: string
  sha1: string
  entries: ArchiveEntries
  handler: ModpackHandler
  manifest: unknown
}

/** The first handler that reads a manifest from the archive, and what the others failed with. */
export async function findModpackHandler(
  handlers: Iterable<ModpackHandler>,
  zip: ZipFile,
  entries: ArchiveEntries,
): Promise<[manifest: unknown, handler: ModpackHandler | undefined, errors: Error[]]> {
  const errors: Error[] = []
  for (const handler of handlers) {
    try {
      const manifest = await handler.readManifest(zip, entries)
      if (manifest) return [manifest, handler, []]
    } catch (error) {
      errors.push(error as Error)
    }
  }
  return [undefined, undefined, errors]
}

/**
 * Everything that the modpack puts into an instance.
 * @param disk a folder on the disk that the instance will lie on
 */
export async function listModpackFiles({ path, sha1, entries, handler, manifest }: ReadModpack, disk: string): Promise<InstanceFile[]> {
  const packed = new Map<string, InstanceFile>()
  // Of a file that is there for all and for players alone, the latter counts: it comes last.
  for (const entry of [...entries.values()].sort((a, b) => Number(isForClients(a)) - Number(isForClients(b)))) {
    const target = entry.fileName.endsWith('/') ? undefined : handler.resolveUnpackPath(manifest, entry.fileName)
    if (target) packed.set(target, getArchiveFile(path, sha1, entry, target))
  }
  await requireSpace([...packed.values()], disk)

  const remote = (await handler.resolveInstanceFiles(manifest)).map(transformFile).map(withPublicSources)
  // One path, one file: what the archive holds lies over what its manifest lists.
  const files = new Map([...remote, ...[...packed.values()].map(transformFile)].map((file) => [file.path, file]))
  return [...files.values()].filter(({ path }) => !path.endsWith('/') && isOrdinaryPath(path))
}

const isForClients = ({ fileName }: Entry) => fileName.startsWith('client-overrides/')

/** A stranger's list could name files of this machine as sources, and have them copied into a game that is given away later. */
const withPublicSources = (file: InstanceFile): InstanceFile => ({
  ...file,
  downloads: file.downloads?.filter(isHttpUrl),
})

/** An archive of some megabytes can unpack to more than any disk holds. */
async function requireSpace(files: InstanceFile[], disk: string) {
  const size = files.filter(isArchiveFile).reduce((sum, file) => sum + file.size!, 0)
  const { bavail, bsize } = await statfs(disk)
  if (size > bavail * bsize) {
    const [needed, free] = [size, bavail * bsize].map((bytes) => `${Math.ceil(bytes / 1024 ** 2)} MB`)
    throw new AnyError('ModpackTooLargeError', `The modpack unpacks to ${needed}, and ${disk} has ${free} left.`, {}, { needed, free })
  }
}
