/*
 * Fills in the SHA-1, project ids and download URLs of mods and packs from what the resource index
 * knows. Each file gets its SHA-1 first, as metadata and URLs are then requested by it for all
 * files together. The file objects are changed in place.
 */
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { isContentArchive } from '../../instances/content/isContentFile.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import type { ResourceWorker } from '../../resources/ResourceWorker.ts'
import { isSnapshotValid } from '../../resources/snapshots.ts'
import type { DiscoveredFile } from './discoverFiles.ts'

/** Adds ids and download URLs from the resource index to mods and packs. Returns the files for which the index has no URL. */
export async function decorateInstanceFiles(
  discovered: DiscoveredFile[],
  getPath: (file: InstanceFile) => string,
  worker: ResourceWorker,
  resources: ResourceManager,
): Promise<InstanceFile[]> {
  const content = discovered.filter(([file]) => isContentArchive(file.path))
  const snapshots = new Map((await resources.getSnapshotsByIon(content.map(([, stats]) => stats.ino))).map((each) => [each.ino, each]))
  for (const [file, stats] of content) {
    const snapshot = snapshots.get(stats.ino)
    const { ino, mtimeMs: mtime, size } = stats
    // A snapshot found by inode counts only if it also fits the file's current time and size.
    // Otherwise the file is read and hashed again.
    const sha1 = isSnapshotValid({ ino, mtime, size }, snapshot) ? snapshot!.sha1 : await worker.checksum(getPath(file), 'sha1')
    if (sha1) file.hashes.sha1 = sha1
  }

  // Files without a SHA-1 drop out, and identical copies are requested once.
  const hashes = [...new Set(content.flatMap(([{ hashes }]) => hashes.sha1 ?? []))]
  const [metadata, uris] = await Promise.all([resources.getMetadataByHashes(hashes), resources.getUrisByHash(hashes)])
  const metadataOf = new Map(metadata.map((each) => [each.sha1, each]))
  const addressesOf = new Map<string, string[]>()
  for (const { sha1, uri } of uris) {
    // A hash can have several URIs. Those that do not start with `http` cannot serve as downloads.
    if (uri.startsWith('http')) addressesOf.set(sha1, [...(addressesOf.get(sha1) ?? []), uri])
  }

  return content.flatMap(([file]) => {
    const known = metadataOf.get(file.hashes.sha1!)
    // A file without metadata is not returned either, so the caller does not look it up online.
    if (!known) return []
    if (known.modrinth) file.modrinth = { projectId: known.modrinth.projectId, versionId: known.modrinth.versionId }
    if (known.curseforge) file.curseforge = { projectId: known.curseforge.projectId, fileId: known.curseforge.fileId }
    file.downloads = addressesOf.get(file.hashes.sha1!)
    return file.downloads ? [] : [file]
  })
}
