import { open, unlink, type FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { rename } from '../../files/rename.js'

export type LogLevel = 'INFO' | 'WARN' | 'ERROR'

/** Format of the time in log lines. Created once: `toLocaleString` would create one for each line, and so delay the windows. */
const timeFormat = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'numeric',
  day: 'numeric',
  hour: 'numeric',
  minute: 'numeric',
  second: 'numeric',
})

/** Maximum size of a log file, in bytes. Then it is renamed, which replaces the previous one, and a new file begins. */
const MAX_SIZE = 20 * 1024 * 1024

/** One log file. Collects lines until the file is open and earlier lines are written. */
export class LogSink {
  path?: string
  #file?: FileHandle
  #opening?: Promise<void>
  #size = 0
  #pending = ''
  #flushing?: Promise<void>
  #isDisposed = false

  /** @param maxSize maximum size of the log file, in bytes */
  constructor(
    readonly name: string,
    private readonly maxSize = MAX_SIZE,
  ) {}

  /** Waits for the folder, then creates the log file and deletes those of earlier runs. */
  async init(root: Promise<string>): Promise<void> {
    this.#opening = this.#open(root)
    await this.#opening
    await this.flush()
  }

  async #open(root: Promise<string>) {
    const path = join(await root, `${this.name}.log`)
    this.#file = await open(path, 'w')
    this.path = path
    await unlink(getOlderPath(path)).catch(handleOnlyNotFound)
  }

  async #beginAnew(path: string) {
    await this.#file!.close().catch(() => {})
    await rename(path, getOlderPath(path)).catch(() => {})
    this.#file = await open(path, 'w').catch(() => undefined)
    this.#size = 0
    // If there is no new log file, this sink would keep all further lines in memory.
    this.#isDisposed ||= !this.#file
  }

  write(level: LogLevel, message: string) {
    if (this.#isDisposed) return
    this.#pending += `[${level}] [${timeFormat.format()}] ${message}\n`
    if (this.#file) void this.flush()
  }

  /** Resolves when all previous lines are in the file. */
  flush(): Promise<void> {
    return (this.#flushing ??= this.#writePending().finally(() => (this.#flushing = undefined)))
  }

  async #writePending() {
    // `flush` may be called while the file is still being opened.
    await this.#opening?.catch(() => {})
    while (this.#file && this.#pending) {
      const lines = this.#pending
      this.#pending = ''
      // On a full disk, these lines are lost. The launcher goes on.
      await this.#file.appendFile(lines).catch(() => {})
      this.#size += Buffer.byteLength(lines)
      if (this.#size > this.maxSize) await this.#beginAnew(this.path!)
    }
  }

  async dispose(): Promise<void> {
    this.#isDisposed = true
    await this.flush()
    await this.#file?.close().catch(() => {})
    this.#file = undefined
  }
}

/** Path of the previous log file, after a new one has begun. */
export const getOlderPath = (path: string) => path.replace(/\.log$/, '.older.log')
