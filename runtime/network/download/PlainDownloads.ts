import { performance } from 'node:perf_hooks'
import type { PoolStatus } from '#shared/network/PoolStatus'
import type { DownloadListener, PlainFileOptions } from './DownloadOptions.ts'
import { files as disk } from './fileAccess.ts'
import { OutputFile } from './OutputFile.ts'
import { PlainConnection, type PlainConnectionOptions } from './PlainConnection.ts'
import { noteOutcome, takeNext } from './silentServers.ts'
import { resolveValidator } from './validators.ts'

/**
 * A secure connection costs far more than a small file, so there are few at first. Every `GROWTH_INTERVAL` ms, their number
 * doubles if the network is the slow part: each took longer for a file, while this thread was busy for less than the share
 * `BUSY`.
 */
const FIRST_CONNECTIONS = 8
const GROWTH_INTERVAL = 50
const BUSY = 0.7

/** After so many failures in a row, the other files of the origin are left to `FullDownloads`. */
const MAX_FAILURES = 3

interface PlainDownloadSettings extends PlainConnectionOptions {
  connectionLimit: number
}

/** Downloads files by plain requests, with as little code as possible. Nearly all files need no more. */
export class PlainDownloads {
  private readonly queue: number[]
  private readonly left: number[] = []
  /** Number of bytes that are on the disk for each file, by its position in the list. */
  private readonly arrived = new Map<number, number>()
  private readonly open = new Map<PlainConnection, string>()
  private readonly failures = new Map<string, number>()

  constructor(
    private readonly files: PlainFileOptions[],
    private readonly getSettings: () => PlainDownloadSettings,
    private readonly signal: AbortSignal,
    private readonly listener: DownloadListener,
    /** Called after a lost connection: waits for the network, and resolves with whether it was away. */
    private readonly wasAway: (file: PlainFileOptions) => Promise<boolean>,
  ) {
    this.queue = [...files.keys()].reverse()
  }

  /** @returns positions of the files that are left to `FullDownloads` */
  async run(): Promise<number[]> {
    const closeAll = () => this.open.forEach((_origin, connection) => connection.close())
    this.signal.addEventListener('abort', closeAll)
    const workers: Promise<void>[] = []
    const employ = (count: number) => {
      while (workers.length < Math.min(count, this.getSettings().connectionLimit) && this.queue.length > 0) workers.push(this.work())
    }
    employ(FIRST_CONNECTIONS)
    let last = this.queue.length
    let before = performance.eventLoopUtilization()
    const timer = setInterval(() => {
      const isBusy = performance.eventLoopUtilization(before).utilization > BUSY
      if (!isBusy && last - this.queue.length < workers.length) employ(workers.length * 2)
      last = this.queue.length
      before = performance.eventLoopUtilization()
    }, GROWTH_INTERVAL)
    // Unlike `Promise.all`, the loop includes workers that are added meanwhile.
    for (const worker of workers) await worker
    clearInterval(timer)
    this.signal.removeEventListener('abort', closeAll)
    return this.left
  }

  /** Open connections, by origin. */
  getStatus(): Record<string, PoolStatus> {
    const status: Record<string, PoolStatus> = {}
    for (const origin of this.open.values()) {
      const pool = (status[origin] ??= { connected: 0, free: 0, pending: 0, queued: 0, running: 0, size: 0 })
      pool.connected = pool.running = ++pool.size
    }
    return status
  }

  closeConnections(origin: string) {
    for (const [connection, other] of this.open) if (other === origin) connection.close()
  }

  /** Downloads one file after another over one connection. */
  private async work() {
    let connection: PlainConnection | undefined
    const leave = () => {
      if (connection) this.open.delete(connection)
      connection?.close()
      connection = undefined
    }
    for (let index = this.queue.pop(); index !== undefined; index = this.queue.pop()) {
      const url = new URL(takeNext([this.files[index]!.url].flat()))
      const { origin } = url
      if (this.signal.aborted || this.getFailures(origin) >= MAX_FAILURES) {
        this.left.push(index)
        continue
      }
      const before = this.arrived.get(index) ?? -1
      try {
        if (!(await this.isThere(index))) {
          if (!connection?.isOpen || this.open.get(connection) !== origin) leave()
          connection ??= await PlainConnection.open(url, this.getSettings())
          this.open.set(connection, origin)
          // `closeAll` could not close this connection while it was being opened.
          this.signal.throwIfAborted()
          await this.download(index, url, connection)
        }
        this.failures.delete(origin)
        this.listener.onFinished(index)
      } catch (error) {
        const isLost = !connection || connection.hasFailed
        leave()
        const wasAway = isLost && (await this.wasAway(this.files[index]!))
        if (!wasAway) noteOutcome(url.href, error)
        // The first failure of a file counts as progress, since `before` is -1: servers close idle connections.
        if (wasAway || (isLost && this.arrived.get(index)! > before)) {
          this.queue.push(index)
        } else {
          this.failures.set(origin, this.getFailures(origin) + 1)
          this.left.push(index)
        }
      }
    }
    leave()
  }

  private getFailures(origin: string) {
    return this.failures.get(origin) ?? 0
  }

  private async isThere(index: number): Promise<boolean> {
    const { destination, skipPrevalidate, validator } = this.files[index]!
    const check = resolveValidator(validator)
    if (skipPrevalidate || !check || (await disk.getSize(destination)) === undefined) return false
    return check.validate(destination).then(
      () => true,
      () => false,
    )
  }

  private async download(index: number, url: URL, connection: PlainConnection) {
    const { patientUrl, destination, pendingFile = `${destination}.pending`, validator, skipRevalidate, expectedTotal = 0 } = this.files[index]!
    if (url.href === patientUrl) connection.bearSilence()
    const output = await OutputFile.create(pendingFile, skipRevalidate ? undefined : resolveValidator(validator), expectedTotal, true)
    this.arrived.set(index, output.end)
    try {
      for await (const { position, chunks } of connection.get(url, output.end)) {
        await output.write(chunks, position)
        const size = chunks.reduce((sum, { length }) => sum + length, 0)
        const progress = position + size
        this.arrived.set(index, progress)
        this.listener.onProgress(index, progress, Math.max(progress, expectedTotal))
        this.listener.onData(url.href, size)
      }
      await output.sync()
      await output.validate(url.href)
    } finally {
      await output.close()
    }
    await disk.rename(pendingFile, destination)
  }
}
