import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { ResourceState } from '#shared/state/ResourceState'

/** A file to look at, with what it cannot say of itself, such as the market's name for it. That is added to what is stored. */
export interface ResourceJob {
  /** Absolute. */
  filePath: string
  metadata?: ResourceMetadata & { name?: string }
  uris?: string[]
  /** Addresses of pictures. */
  icons?: string[]
  /** Whether the file has to be read, whatever is stored of it: its content may be new, although its place and its time are not. */
  isRewritten?: boolean
}

/** Runs the work on one file. The owner of a folder can let it wait here, and show that something goes on. */
export type JobRunner = (job: () => Promise<void>) => Promise<void>

/** A folder whose files are mirrored into a state for as long as it is watched. */
export interface ResourceWatcher {
  readonly state: ResourceState
  /** Resolves once the state has every file that was known before. New files follow as they are read. */
  readonly ready: Promise<void>
  /** Hands in a file of the folder, together with what its giver knows of it. */
  enqueue(job: ResourceJob): void
  /** Compares the state with the disk. What has changed follows as it is read. */
  revalidate(): Promise<void>
  dispose(): Promise<void>
}
