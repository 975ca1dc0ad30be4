import { unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { ResourceManager } from '../../resources/ResourceManager.ts'

/** Time after which an unused archive is deleted, in ms. */
const LIFETIME = 3 * 24 * 60 * 60 * 1000

/** Deletes unused archives of worlds that were downloaded from a market. */
export async function deleteOldArchives(sharedFolder: string, resources: ResourceManager): Promise<void> {
  for (const snapshot of await resources.getSnapshotsUnderDomainedPath('saves')) {
    if (dirname(resources.getSnapshotPath(snapshot)) !== sharedFolder) continue
    const file = await resources.validateSnapshotFile(snapshot)
    if (!file || file.isDirectory || file.atime > Date.now() - LIFETIME) continue
    // Archives without a CurseForge project are from the user.
    if ((await resources.getMetadataByHash(snapshot.sha1))?.curseforge) await unlink(file.path)
  }
}
