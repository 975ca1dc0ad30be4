import { InternalError } from '#shared/exceptions/AnyError'

export type TextEncoding = 'utf-8' | 'base64'

/** Called with the path of each file. The next file waits for it. */
export type FileWalker = (path: string) => void | Promise<void>

/** A folder or an archive. All paths are relative to the current root. Has to be closed by the caller that opens it. */
export abstract class FileSystem {
  abstract readonly root: string
  abstract readonly sep: string
  abstract readonly type: 'path' | 'zip'
  abstract readonly writeable: boolean

  abstract join(...parts: string[]): string
  abstract isDirectory(name: string): Promise<boolean>
  /** Whether the folder or archive contains a file or folder with this name. */
  abstract existsFile(name: string): Promise<boolean>
  /** Size of a file, in bytes. In an archive, it is what the archive claims. */
  abstract getSize(name: string): Promise<number>
  abstract readFile(name: string): Promise<Buffer>
  abstract readFile(name: string, encoding: TextEncoding): Promise<string>
  abstract readFile(name: string, encoding?: TextEncoding): Promise<Buffer | string>
  abstract listFiles(name: string): Promise<string[]>
  /** Changes the current root. */
  abstract cd(name: string): void

  /** URL from which pages can load the file; empty if there is none. */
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

  /** Calls the walker for every file in a folder and its subfolders. */
  async walkFiles(start: string, walker: FileWalker): Promise<void> {
    if (!(await this.isDirectory(start))) return walker(this.join(start))
    for (const name of await this.listFiles(start)) await this.walkFiles(this.join(start, name), walker)
  }
}

/** Maximum size of a file, in bytes. Even a small archive could otherwise unpack to more than the memory holds. */
const MAX_FILE_SIZE = 256 * 1024 * 1024

export function assertReadable(name: string, size: number) {
  if (size > MAX_FILE_SIZE) throw new InternalError('FileTooLargeError', `${name} is too large to be read: ${size} bytes`)
}
