import { open, type FileHandle } from 'node:fs/promises'
import { join } from 'node:path'

export type LogLevel = 'INFO' | 'WARN' | 'ERROR'

/** One log file. Lines that come before it is opened, or while others are written, wait for their turn. */
export class LogSink {
  path?: string
  #file?: FileHandle
  #pending = ''
  #flushing?: Promise<void>
  #isDisposed = false

  constructor(readonly name: string) {}

  /** Opens the file in the folder, without what an earlier run left in it. */
  async init(root: string): Promise<void> {
    this.path = join(root, `${this.name}.log`)
    this.#file = await open(this.path, 'w')
    await this.flush()
  }

  write(level: LogLevel, message: string) {
    if (this.#isDisposed) return
    this.#pending += `[${level}] [${new Date().toLocaleString()}] ${message}\n`
    if (this.#file) void this.flush()
  }

  /** Settles when every line so far is in the file. */
  flush(): Promise<void> {
    return (this.#flushing ??= this.#writePending().finally(() => (this.#flushing = undefined)))
  }

  async #writePending() {
    while (this.#file && this.#pending) {
      const lines = this.#pending
      this.#pending = ''
      // A full disk costs these lines, not the program.
      await this.#file.appendFile(lines).catch(() => {})
    }
  }

  async dispose(): Promise<void> {
    this.#isDisposed = true
    await this.flush()
    await this.#file?.close().catch(() => {})
    this.#file = undefined
  }
}
