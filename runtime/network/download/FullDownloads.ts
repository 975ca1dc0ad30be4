import { NetworkAgent } from '../NetworkAgent.ts'
import { RangePolicy } from '../RangePolicy.ts'
import { downloadFiles } from './downloadFiles.ts'
import type { DownloadListener, PlainFileOptions } from './DownloadOptions.ts'
import { waitForNetwork } from './waitForNetwork.ts'

/** Downloads the files that `PlainDownloads` cannot, such as those behind a redirect. */
export class FullDownloads {
  readonly agent: NetworkAgent
  private readonly rangePolicy: RangePolicy

  constructor(userAgent: string) {
    this.agent = new NetworkAgent(userAgent)
    this.rangePolicy = new RangePolicy(this.agent)
  }

  wasAway({ url }: PlainFileOptions, begin: number, abortSignal: AbortSignal, onWaiting: () => void): Promise<boolean> {
    return waitForNetwork({ url, dispatcher: this.agent, abortSignal, onWaiting }, begin)
  }

  run(files: PlainFileOptions[], signal: AbortSignal, listener: DownloadListener): Promise<void> {
    const { agent, rangePolicy } = this
    const list = files.map((file) => ({ ...file, dispatcher: agent, rangePolicy }))
    return downloadFiles(list, () => agent.connectionLimit, signal, listener)
  }
}
