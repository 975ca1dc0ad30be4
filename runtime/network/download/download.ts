import { setMaxListeners } from 'node:events'
import { InternalError } from '#shared/exceptions/AnyError'
import { flattenErrors, joinErrors } from '../../core/errors/joinErrors.ts'
import { maskHeaders } from '../../core/logs/maskSecrets.ts'
import { errors } from '../undici.ts'
import { DefaultRangePolicy } from './DefaultRangePolicy.ts'
import { DownloadJob } from './DownloadJob.ts'
import type { DownloadFileOptions } from './DownloadOptions.ts'
import { noteSuccess } from './failingServers.ts'
import { files } from './fileAccess.ts'
import { OutputFile } from './OutputFile.ts'
import { RequestQueue, type FileRequest } from './RequestQueue.ts'
import { resolveValidator, type DownloadValidator } from './validators.ts'

const defaultRangePolicy = new DefaultRangePolicy()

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
        await file.abandon()
        throw error
      }
      await file.close()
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
    const queue = new RequestQueue(this.options)
    for (let request = await queue.next(); request; request = await queue.next()) {
      await file.prepare(request.url)
      try {
        await this.downloadFrom(request, file)
        return noteSuccess(request.url)
      } catch (error) {
        await queue.handleFailure(request, this.describe(error as Error, request.url), file)
      }
    }
    const { destination } = this.options
    if (queue.errors.length === 0) throw new InternalError('DownloadError', `There is no address to download ${destination} from`)
    throw joinErrors(queue.errors, () => `No address gave a good file for ${destination}`)
  }

  private async downloadFrom(request: FileRequest, file: OutputFile): Promise<void> {
    const { url, failures, needsWhole } = request
    const { headers, abortSignal, progressController, dispatcher, rangePolicy = defaultRangePolicy, patientUrl } = this.options
    const transfer = { file, headers, dispatcher, abortSignal, isPatient: url === patientUrl, bearsSilence: failures > 0 }
    this.phase = 'get'
    const isRest = file.progress > 0
    await new DownloadJob(url, transfer, failures > 0 ? undefined : rangePolicy, progressController).run(needsWhole)
    this.phase = 'datasync'
    await file.trim()
    // Both at once, as flushing the file needs the disk, and checking it the processor.
    const check = file.validate(url)
    check.catch(() => {})
    await file.sync()
    this.phase = 'validate'
    try {
      await check
    } catch (error) {
      if (!isRest || needsWhole) throw error
      // The beginning was there before, and may be what is wrong. Nothing of it is left now.
      await this.downloadFrom(request, file)
    }
  }

  /** Adds to an error which step and file failed, but keeps the error's own properties. */
  private describe<Failure>(error: Failure, url?: string): Failure {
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
