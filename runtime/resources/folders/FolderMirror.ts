import { ResourceUpdateKind, type ResourceFile, type ResourceOperation, type ResourceUpdate } from '#shared/resources/Resource'
import type { ResourceState } from '#shared/state/ResourceState'
import type { ResourceSnapshot } from '../database/ResourceDatabase.ts'
import { generateResourceV3, type StoredMetadata } from '../resources.ts'
import { AggregateExecutor } from './AggregateExecutor.ts'

/** Changes reach the pages together: so long after the last one, but never later than the second after the first. */
const BATCH_DELAY = 500
const BATCH_LIMIT = 1000

/** What a state shows of a folder, or will show in a moment. */
export class FolderMirror {
  /** Everything that is shown or being read, by path, as it was then. */
  readonly #seen = new Map<string, ResourceFile>()
  readonly #changes: AggregateExecutor<ResourceOperation, ResourceOperation[]>
  readonly #updates: ResourceUpdate[] = []

  constructor(readonly state: ResourceState) {
    const commit = (operations: ResourceOperation[]) => void (operations.length > 0 && state.filesUpdates(operations))
    this.#changes = new AggregateExecutor((operations) => operations, commit, BATCH_DELAY, BATCH_LIMIT)
    for (const file of state.files) this.#seen.set(file.path, file)
  }

  get paths(): string[] {
    return [...this.#seen.keys()]
  }

  /** Whether a file is shown or being read already, and has not changed since. */
  hasSeen(file: ResourceFile): boolean {
    const seen = this.#seen.get(file.path)
    return !!seen && isUnchanged(seen, file)
  }

  see(file: ResourceFile) {
    this.#seen.set(file.path, file)
  }

  /** Lets the next look at the folder take a file for new. */
  forget(path: string) {
    this.#seen.delete(path)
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
    this.#seen.delete(path)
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

/** Whether two looks at a path found the same. */
export const isUnchanged = (a: ResourceFile, b: ResourceFile) => a.ino === b.ino && a.mtime === b.mtime && a.size === b.size
