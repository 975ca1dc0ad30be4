import { setMaxListeners } from 'node:events'
import { unlink } from 'node:fs/promises'
import { InternalError } from '#shared/exceptions/AnyError'
import { flattenErrors, joinErrors } from '../../core/errors/joinErrors.ts'
import { maskHeaders } from '../../core/logs/maskSecrets.ts'
import { errors } from '../undici.ts'
import { DefaultRangePolicy } from './DefaultRangePolicy.ts'
import { DownloadJob } from './DownloadJob.ts'
import type { DownloadFileOptions, ProgressController } from './DownloadOptions.ts'
import { noteOutcome, takeNext } from './failingServers.ts'
import { files } from './fileAccess.ts'
import type { Transfer } from './getWithRange.ts'
import { OutputFile } from './OutputFile.ts'
import { resolveValidator, type DownloadValidator } from './validators.ts'
import { isLost, waitForNetwork } from './waitForNetwork.ts'

const defaultRangePolicy = new DefaultRangePolicy()

/** Status code of a server whose file is shorter than what is already there. */
const RANGE_ERROR = 416

/** The step in which a download failed. */
type Phase = 'open' | 'get' | 'datasync' | 'validate' | 'rename'

/**
 * Downloads a file from the first URL that has a good one, unless the file is already there. An old file is only replaced by a
 * complete and checked one.
 */
export function download(options: DownloadFileOptions): Promise<void> {
  return new FileDownload(options).run()
}

class FileDownload {
  private readonly urls: string[]
  private readonly pendingFile: string
  private readonly validator?: DownloadValidator
  private readonly begin = performance.now()
  private phase: Phase = 'open'

  constructor(private readonly options: DownloadFileOptions) {
    this.urls = [options.url].flat()
    this.pendingFile = options.pendingFile ?? `${options.destination}.pending`
    this.validator = resolveValidator(options.validator)
    // Every request adds a listener, so Node's warning about leaks would be false.
    if (options.abortSignal) setMaxListeners(0, options.abortSignal)
  }

  async run(): Promise<void> {
    const { abortSignal, destination, skipPrevalidate, skipRevalidate, expectedTotal, progressController } = this.options
    if (abortSignal?.aborted) throw new errors.RequestAbortedError()
    try {
      if (!skipPrevalidate && (await this.isGood(destination))) {
        if (expectedTotal) progressController?.(new URL(this.urls[0]!), 0, expectedTotal, expectedTotal)
        return
      }
      const file = await OutputFile.create(this.pendingFile, skipRevalidate ? undefined : this.validator, expectedTotal)
      try {
        await this.downloadFromAny(file)
      } catch (error) {
        // What can be continued stays for the next attempt.
        if (file.end === 0) await unlink(this.pendingFile).catch(() => {})
        throw error
      } finally {
        await file.close()
      }
      this.phase = 'rename'
      await this.moveIntoPlace()
    } catch (error) {
      throw this.describe(error)
    }
  }

  private async moveIntoPlace(): Promise<void> {
    const { destination } = this.options
    try {
      await files.rename(this.pendingFile, destination)
    } catch (error) {
      // Another download of the same file may have finished first.
      if (!(await this.isGood(destination))) throw error
    }
  }

  private async isGood(path: string): Promise<boolean> {
    if (!this.validator || (await files.getSize(path)) === undefined) return false
    return this.validator.validate(path, this.urls[0]).then(
      () => true,
      () => false,
    )
  }

  private async downloadFromAny(file: OutputFile): Promise<void> {
    const failures: unknown[] = []
    /** URLs whose server is slow or broke off. They are tried again after all others, with more time and attempts. */
    const postponed = new Set<string>()
    for (const urls = [...this.urls]; urls.length > 0;) {
      const url = takeNext(urls)
      const isAgain = postponed.has(url)
      const isHurried = urls.length > 0 && !isAgain && url !== this.options.patientUrl
      const { end } = file
      try {
        await this.downloadFrom(url, file, { isHurried, bearsSilence: isAgain })
        noteOutcome(url)
        return
      } catch (error) {
        await file.tidy()
        if (this.options.abortSignal?.aborted) throw new errors.RequestAbortedError()
        noteOutcome(url, error)
        const { statusCode = RANGE_ERROR } = error as { statusCode?: number }
        if (isLost(error) && isHurried) {
          if (!urls.includes(url)) {
            postponed.add(url)
            urls.push(url)
          }
          continue
        }
        if (!isLost(error) && statusCode === RANGE_ERROR) {
          await file.clear()
          // The beginning from an earlier attempt may be wrong, so ask the same server for the whole file.
          if (end > 0) {
            urls.unshift(url)
            continue
          }
        }
        failures.push(this.describe(error, url))
      }
    }
    if (failures.length > 0) throw joinErrors(failures, () => `No address gave a good file for ${this.options.destination}`)
    throw new InternalError('DownloadError', `There is no address to download ${this.options.destination} from`)
  }

  private async downloadFrom(url: string, file: OutputFile, patience: Pick<Transfer, 'isHurried' | 'bearsSilence'>): Promise<void> {
    const { headers, abortSignal, expectedTotal = 0, progressController, dispatcher, rangePolicy = defaultRangePolicy } = this.options
    const transfer = { file, headers, dispatcher, abortSignal, isPatient: url === this.options.patientUrl, ...patience }
    const report: ProgressController = (from, chunkSize, progress, total) => progressController?.(from, chunkSize, progress, total || expectedTotal)
    this.phase = 'get'
    // After the last byte, the launcher may have ended before the file was moved.
    if (!file.end || file.end !== expectedTotal) {
      await new DownloadJob(new URL(url), transfer, rangePolicy, () => waitForNetwork(this.options, this.begin), report).run()
    }
    this.phase = 'datasync'
    // Both at once, as flushing the file needs the disk, and checking it the processor.
    const check = file.validate(url)
    check.catch(() => {})
    await file.sync()
    this.phase = 'validate'
    await check
  }

  /** Adds to an error which step and file failed, but keeps the error's own properties. */
  private describe(error: unknown, url?: string): unknown {
    const { urls, phase, pendingFile } = this
    const { destination, headers = {} } = this.options
    const about = { phase, urls, url, headers, destination, pendingFile }
    for (const failure of flattenErrors([error]) as Error[]) {
      Object.assign(failure, { ...about, ...failure })
      Object.assign(failure, { headers: maskHeaders((failure as Error & typeof about).headers) })
    }
    return error
  }
}
