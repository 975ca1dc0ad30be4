import { statfs } from 'node:fs/promises'
import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { isOrdinaryPath } from '../files/isOrdinaryPath.ts'
import type { Entry, ZipFile } from '../files/zip.ts'
import { getArchiveFile, isArchiveFile, transformFile } from './modpackFiles.ts'
import type { ArchiveEntries, ModpackHandler } from './ModpackHandler.ts'

export interface ReadModpack {
  path: string
  sha1: string
  entries: ArchiveEntries
  handler: ModpackHandler
  manifest: unknown
}

/** Finds the handler for a modpack's format, and reads the manifest. If no handler can read it, returns the errors of all. */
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
 * Lists all files that a modpack installs into an instance. Throws if the disk has too little space.
 * @param disk path of a folder on the disk of the instance
 */
export async function listModpackFiles({ path, sha1, entries, handler, manifest }: ReadModpack, disk: string): Promise<InstanceFile[]> {
  const packed = new Map<string, InstanceFile>()
  // An archive may have a file twice: for clients and servers, and for clients only. The second comes last, and replaces the first.
  for (const entry of [...entries.values()].sort((a, b) => Number(isForClients(a)) - Number(isForClients(b)))) {
    const target = entry.fileName.endsWith('/') ? undefined : handler.resolveUnpackPath(manifest, entry.fileName)
    if (target) packed.set(target, getArchiveFile(path, sha1, entry, target))
  }
  await requireSpace([...packed.values()], disk)

  const remote = (await handler.resolveInstanceFiles(manifest)).map(transformFile).map(withPublicSources)
  // If the archive and the manifest contain the same path, the archive's file is used.
  const files = new Map([...remote, ...[...packed.values()].map(transformFile)].map((file) => [file.path, file]))
  return [...files.values()].filter(({ path }) => !path.endsWith('/') && isOrdinaryPath(path))
}

const isForClients = ({ fileName }: Entry) => fileName.startsWith('client-overrides/')

/** Removes URLs other than http and https: a manifest could otherwise copy private files into an instance that is shared later. */
const withPublicSources = (file: InstanceFile): InstanceFile => ({
  ...file,
  downloads: file.downloads?.filter(isHttpUrl),
})

/** Throws if the disk has too little space for a modpack's files. A small archive can unpack to a huge size. */
async function requireSpace(files: InstanceFile[], disk: string) {
  const size = files.filter(isArchiveFile).reduce((sum, file) => sum + file.size!, 0)
  const { bavail, bsize } = await statfs(disk)
  if (size > bavail * bsize) {
    const [needed, free] = [size, bavail * bsize].map((bytes) => `${Math.ceil(bytes / 1024 ** 2)} MB`)
    throw new AnyError('ModpackTooLargeError', `The modpack unpacks to ${needed}, and ${disk} has ${free} left.`, {}, { needed, free })
  }
}
