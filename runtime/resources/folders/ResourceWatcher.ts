import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { ResourceState } from '#shared/state/ResourceState'

/** A mod, pack or world to read, with additional metadata from elsewhere, such as the market's name for it. */
export interface ResourceJob {
  filePath: string
  metadata?: ResourceMetadata & { name?: string }
  uris?: string[]
  icons?: string[]
  /** Whether to read the file even if it is known: its content may have changed although the path and the time are the same. */
  isRewritten?: boolean
}

/** Runs the reading of one file. The creator of the watcher can delay it, and show that something is going on. */
export type JobRunner = (job: () => Promise<void>) => Promise<void>

/** A folder whose files are shown in a state, which pages follow, until `dispose`. */
export interface ResourceWatcher {
  readonly state: ResourceState
  /** Resolves when the state has all files that were already known. New files are added as they are read. */
  readonly ready: Promise<void>
  enqueue(job: ResourceJob): void
  /** Compares the state with the folder. Changed files are added as they are read. */
  revalidate(): Promise<void>
  dispose(): Promise<void>
}
