import { stat } from 'node:fs/promises'
import { posix } from 'node:path'
import pLimit from 'p-limit'
import type { SFTPWrapper, Stats } from 'ssh2'
import { AnyError } from '#shared/exceptions/AnyError'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { getFileState, isUnchanged, type FileState } from '../server/earlierExport.ts'
import { InstanceExporter } from '../server/InstanceExporter.ts'

type QueueItem = { to: string } & ({ from: string } | { content: string })

/** Number of files that are uploaded at once. More would only use more memory. */
const CONCURRENCY = 64

/**
 * Upload of a file in chunks. Larger ones than the default of 32 KB need fewer messages. If a server accepts less, it gets each
 * chunk in parts.
 */
const CHUNKS = { chunkSize: 128 * 1024, concurrency: 16 }

/** Exports a server to a folder of another machine. Files that are there already are not uploaded again. */
export class SSHInstanceExporter extends InstanceExporter {
  #queue: QueueItem[] = []
  #progress = 0
  #total = 0

  constructor(
    app: LauncherApp,
    dataRoot: string,
    private readonly remoteFolder: string,
    private readonly sftp: SFTPWrapper,
  ) {
    super(app, dataRoot)
  }

  protected override copyFile(from: string, to: string) {
    this.#queue.push({ from, to: this.#getRemotePath(to) })
  }

  protected override emitFile(path: string, content: string) {
    this.#queue.push({ content, to: this.#getRemotePath(path) })
  }

  protected override async end() {
    const limit = pLimit(CONCURRENCY)
    const queue = this.#queue
    this.#queue = []
    const needed = await Promise.all(queue.map((item) => limit(async () => ((await this.#isThere(item)) ? [] : [item]))))
    const items = needed.flat()
    await this.#makeFolders(items.map((item) => posix.dirname(item.to)))
    await Promise.all(items.map((item) => limit(() => ('from' in item ? this.fastPut(item.from, item.to) : this.#writeScript(item.to, item.content)))))
  }

  protected override async look(path: string): Promise<FileState | undefined> {
    const stats = await this.stat(this.#getRemotePath(path))
    return stats && { size: stats.size, time: stats.mtime }
  }

  protected override read(path: string): Promise<Buffer | undefined> {
    return this.#read(this.#getRemotePath(path))
  }

  protected override remove(path: string): Promise<void> {
    return this.#call((done) => this.sftp.unlink(this.#getRemotePath(path), done))
  }

  /** Reads size and time of a remote file; undefined if it does not exist. */
  stat(path: string): Promise<Stats | undefined> {
    return new Promise((resolve) => this.sftp.stat(path, (error, stats) => resolve(error ? undefined : stats)))
  }

  async fastPut(localPath: string, remotePath: string): Promise<void> {
    const { size, mtimeMs } = await stat(localPath)
    this.#total += size
    let sent = 0
    const step = (total: number) => {
      const chunk = total - sent
      sent = total
      this.#progress += chunk
      this.onProgress(chunk, this.#progress, this.#total)
    }
    await this.#call((done) => this.sftp.fastPut(localPath, remotePath, { step, ...CHUNKS }, done)).catch((cause) => {
      throw new AnyError('UploadError', `Fail to upload ${localPath} to ${remotePath}: ${(cause as Error).message}`, { cause })
    })
    // The file's time is set after the upload: the next upload recognises a complete file by its time.
    const time = Math.floor(mtimeMs / 1000)
    await this.#call((done) => this.sftp.utimes(remotePath, time, time, done))
  }

  async #isThere(item: QueueItem): Promise<boolean> {
    const remote = await this.stat(item.to)
    if (!remote) return false
    if ('content' in item) {
      if (remote.size !== Buffer.byteLength(item.content)) return false
      return String(await this.#read(item.to)) === item.content
    }
    return isUnchanged({ size: remote.size, time: remote.mtime }, getFileState(await stat(item.from)))
  }

  #read(remotePath: string): Promise<Buffer | undefined> {
    return new Promise((resolve) => this.sftp.readFile(remotePath, (error, data) => resolve(error ? undefined : data)))
  }

  /** Creates folders one by one, parents first, as many rented servers do not allow commands such as `mkdir -p`. */
  async #makeFolders(folders: string[]) {
    const all = new Set<string>()
    for (let folder of folders) {
      for (; !all.has(folder) && folder !== '.' && folder !== '/'; folder = posix.dirname(folder)) all.add(folder)
    }
    for (const folder of [...all].sort((a, b) => a.length - b.length)) {
      if (await this.stat(folder)) continue
      await this.#call((done) => this.sftp.mkdir(folder, done)).catch((cause) => {
        throw new AnyError('UploadError', `Fail to make the folder ${folder}: ${(cause as Error).message}`, { cause })
      })
    }
  }

  #writeScript(path: string, content: string): Promise<void> {
    return this.#call((done) => this.sftp.writeFile(path, content, { mode: 0o755 }, done))
  }

  #call(run: (done: (error?: Error | null) => void) => void): Promise<void> {
    return new Promise((resolve, reject) => run((error) => (error ? reject(error) : resolve())))
  }

  /** Replaces "~", which only a shell understands. Relative paths start in the home folder, too. */
  #getRemotePath(path: string) {
    return posix.join(this.remoteFolder.replace(/^~(?=[\\/]|$)/, '.').replaceAll('\\', '/'), path.replaceAll('\\', '/'))
  }
}
