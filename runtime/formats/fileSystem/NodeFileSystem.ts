/*
 * Works on a folder on disk, resolving names against the current `root` on each call, so after
 * `cd` the same name can mean another file.
 */
import { readdir, readFile, stat, writeFile } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { exists } from '../../files/presence.ts'
import { assertReadable, FileSystem, type TextEncoding } from './FileSystem.ts'

export class NodeFileSystem extends FileSystem {
  readonly sep = sep
  readonly type = 'path'
  readonly writeable = true

  constructor(public root: string) {
    super()
  }

  join(...parts: string[]) {
    return join(...parts)
  }

  override getUrl(name: string) {
    return `file://${join(this.root, name)}`
  }

  async isDirectory(name: string) {
    // `stat` rejects if nothing exists at the path, so a missing name gives an error here, not
    // false.
    return (await stat(join(this.root, name))).isDirectory()
  }

  existsFile(name: string) {
    return exists(join(this.root, name))
  }

  async getSize(name: string) {
    return (await stat(join(this.root, name))).size
  }

  override readFile(name: string): Promise<Buffer>
  override readFile(name: string, encoding: TextEncoding): Promise<string>
  override readFile(name: string, encoding?: TextEncoding): Promise<Buffer | string>
  override async readFile(name: string, encoding?: TextEncoding): Promise<Buffer | string> {
    // Checked first, so that a file over the limit is refused before its content is loaded.
    assertReadable(name, await this.getSize(name))
    return readFile(join(this.root, name), encoding)
  }

  writeFile(name: string, data: string | Uint8Array) {
    return writeFile(join(this.root, name), data)
  }

  listFiles(name: string) {
    return readdir(join(this.root, name))
  }

  cd(name: string) {
    // A leading "/" does not restart at the top: from `/data`, both `a` and `/a` lead to
    // `/data/a`, while `..` leads to `/`.
    this.root = join(this.root, name)
  }
}
