import type { ResourceDomain, ResourceFile } from '#shared/resources/Resource'
import type { ResourceSnapshot } from '../database/ResourceDatabase.ts'
import { pickMetadata } from '../metadataKinds.ts'
import { getOrParseMetadata } from '../metadataStore.ts'
import type { ResourceContext } from '../ResourceContext.ts'
import type { StoredMetadata } from '../resources.ts'
import { findSnapshots, takeSnapshot } from '../snapshots.ts'
import type { ResourceJob } from './ResourceWatcher.ts'

/** Everything there is to know of a file. Only what is not stored yet is read from the file. */
export async function readResource(
  file: ResourceFile,
  domain: ResourceDomain,
  context: ResourceContext,
  job: ResourceJob,
): Promise<[ResourceSnapshot, StoredMetadata]> {
  const known = job.isRewritten ? undefined : await findSnapshots([file], context).catch(() => undefined)
  const snapshot = known?.get(file.path) ?? (await takeSnapshot(file, context))
  const metadata = await getOrParseMetadata(file, snapshot, domain, context, job).catch((error: NodeJS.ErrnoException) => {
    // Players must see a damaged mod to be able to delete it. What the system refuses now, it may give later.
    if (error.code || !/\.jar(\.disabled)?$/i.test(file.fileName)) throw error
    context.logger.error(error)
    return undefined
  })
  // Behind what was found, so that whoever hears of it can look it up.
  if (metadata) context.writeSoon(async () => context.eventBus.emit('resourceParsed', snapshot.sha1, domain, pickMetadata(metadata)))
  return [snapshot, metadata ?? {}]
}
