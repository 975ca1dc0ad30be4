import type { SFTPWrapper } from 'ssh2'
import { AnyError } from '#shared/exceptions/AnyError'
import { AbortableTask } from '../../../core/tasks/AbortableTask.ts'
import { CancelledError } from '../../../core/tasks/BaseTask.ts'
import type { InstanceExporter } from '../server/InstanceExporter.ts'

/** Time for the other machine to close the channel, in ms. On a broken connection, it never does. */
const CLOSE_PATIENCE = 3000

/** Uploads a server. After a pause, it starts again, and skips files that are there already. */
export class UploadSSHTask extends AbortableTask<void> {
  #channel?: SFTPWrapper
  #isStopped = false
  #giveUp = () => {}

  constructor(
    private readonly openSFTP: () => Promise<SFTPWrapper>,
    private readonly upload: (channel: SFTPWrapper, onProgress: InstanceExporter['onProgress']) => Promise<void>,
  ) {
    super()
    this.setName('server.upload')
  }

  protected override async process() {
    this.#isStopped = false
    const channel = (this.#channel = await this.openSFTP())
    // Ends the upload when the connection is closed. It would otherwise wait forever for an answer.
    const closed = new Promise<never>((_resolve, reject) => {
      this.#giveUp = () => reject(new AnyError('UploadError', 'The connection was closed before everything was uploaded. Another try goes on from there.'))
      channel.on('close', this.#giveUp)
    })
    closed.catch(() => {})
    try {
      // The task may have been cancelled or paused while the channel was being opened.
      if (this.#isStopped) throw new CancelledError()
      const onProgress: InstanceExporter['onProgress'] = (chunk, progress, total) => {
        this.progress = progress
        this.total = total
        this.update(chunk)
      }
      await Promise.race([this.upload(channel, onProgress), closed])
    } finally {
      channel.end()
    }
  }

  protected override abort() {
    this.#isStopped = true
    this.#channel?.end()
    setTimeout(this.#giveUp, CLOSE_PATIENCE).unref()
  }

  protected override isAbortedError(): boolean {
    return this.#isStopped
  }
}
