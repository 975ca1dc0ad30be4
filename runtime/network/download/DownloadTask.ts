import { SignalTask } from '../../core/tasks/SignalTask.ts'
import { download } from './download.ts'
import type { DownloadFileOptions } from './DownloadOptions.ts'
import { takeTurns } from './takeTurns.ts'

/** Downloads one file. When resumed, it continues if size and digest of the file are known, and otherwise starts again. */
export class DownloadTask extends SignalTask<void> {
  constructor(readonly options: DownloadFileOptions) {
    super()
    this.from = [options.url].flat()[0]
    this.to = options.destination
  }

  protected override work(signal: AbortSignal): Promise<void> {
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
}
