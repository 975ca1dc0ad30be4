import { ResourceUpdateKind, type ResourceFile, type ResourceOperation, type ResourceUpdate } from '#shared/resources/Resource'
import type { ResourceState } from '#shared/state/ResourceState'
import type { ResourceSnapshot } from '../database/ResourceDatabase.ts'
import { generateResourceV3, type StoredMetadata } from '../resources.ts'
import { AggregateExecutor } from './AggregateExecutor.ts'

/** Delay, in ms, after which changes are sent to the pages in a batch, and the maximum delay while changes keep coming. */
const BATCH_DELAY = 500
const BATCH_LIMIT = 1000

/** Maximum number of files that are sent to the pages at once. Hundreds would delay all other calls of the pages. */
const BATCH_SIZE = 25

/**
 * Adds a file to the state that pages follow.
 * @param former previous path of the file, if it was renamed
 */
type ShowFile = (file: ResourceFile, snapshot: ResourceSnapshot, metadata: StoredMetadata, former?: string) => void

/** Copies what is known about the files of a folder to a state that pages follow. */
export class FolderMirror {
  /** Changes that wait to be sent to the pages. Those that have to arrive together are one value. */
  readonly #changes: AggregateExecutor<ResourceOperation[], ResourceOperation[]>
  /** SHA-1 of each file that the state has, or will have after the next batch, by path. */
  readonly #hashes = new Map<string, string>()
  /** For each running `gather`, the metadata updates since its start. */
  readonly #news = new Set<ResourceUpdate[][]>()

  constructor(state: ResourceState) {
    const commit = (operations: ResourceOperation[]) => void (operations.length > 0 && state.filesUpdates(operations))
    this.#changes = new AggregateExecutor((steps) => steps.flat(), commit, BATCH_DELAY, BATCH_LIMIT, BATCH_SIZE)
  }

  /** Runs work that loads metadata and shows files. Metadata that is updated meanwhile is added afterwards. */
  async gather(work: (show: ShowFile) => Promise<void>) {
    const news: ResourceUpdate[][] = []
    this.#news.add(news)
    try {
      await work((file, snapshot, metadata, former) => {
        if (former) this.#hashes.delete(former)
        this.#hashes.set(file.path, snapshot.sha1)
        this.#changes.push([
          ...(former ? [[former, ResourceUpdateKind.Remove] satisfies ResourceOperation] : []),
          [generateResourceV3(file, snapshot, metadata), ResourceUpdateKind.Upsert],
        ])
        this.#tell(news.flat().filter(({ hash }) => hash === snapshot.sha1))
      })
    } finally {
      this.#news.delete(news)
    }
  }

  remove(path: string) {
    this.#hashes.delete(path)
    this.#changes.push([[path, ResourceUpdateKind.Remove]])
  }

  /** Shows new metadata of the folder's files. Most updates are about others: opening a modpack sends thousands. */
  update(updates: ResourceUpdate[]) {
    for (const news of this.#news) news.push(updates)
    const shown = new Set(this.#hashes.values())
    this.#tell(updates.filter(({ hash }) => shown.has(hash)))
  }

  /** Sends the collected changes to the pages without waiting for more. */
  hurry() {
    this.#changes.hurry()
  }

  /** Sends all collected changes to the pages immediately, in one batch. */
  flush() {
    this.#changes.flush()
  }

  #tell(updates: ResourceUpdate[]) {
    for (const update of updates) this.#changes.push([[[update], ResourceUpdateKind.Update]])
  }
}
