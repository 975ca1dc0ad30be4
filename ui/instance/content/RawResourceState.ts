import type { ResourceOperation } from '#shared/resources/Resource'
import { ResourceUpdateKind } from '#shared/resources/Resource'
import { ResourceState } from '#shared/state/ResourceState'

/**
 * The files of a watched folder for pages that do not observe each field of hundreds of records. Follow it with
 * `shallow`. A record that changes is replaced, so whatever was made of the old one can be kept as long as it is there.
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
