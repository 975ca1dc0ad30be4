import { stat } from 'node:fs/promises'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../core/registry/keys.ts'
import { open, readAllEntries, type Entry, type ZipFile } from '../../files/zip.ts'

/** An open archive that several parts of the launcher can read at the same time. */
export interface SharedZip {
  readonly file: ZipFile
  /** The entries by their names. */
  readonly entries: ReadonlyMap<string, Entry>
  /** Ends one use of the archive. The last call closes it. */
  dispose(): void
}

interface OpenZip {
  users: number
  opening: Promise<Omit<SharedZip, 'dispose'>>
}

/** Opens each archive only once, even if several parts of the launcher read it. */
export class ZipManager {
  readonly #zips = new Map<string, OpenZip>()

  constructor(@Inject(LauncherAppKey) app: LauncherApp) {
    app.registryDisposer(() => this.close())
  }

  async open(path: string): Promise<SharedZip> {
    const { dev, ino, mtimeMs } = await stat(path)
    const key = `${dev} ${ino} ${mtimeMs}`
    const zip = this.#zips.get(key) ?? { users: 0, opening: openZip(path) }
    this.#zips.set(key, zip)
    zip.users++

    let isDisposed = false
    const dispose = () => {
      if (isDisposed) return
      isDisposed = true
      if (--zip.users > 0) return
      if (this.#zips.get(key) === zip) this.#zips.delete(key)
      zip.opening.then(({ file }) => file.close()).catch(() => {})
    }
    try {
      return { ...(await zip.opening), dispose }
    } catch (error) {
      dispose()
      throw error
    }
  }

  /** Closes all archives, even if they are still in use. */
  async close(): Promise<void> {
    const zips = [...this.#zips.values()]
    this.#zips.clear()
    await Promise.allSettled(zips.map(async ({ opening }) => (await opening).file.close()))
  }
}

async function openZip(path: string): Promise<Omit<SharedZip, 'dispose'>> {
  const file = await open(path)
  try {
    return { file, entries: new Map((await readAllEntries(file)).map((entry) => [entry.fileName, entry])) }
  } catch (error) {
    file.close()
    throw error
  }
}
