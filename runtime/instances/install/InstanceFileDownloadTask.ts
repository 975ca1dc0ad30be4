import { basename } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { flattenErrors, joinErrors } from '../../core/errors/joinErrors.ts'
import { areServersGone } from '../../network/areServersGone.ts'
import type { DownloadFileOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadMultipleTask } from '../../network/download/DownloadMultipleTask.ts'
import { isGone } from '../../network/download/isGone.ts'
import { getUnreachable } from '../../network/unreachable.ts'

export interface DownloadJob {
  file: InstanceFile
  options: DownloadFileOptions
}

/** Makes the download skip files that no server has any more, instead of failing. */
interface Losses {
  /** Receives the files that were skipped. */
  gone: Set<InstanceFile>
  /** Used to check whether an unreachable server still exists. If absent, the task fails for its files, and can be resumed. */
  askServers?: typeof fetch
}

export class InstanceFileDownloadTask extends DownloadMultipleTask {
  /** The files that failed, with the error of each URL. */
  readonly #failed = new Map<InstanceFile, unknown[]>()

  /**
   * @param finished receives the paths of completed files
   * @param losses if absent, the task fails for every missing file
   */
  constructor(
    private readonly jobs: DownloadJob[],
    private readonly finished: Set<string>,
    private readonly losses?: Losses,
  ) {
    super(jobs.map(({ options }) => options))
    const others = jobs.length > 1 ? ` + ${jobs.length - 1}` : ''
    this.setName('file', { file: basename(jobs[0]!.file.path) + others })
  }

  override onFinished(index: number) {
    const { file } = this.jobs[index]!
    this.finished.add(file.path)
    // After a pause, a file that was skipped before may have been found.
    this.losses?.gone.delete(file)
  }

  override canLack(index: number, error: unknown): boolean {
    const { file } = this.jobs[index]!
    const failures = flattenErrors([error])
    const isLost = !!this.losses && failures.every(isGone)
    if (isLost) this.losses!.gone.add(file)
    else this.#failed.set(file, failures)
    return isLost
  }

  protected override async work(signal: AbortSignal): Promise<void> {
    this.#failed.clear()
    try {
      await super.work(signal)
    } catch (error) {
      const lost = await this.#findLostWithServers(signal)
      signal.throwIfAborted()
      if (lost.length === 0) throw error
      for (const file of lost) {
        this.losses!.gone.add(file)
        this.#failed.delete(file)
      }
      if (this.#failed.size > 0) throw joinErrors([...this.#failed.values()].flat())
    }
  }

  /** Finds the failed files whose servers do not exist any more. */
  async #findLostWithServers(signal: AbortSignal): Promise<InstanceFile[]> {
    const send = this.losses?.askServers
    const isFinal = (failure: unknown) => isGone(failure) || getUnreachable(failure)
    const suspects = [...this.#failed].filter(([, failures]) => failures.every(isFinal))
    if (!send || suspects.length === 0) return []
    const servers = new Set(suspects.flatMap(([, failures]) => failures.flatMap((failure) => getUnreachable(failure) ?? [])))
    const known = this.jobs.flatMap(({ file }) => file.downloads ?? [])
    return (await areServersGone(send, [...servers], known, signal)) ? suspects.map(([file]) => file) : []
  }
}
