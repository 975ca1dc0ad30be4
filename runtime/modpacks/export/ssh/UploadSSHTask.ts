import type { SFTPWrapper } from 'ssh2'
import { AnyError } from '#shared/exceptions/AnyError'
import { AbortableTask } from '../../../core/tasks/AbortableTask.ts'
import { CancelledError } from '../../../core/tasks/BaseTask.ts'
import type { InstanceExporter } from '../server/InstanceExporter.ts'

/** How long the other machine may take to close the channel, in milliseconds. On a dead line, it never does. */
const CLOSE_PATIENCE = 3000

/** Uploads a server. After a pause it begins anew, and passes over what is there. */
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
    // An upload that waits for an answer would wait for ever once the line is cut.
    const closed = new Promise<never>((_resolve, reject) => {
      this.#giveUp = () => reject(new AnyError('UploadError', 'The connection was closed before everything was uploaded. Another try goes on from there.'))
      channel.on('close', this.#giveUp)
    })
    closed.catch(() => {})
    try {
      // Nobody could end it while it was opening.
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
