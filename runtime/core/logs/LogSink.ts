import { open, unlink, type FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { rename } from '../../files/rename.js'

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

/** In bytes. Some runs last for weeks, and games print what they like: what came before the latest file is kept once. */
const MAX_SIZE = 20 * 1024 * 1024

/** One log file. Lines that come before it is opened, or while others are written, wait for their turn. */
export class LogSink {
  path?: string
  #file?: FileHandle
  #opening?: Promise<void>
  #size = 0
  #pending = ''
  #flushing?: Promise<void>
  #isDisposed = false

  /** @param maxSize how large the file may grow */
  constructor(
    readonly name: string,
    private readonly maxSize = MAX_SIZE,
  ) {}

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
    await unlink(getOlderPath(path)).catch(handleOnlyNotFound)
  }

  async #beginAnew(path: string) {
    await this.#file!.close().catch(() => {})
    await rename(path, getOlderPath(path)).catch(() => {})
    this.#file = await open(path, 'w').catch(() => undefined)
    this.#size = 0
    // Without its file, it would only collect lines.
    this.#isDisposed ||= !this.#file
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

/** What a log that has begun anew held before. */
export const getOlderPath = (path: string) => path.replace(/\.log$/, '.older.log')
