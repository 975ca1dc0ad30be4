import { AnyError } from '#shared/exceptions/AnyError'
import { getFile } from '../resources/files.ts'
import type { ResourceManager } from '../resources/ResourceManager.ts'
import type { ResourceWorker } from '../resources/ResourceWorker.ts'
import { isSnapshotValid } from '../resources/snapshots.ts'

/** Returns the SHA-1 of a file. Reads the file only if the resource index has no current digest. */
export async function getContentHash(path: string, resources: ResourceManager, worker: ResourceWorker): Promise<string> {
  const file = await getFile(path)
  const snapshot = file && (await resources.getSnapshotByIno(file.ino))
  if (snapshot && isSnapshotValid(file, snapshot)) return snapshot.sha1
  const sha1 = await worker.checksum(path, 'sha1')
  if (!sha1) throw new AnyError('FileUnreadableError', `${path} cannot be read.`)
  return sha1
}
