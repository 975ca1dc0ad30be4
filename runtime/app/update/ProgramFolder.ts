import { existsSync, mkdirSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { unlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { renameSync } from '../../files/rename.js'

/** What is noted beside the archive of an update. */
export interface UpdateRecord {
  /** The name of the release. */
  version: string
  /** The digest of the archive: one that was only half copied must not run. */
  sha256: string
  /** The build of the folder's own program that the update stands in for. A newer build takes its place again. */
  replaces: string
  /** Whether it could not start. Then it is not installed again by itself. */
  hasFailed?: boolean
}

/** How long another start may take to unpack the same update. */
const UNPACK_TIME = 60_000

/**
 * The folder from which the user starts the launcher. It holds the program as the user got it, and the update that the
 * launcher has installed since: an archive, and what it holds in a folder of its own.
 */
export class ProgramFolder {
  readonly archive: string
  private readonly unpacked: string

  constructor(private readonly path: string) {
    this.archive = join(path, 'app.asar')
    this.unpacked = join(path, 'updates')
  }

  /** The folder that this process was started from, also when an update runs. */
  static ofProcess() {
    return new ProgramFolder(dirname(dirname(process.argv[1])))
  }

  get record(): UpdateRecord | undefined {
    try {
      return JSON.parse(readFileSync(getRecordFile(this.archive), 'utf8'))
    } catch {
      return undefined
    }
  }

  /** Tells the builds of the folder's own program apart. */
  get build(): string {
    return readFileSync(join(this.path, 'main/.sources'), 'utf8')
  }

  get hasUpdate(): boolean {
    return !!this.record && !this.record.hasFailed
  }

  /** The main script of the installed update. It is unpacked before its first start. */
  async findUpdate(): Promise<string | undefined> {
    const { record } = this
    if (!record || record.hasFailed) return undefined
    if (record.replaces !== this.build) {
      await this.remove()
      return undefined
    }
    const folder = join(this.unpacked, record.sha256)
    if (!existsSync(folder)) await this.unpack(record.sha256, folder)
    return join(folder, 'main/main.js')
  }

  /** Keeps an update that cannot start from being started again. */
  putAside() {
    try {
      writeFileSync(getRecordFile(this.archive), JSON.stringify({ ...this.record, hasFailed: true }))
      if (existsSync(this.archive)) renameSync(this.archive, `${this.archive}.failed`)
    } catch (error) {
      // The folder belongs to somebody else, or the disk is full. A start must not fail for that.
      console.error(error)
    }
  }

  private async unpack(sha256: string, folder: string) {
    // Loaded only now: nearly every start finds nothing to unpack.
    const [{ checksum }, { extractAll }] = await Promise.all([import('../../files/checksum.ts'), import('@electron/asar')])
    if ((await checksum(this.archive, 'sha256')) !== sha256) throw new Error(`${this.archive} is not the update that was installed.`)
    await this.removeUnpacked()
    const beside = `${folder}.${process.pid}`
    mkdirSync(beside, { recursive: true })
    try {
      extractAll(this.archive, beside)
      renameSync(beside, folder)
    } catch (error) {
      await removeFolder(beside)
      // The user may have started the launcher twice.
      if (!existsSync(folder)) throw error
    }
  }

  /** The folder has a newer program of its own. */
  private async remove() {
    for (const path of [getRecordFile(this.archive), this.archive]) await unlink(path).catch(handleOnlyNotFound)
    await this.removeUnpacked()
  }

  private async removeUnpacked() {
    if (!existsSync(this.unpacked)) return
    for (const name of readdirSync(this.unpacked)) {
      const folder = join(this.unpacked, name)
      if (Date.now() - statSync(folder).mtimeMs < UNPACK_TIME) continue
      // Windows deletes no program that still runs. The next update does it.
      await removeFolder(folder).catch(() => {})
    }
  }
}

/** Where it is noted what an archive is. */
export const getRecordFile = (archive: string) => `${archive}.json`
