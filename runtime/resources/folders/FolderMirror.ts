import { ResourceUpdateKind, type ResourceFile, type ResourceOperation, type ResourceUpdate } from '#shared/resources/Resource'
import type { ResourceState } from '#shared/state/ResourceState'
import type { ResourceSnapshot } from '../database/ResourceDatabase.ts'
import { generateResourceV3, type StoredMetadata } from '../resources.ts'
import { AggregateExecutor } from './AggregateExecutor.ts'

/** Changes reach the pages together: so long after the last one, but never later than the second after the first. */
const BATCH_DELAY = 500
const BATCH_LIMIT = 1000

/** To copy hundreds of files at once to the pages would keep all their other calls waiting. */
const BATCH_SIZE = 25

/** Shows the files of a folder in a state. */
export class FolderMirror {
  readonly #changes: AggregateExecutor<ResourceOperation, ResourceOperation[]>
  readonly #updates: ResourceUpdate[] = []

  constructor(state: ResourceState) {
    const commit = (operations: ResourceOperation[]) => void (operations.length > 0 && state.filesUpdates(operations))
    this.#changes = new AggregateExecutor((operations) => operations, commit, BATCH_DELAY, BATCH_LIMIT, BATCH_SIZE)
  }

  /**
   * Begins to gather what is needed to show a file. Until that is done, news of its content may arrive that the gathered
   * data does not have; it is added then.
   */
  prepare() {
    const firstUpdate = this.#updates.length
    return (file: ResourceFile, snapshot: ResourceSnapshot, metadata: StoredMetadata) => {
      this.#changes.push([generateResourceV3(file, snapshot, metadata), ResourceUpdateKind.Upsert])
      const missed = this.#updates.slice(firstUpdate).filter((update) => update.hash === snapshot.sha1)
      if (missed.length > 0) this.#changes.push([missed, ResourceUpdateKind.Update])
    }
  }

  remove(path: string) {
    this.#changes.push([path, ResourceUpdateKind.Remove])
  }

  update(updates: ResourceUpdate[]) {
    this.#updates.push(...updates)
    this.#changes.push([updates, ResourceUpdateKind.Update])
  }

  /** Shows all of it now. */
  flush() {
    this.#changes.flush()
  }
}
