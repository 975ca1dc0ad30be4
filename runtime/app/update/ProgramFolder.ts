import { existsSync, mkdirSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { unlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { renameSync } from '../../files/rename.js'

/** Record of an installed update, stored beside its archive. */
export interface UpdateRecord {
  version: string
  /** SHA-256 of the archive, as an incomplete copy must not be started. */
  sha256: string
  /** Build of the program in this folder when the update was installed. If the user installs another build, the update is dropped. */
  replaces: string
  /** Whether the update has failed to start. It is then not installed automatically again. */
  hasFailed?: boolean
}

/** Time that another process may need to unpack the same update, in ms. Younger folders are not deleted. */
const UNPACK_TIME = 60_000

/**
 * Folder from which the user starts the launcher. It contains the program as it was installed, and the latest update: its
 * archive, and the unpacked files in a subfolder.
 */
export class ProgramFolder {
  readonly archive: string
  private readonly unpacked: string

  constructor(private readonly path: string) {
    this.archive = join(path, 'app.asar')
    this.unpacked = join(path, 'updates')
  }

  /** The folder from which this process was started, even if an update runs. */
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

  /** Identifies the build of the program that was installed in this folder. */
  get build(): string {
    return readFileSync(join(this.path, 'main/.sources'), 'utf8')
  }

  get hasUpdate(): boolean {
    return !!this.record && !this.record.hasFailed
  }

  /** Returns the main script of the installed update. Unpacks it before its first start. */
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

  /** Marks an update that fails to start, so that later starts ignore it. */
  putAside() {
    try {
      writeFileSync(getRecordFile(this.archive), JSON.stringify({ ...this.record, hasFailed: true }))
      if (existsSync(this.archive)) renameSync(this.archive, `${this.archive}.failed`)
    } catch (error) {
      // If the folder is read-only or the disk is full, the launcher still has to start.
      console.error(error)
    }
  }

  private async unpack(sha256: string, folder: string) {
    // These modules are only imported here, as hardly any start has to unpack an update.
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
      // A second launcher may have unpacked the same update at the same time.
      if (!existsSync(folder)) throw error
    }
  }

  /** Deletes the update, as the user has installed another build of the program. */
  private async remove() {
    for (const path of [getRecordFile(this.archive), this.archive]) await unlink(path).catch(handleOnlyNotFound)
    await this.removeUnpacked()
  }

  private async removeUnpacked() {
    if (!existsSync(this.unpacked)) return
    for (const name of readdirSync(this.unpacked)) {
      const folder = join(this.unpacked, name)
      if (Date.now() - statSync(folder).mtimeMs < UNPACK_TIME) continue
      // Windows cannot delete a program that is running. The next update deletes it.
      await removeFolder(folder).catch(() => {})
    }
  }
}

export const getRecordFile = (archive: string) => `${archive}.json`
