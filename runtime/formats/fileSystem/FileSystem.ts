import { InternalError } from '#shared/exceptions/AnyError'

export type TextEncoding = 'utf-8' | 'base64'

/** Called with the path of each file; the walk waits for it. */
export type FileWalker = (path: string) => void | Promise<void>

/**
 * What a folder or an archive holds, read in the same way. Paths are taken from the current root.
 * Whoever opened a view closes it.
 */
export abstract class FileSystem {
  /** Where the view points. */
  abstract readonly root: string
  /** What stands between the parts of the view's paths. */
  abstract readonly sep: string
  abstract readonly type: 'path' | 'zip'
  abstract readonly writeable: boolean

  abstract join(...parts: string[]): string
  abstract isDirectory(name: string): Promise<boolean>
  /** Whether there is a file or a folder. */
  abstract existsFile(name: string): Promise<boolean>
  /** The bytes of a file, as far as they are known before it is unpacked. */
  abstract getSize(name: string): Promise<number>
  abstract readFile(name: string): Promise<Buffer>
  abstract readFile(name: string, encoding: TextEncoding): Promise<string>
  abstract readFile(name: string, encoding?: TextEncoding): Promise<Buffer | string>
  /** The names in a folder. */
  abstract listFiles(name: string): Promise<string[]>
  /** Moves the current root. */
  abstract cd(name: string): void

  /** An address of the file that pages can load; empty when there is none. */
  getUrl(_name: string): string {
    return ''
  }

  isClosed(): boolean {
    return false
  }

  close(): void {}

  async missingFile(name: string): Promise<boolean> {
    return !(await this.existsFile(name))
  }

  /** Visits every file in a folder and in those below it, one after the other. */
  async walkFiles(start: string, walker: FileWalker): Promise<void> {
    if (!(await this.isDirectory(start))) return walker(this.join(start))
    for (const name of await this.listFiles(start)) await this.walkFiles(this.join(start, name), walker)
  }
}

/** Larger files are not read whole. A small archive could otherwise unpack to more than there is memory. */
const MAX_FILE_SIZE = 256 * 1024 * 1024

export function assertReadable(name: string, size: number) {
  if (size > MAX_FILE_SIZE) throw new InternalError('FileTooLargeError', `${name} is too large to be read: ${size} bytes`)
}
