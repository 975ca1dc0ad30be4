import type { ResourceDomain, ResourceFile } from '#shared/resources/Resource'
import type { ResourceSnapshot } from '../database/ResourceDatabase.ts'
import { pickMetadata } from '../metadataKinds.ts'
import { getOrParseMetadata } from '../metadataStore.ts'
import type { ResourceContext } from '../ResourceContext.ts'
import type { StoredMetadata } from '../resources.ts'
import { findSnapshots, takeSnapshot } from '../snapshots.ts'
import type { ResourceJob } from './ResourceWatcher.ts'

/** Returns what the resource index has stored about a file, and reads the file only for the rest. */
export async function readResource(
  file: ResourceFile,
  domain: ResourceDomain,
  context: ResourceContext,
  job: ResourceJob,
): Promise<[ResourceSnapshot, StoredMetadata]> {
  const known = job.isRewritten ? undefined : await findSnapshots([file], context).catch(() => undefined)
  const snapshot = known?.get(file.path) ?? (await takeSnapshot(file, context))
  const metadata = await getOrParseMetadata(file, snapshot, domain, context, job).catch((error: NodeJS.ErrnoException) => {
    // A damaged mod is shown without metadata, so that the user can delete it. Errors of the system may be temporary.
    if (error.code || !/\.jar(\.disabled)?$/i.test(file.fileName)) throw error
    context.logger.error(error)
    return undefined
  })
  // The event follows once the metadata is stored, so that listeners can look it up.
  if (metadata) context.writeSoon(async () => context.eventBus.emit('resourceParsed', snapshot.sha1, domain, pickMetadata(metadata)))
  return [snapshot, metadata ?? {}]
}
