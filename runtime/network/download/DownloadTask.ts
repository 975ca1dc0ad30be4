import { AbortableTask } from '../../core/tasks/AbortableTask.ts'
import { download } from './download.ts'
import type { DownloadFileOptions } from './DownloadOptions.ts'
import { takeTurns } from './takeTurns.ts'

/** Downloads one file. When resumed, it starts again, unless the file is complete. */
export class DownloadTask extends AbortableTask<void> {
  private controller?: AbortController

  constructor(readonly options: DownloadFileOptions) {
    super()
    this.from = [options.url].flat()[0]
    this.to = options.destination
  }

  protected override process(): Promise<void> {
    const { signal } = (this.controller = new AbortController())
    const options: DownloadFileOptions = {
      ...this.options,
      abortSignal: signal,
      progressController: (url, chunkSize, progress, total) => {
        this.from = url.href
        this.progress = progress
        this.total = total
        if (chunkSize > 0) this.isOffline = false
        this.update(chunkSize)
      },
      onWaiting: () => {
        this.isOffline = true
        this.update(0)
      },
    }
    return takeTurns([options.destination], signal, () => download(options))
  }

  protected override abort() {
    this.controller?.abort()
  }

  protected override isAbortedError(error: unknown): boolean {
    return isAbortedError(error)
  }
}

/** Whether a download has failed because it was aborted. Checks the code, as errors from a worker thread lose their class. */
export const isAbortedError = (error: unknown) => (error as NodeJS.ErrnoException | undefined)?.code === 'UND_ERR_ABORTED'
