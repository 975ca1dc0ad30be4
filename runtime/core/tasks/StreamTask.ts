import { Transform } from 'node:stream'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { BaseTask } from './BaseTask.ts'

/** Counts the bytes of the task's streams, and holds them back while it is paused. */
export abstract class StreamTask extends BaseTask<void> {
  #resumed?: PromiseSignal<void>

  /** Creates a stream that counts and pauses the data. Each pipeline of the task needs one. */
  protected createMeter(): Transform {
    return new Transform({
      transform: async (chunk: Buffer, _encoding, callback) => {
        await this.#resumed?.promise
        this.progress += chunk.length
        this.update(chunk.length)
        callback(null, chunk)
      },
    })
  }

  protected override async pauseTask() {
    this.#resumed ??= createPromiseSignal()
  }

  protected override async resumeTask() {
    this.#resumed?.resolve()
    this.#resumed = undefined
  }
}
