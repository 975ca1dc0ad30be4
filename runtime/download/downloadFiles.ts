import { download } from './download.ts'
import type { DownloadFileOptions } from './DownloadOptions.ts'

/** What is heard of many downloads; each file is named by its place in the list. */
export interface DownloadListener {
  onProgress(index: number, progress: number, total: number): void
  /** Bytes have arrived, and `onProgress` has been told of all of them. */
  onData(url: string, chunkSize: number): void
  onFinished(index: number): void
  onFailed(index: number, error: unknown): void | Promise<void>
}

/** Downloads many files, a limited number at once, and ends when each has succeeded or failed. */
export async function downloadFiles(list: DownloadFileOptions[], limit: number, abortSignal: AbortSignal, listener: DownloadListener) {
  const queue = list.entries()
  const downloadNext = async () => {
    // All share one queue: whoever is free takes the next file.
    for (const [index, options] of queue) {
      try {
        await download({
          ...options,
          abortSignal,
          progressController(url, chunkSize, progress, total) {
            listener.onProgress(index, progress, total)
            listener.onData(url.href, chunkSize)
          },
        })
        listener.onFinished(index)
      } catch (error) {
        await listener.onFailed(index, error)
      }
    }
  }
  await Promise.all(Array.from({ length: Math.min(limit, list.length) }, downloadNext))
}
