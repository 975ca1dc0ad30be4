import { createPromiseSignal } from '#shared/util/promiseSignal'
import { download } from './download.ts'
import type { DownloadFileOptions, DownloadListener } from './DownloadOptions.ts'

/**
 * Downloads files. Resolves when each has succeeded or failed.
 * @param getLimit returns how many files may be open at once, and may change
 */
export async function downloadFiles(files: DownloadFileOptions[], getLimit: () => number, abortSignal: AbortSignal, listener: DownloadListener): Promise<void> {
  const end = createPromiseSignal()
  let next = 0
  let running = 0

  async function downloadOne(index: number) {
    try {
      await download({
        ...files[index]!,
        abortSignal,
        progressController(url, chunkSize, progress, total) {
          listener.onProgress(index, progress, total)
          listener.onData(url.href, chunkSize)
        },
        onWaiting: listener.onWaiting,
      })
      listener.onFinished(index)
    } catch (error) {
      await listener.onFailed(index, error)
    }
  }

  function startMore() {
    while (next < files.length && running < getLimit()) {
      running++
      downloadOne(next++)
        .then(() => running--)
        .then(startMore, end.reject)
    }
    if (running === 0) end.resolve()
  }

  startMore()
  await end
}
