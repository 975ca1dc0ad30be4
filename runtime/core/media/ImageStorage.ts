import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { checksumFromStream } from '../../files/checksum.ts'
import { linkOrCopyFile, replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { exists } from '../../files/presence.ts'

/** Stores the icons of mods, packs and instances. Files are named by the SHA-1 of their content, so equal icons are stored once. */
export class ImageStorage {
  readonly #folder: Promise<unknown>

  constructor(readonly root: string) {
    this.#folder = makeFolder(root)
    // Must not count as unhandled here: `addImage` awaits the same promise and reports its error.
    this.#folder.catch(() => {})
  }

  getPath(sha1: string): string {
    return join(this.root, sha1)
  }

  /** Stores an image, and resolves with its URL for pages. */
  async addImage(pathOrData: string | Uint8Array): Promise<string> {
    await this.#folder
    let sha1: string
    if (typeof pathOrData === 'string') {
      const source = pathOrData.replace(/^image:\/\//, '')
      sha1 = await checksumFromStream(createReadStream(source), 'sha1')
      if (!(await exists(this.getPath(sha1)))) await linkOrCopyFile(source, this.getPath(sha1))
    } else {
      sha1 = createHash('sha1').update(pathOrData).digest('hex')
      // Written without `fsync`: a new folder of mods brings hundreds of icons, and lost ones can be stored again.
      if (!(await exists(this.getPath(sha1)))) await this.write(this.getPath(sha1), (beside) => writeFile(beside, pathOrData))
    }
    return `http://launcher/image/${sha1}`
  }

  /** @param make writes the image to the given path */
  async write(path: string, make: (beside: string) => Promise<unknown>) {
    await this.#folder
    try {
      await replaceBy(path, make)
    } catch (error) {
      // The same image may have been added at the same time. Windows does not replace a file that a page is reading.
      if (!(await exists(path))) throw error
    }
  }
}
