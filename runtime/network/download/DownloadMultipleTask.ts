import { flattenErrors } from '../../core/errors/joinErrors.ts'
import { SignalTask } from '../../core/tasks/SignalTask.ts'
import { downloadFiles } from './downloadFiles.ts'
import type { DownloadFileOptions, DownloadListener } from './DownloadOptions.ts'
import { takeTurns } from './takeTurns.ts'

const FILES_AT_ONCE = 64

/** Downloads many files as one task. If a file fails, the others continue. When resumed, the task skips complete files. */
export class DownloadMultipleTask extends SignalTask<void> {
  /** Called when the file at this position in `options` is complete. */
  onFinished?(index: number): void
  /** Whether the task may succeed without the file at this position in `options`. */
  canLack?(index: number, error: unknown): boolean

  constructor(readonly options: DownloadFileOptions[]) {
    super()
  }

  protected override async work(signal: AbortSignal): Promise<void> {
    // Several entries may have the same destination, as in the game's asset lists.
    const places = new Map<string, number[]>()
    for (const [index, { destination }] of this.options.entries()) places.set(destination, [...(places.get(destination) ?? []), index])
    const files = [...places.values()]

    const progresses = this.options.map(() => 0)
    // The file is downloaded once, so only its first entry counts.
    const totals = this.options.map(({ destination, expectedTotal = 0 }, index) => (places.get(destination)![0] === index ? expectedTotal : 0))
    // A set, as several files may fail with the same error, which is reported once.
    const failures = new Set<unknown>()
    this.progress = 0
    this.total = totals.reduce((sum, total) => sum + total, 0)
    const setProgress = (index: number, progress: number, total: number) => {
      this.progress += progress - progresses[index]!
      this.total += total - totals[index]!
      progresses[index] = progress
      totals[index] = total
    }

    const list = files.map(([index]) => this.options[index!]!)
    const listener: DownloadListener = {
      onProgress: (file, progress, total) => setProgress(files[file]![0]!, progress, total),
      onData: (url, chunkSize) => {
        this.from = url
        if (chunkSize > 0) this.isOffline = false
        this.update(chunkSize)
      },
      onWaiting: () => {
        this.isOffline = true
        this.update(0)
      },
      onFinished: (file) => {
        for (const index of files[file]!) {
          setProgress(index, totals[index]!, totals[index]!)
          this.onFinished?.(index)
        }
        this.update(0)
      },
      onFailed: (file, error) => {
        if (!files[file]!.every((index) => this.canLack?.(index, error))) failures.add(error)
      },
    }
    const threads = list[0]?.threads
    await takeTurns([...places.keys()], signal, () =>
      threads?.suits(list) ? threads.downloadFiles(list, signal, listener) : downloadFiles(list, () => FILES_AT_ONCE, signal, listener),
    )
    if (failures.size === 0) return
    throw new AggregateError(flattenErrors([...failures]), 'Some files could not be downloaded')
  }
}
