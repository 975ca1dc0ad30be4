import { open, type FileHandle } from 'node:fs/promises'
import { join } from 'node:path'

export type LogLevel = 'INFO' | 'WARN' | 'ERROR'

/** Kept here, since the engine forgets the one that it makes for dates. To make another takes so long that a window notices. */
const timeFormat = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  second: 'numeric',
})

/** One log file. Lines that come before it is opened, or while others are written, wait for their turn. */
export class LogSink {
  path?: string
  #file?: FileHandle
  #opening?: Promise<void>
  #pending = ''
  #flushing?: Promise<void>
  #isDisposed = false

  constructor(readonly name: string) {}

  /** Opens the file in the folder, once that is there, without what an earlier run left in it. */
  async init(root: Promise<string>): Promise<void> {
    this.#opening = this.#open(root)
    await this.#opening
    await this.flush()
  }

  async #open(root: Promise<string>) {
    const path = join(await root, `${this.name}.log`)
    this.#file = await open(path, 'w')
    this.path = path
  }

  write(level: LogLevel, message: string) {
    if (this.#isDisposed) return
    this.#pending += `[${level}] [${timeFormat.format()}] ${message}\n`
    if (this.#file) void this.flush()
  }

  /** Settles when every line so far is in the file. */
  flush(): Promise<void> {
    return (this.#flushing ??= this.#writePending().finally(() => (this.#flushing = undefined)))
  }

  async #writePending() {
    // Whoever asks for all lines right after the first one finds a file that is still being opened.
    await this.#opening?.catch(() => {})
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
