import type { ResourceOperation } from '#shared/resources/Resource'
import { ResourceUpdateKind } from '#shared/resources/Resource'
import { ResourceState } from '#shared/state/ResourceState'

/**
 * The files of a watched folder, for use with the option `shallow`: observing every field of hundreds of records would be slow. A
 * changed record is replaced, so derived data can be cached per record.
 */
export class RawResourceState extends ResourceState {
  override filesUpdates(operations: ResourceOperation[]) {
    const changed = new Set<string>()
    for (const [item, kind] of operations) {
      if (kind === ResourceUpdateKind.Update) for (const { hash } of item) changed.add(hash)
    }
    if (changed.size) {
      this.files = this.files.map((file) => (changed.has(file.hash) ? { ...file, metadata: { ...file.metadata } } : file))
    }
    super.filesUpdates(operations)
  }
}
