import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { checksumFromStream } from '../../files/checksum.ts'
import { linkOrCopyFile, replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { exists } from '../../files/presence.ts'

/** Keeps the icons of mods, packs and instances, each once, named by the digest of its content. */
export class ImageStorage {
  readonly #folder: Promise<unknown>

  constructor(readonly root: string) {
    this.#folder = makeFolder(root)
    // Whoever adds an image learns that there is no folder for it.
    this.#folder.catch(() => {})
  }

  getPath(sha1: string): string {
    return join(this.root, sha1)
  }

  /** Takes an image in and answers with the address under which pages find it. */
  async addImage(pathOrData: string | Uint8Array): Promise<string> {
    await this.#folder
    let sha1: string
    if (typeof pathOrData === 'string') {
      const source = pathOrData.replace(/^image:\/\//, '')
      sha1 = await checksumFromStream(createReadStream(source), 'sha1')
      if (!(await exists(this.getPath(sha1)))) await linkOrCopyFile(source, this.getPath(sha1))
    } else {
      sha1 = createHash('sha1').update(pathOrData).digest('hex')
      // A new folder of mods brings hundreds, and nothing is lost if one does not outlive a power failure: so nobody waits
      // until they are on the disk.
      if (!(await exists(this.getPath(sha1)))) await this.write(this.getPath(sha1), (beside) => writeFile(beside, pathOrData))
    }
    return `http://launcher/image/${sha1}`
  }

  /** @param make writes the image to the path that it gets */
  async write(path: string, make: (beside: string) => Promise<unknown>) {
    await this.#folder
    try {
      await replaceBy(path, make)
    } catch (error) {
      // Somebody else with the same image was quicker, and Windows replaces no file that a page is reading.
      if (!(await exists(path))) throw error
    }
  }
}
