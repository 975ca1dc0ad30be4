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

/** @param former the path under which the file has been shown until now, if it has another name */
type ShowFile = (file: ResourceFile, snapshot: ResourceSnapshot, metadata: StoredMetadata, former?: string) => void

/** Shows the files of a folder in a state. */
export class FolderMirror {
  /** What belongs together reaches the pages in one batch. */
  readonly #changes: AggregateExecutor<ResourceOperation[], ResourceOperation[]>
  /** The digests of the files that are shown, or will be with the next changes, by their paths. */
  readonly #hashes = new Map<string, string>()
  /** For whoever gathers, the news since they began. */
  readonly #news = new Set<ResourceUpdate[][]>()

  constructor(state: ResourceState) {
    const commit = (operations: ResourceOperation[]) => void (operations.length > 0 && state.filesUpdates(operations))
    this.#changes = new AggregateExecutor((steps) => steps.flat(), commit, BATCH_DELAY, BATCH_LIMIT, BATCH_SIZE)
  }

  /**
   * Lets somebody gather what is needed to show files. Until that is done, news of their contents may arrive that the
   * gathered data does not have; it is added then.
   */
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

  /** Takes over what is new about contents, whoever has them: a modpack that is opened tells of thousands. */
  update(updates: ResourceUpdate[]) {
    for (const news of this.#news) news.push(updates)
    const shown = new Set(this.#hashes.values())
    this.#tell(updates.filter(({ hash }) => shown.has(hash)))
  }

  /** Waits for no more changes. */
  hurry() {
    this.#changes.hurry()
  }

  /** Shows all of it now. */
  flush() {
    this.#changes.flush()
  }

  #tell(updates: ResourceUpdate[]) {
    for (const update of updates) this.#changes.push([[[update], ResourceUpdateKind.Update]])
  }
}
