import { unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { ResourceManager } from '../../resources/ResourceManager.ts'

/** Three days. */
const LIFETIME = 3 * 24 * 60 * 60 * 1000

/** Worlds from a market stay in the shared folder as they came, until nobody has used them for some days. */
export async function deleteOldArchives(sharedFolder: string, resources: ResourceManager): Promise<void> {
  for (const snapshot of await resources.getSnapshotsUnderDomainedPath('saves')) {
    if (dirname(resources.getSnapshotPath(snapshot)) !== sharedFolder) continue
    const file = await resources.validateSnapshotFile(snapshot)
    if (!file || file.isDirectory || file.atime > Date.now() - LIFETIME) continue
    // Any other archive is the player's.
    if ((await resources.getMetadataByHash(snapshot.sha1))?.curseforge) await unlink(file.path)
  }
}
