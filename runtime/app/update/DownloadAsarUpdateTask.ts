/*
 * Fetches the archive of one release into a pending file, and accepts it only if its SHA-256
 * equals the digest published beside it. The digest is requested first, since it decides whether a
 * file already at the destination can stay. Otherwise the content goes to a neighbouring file,
 * from the gzipped copy if the server has one, and is checked there before it takes the
 * destination's place. Failures leave the task as one AggregateError, except after an abort.
 */
import { createWriteStream } from 'node:fs'
import { Readable, Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import { InternalError } from '#shared/exceptions/AnyError'
import { AnswerError } from '#shared/network/readJson'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { flattenErrors } from '../../core/errors/joinErrors.ts'
import { SignalTask } from '../../core/tasks/SignalTask.ts'
import { validateSha256 } from '../../files/checksum.ts'
import { removeTemporaryFiles } from '../../files/temporaryFiles.ts'
import { replaceBy } from '../../files/links.ts'
import { getArchiveUrl } from './releaseFiles.ts'

/** Downloads the archive of a release, and checks its digest. */
export class DownloadAsarUpdateTask extends SignalTask<void> {
  private readonly url: string

  constructor(
    private readonly app: LauncherApp,
    baseUrl: string,
    private readonly destination: string,
    version: string,
  ) {
    super()
    this.url = getArchiveUrl(baseUrl, version, app.platform)
    this.from = this.url
    this.to = destination
  }

  protected override async work(signal: AbortSignal) {
    try {
      await this.download(signal)
    } catch (error) {
      // A cancelled task has to end with its own error, which the aggregate below would hide.
      if (signal.aborted) throw error
      const errors = flattenErrors([error]).map((each) => Object.assign(each as Error, { name: 'UpdateAsarError', url: this.url }))
      throw new AggregateError(errors, 'Fail to download asar update')
    }
  }

  private async download(signal: AbortSignal) {
    const published = await this.app.fetch(`${this.url}.sha256`, { signal })
    // Trimmed and in lower case, because the pattern below accepts exactly 64 lower-case hex
    // digits with nothing around them.
    const digest = (await published.text()).trim().toLowerCase()
    // Without a published digest, the update is refused.
    if (!published.ok || !/^[\da-f]{64}$/.test(digest)) throw new AnswerError(`${published.url} gives no digest`, this.url, published.status)
    // A download that was finished earlier ends the task here. A check that throws counts as no
    // match, so the archive is then fetched anew.
    if (await validateSha256(this.destination, digest).catch(() => false)) return

    // Incomplete downloads, also from a killed launcher, are deleted first, as they may fill the disk.
    await removeTemporaryFiles(this.destination, Date.now())
    await replaceBy(this.destination, async (beside) => {
      const packed = await this.app.fetch(`${this.url}.gz`, { signal })
      if (packed.ok && packed.body) await this.write(packed, beside, signal, createGunzip())
      else await this.write(await this.app.fetch(this.url, { signal }), beside, signal)
      // The digest belongs to the unpacked archive, so one check serves both ways of fetching it.
      if (await validateSha256(beside, digest)) return
      throw new InternalError('ValidationError', `${this.url} does not have the content that was published.`, {}, { phase: 'validate' })
    })
  }

  private async write(response: Response, place: string, signal: AbortSignal, unpack?: Transform) {
    if (!response.ok || !response.body) {
      const { status } = response
      throw new InternalError('DownloadError', `Fail to download asar update from ${response.url}`, {}, { status, statusCode: status })
    }
    this.progress = 0
    this.total = Number(response.headers.get('content-length'))
    // Counts before unpacking, so that progress is measured in the same bytes as the
    // content-length above. That total is 0 if the header is absent.
    const count = new Transform({
      transform: (chunk: Buffer, _encoding, done) => {
        this.progress += chunk.length
        this.update(chunk.length)
        done(null, chunk)
      },
    })
    const body = Readable.fromWeb(response.body as Parameters<typeof Readable.fromWeb>[0])
    await pipeline([body, count, ...(unpack ? [unpack] : []), createWriteStream(place)], { signal })
  }
}
