import { isOrdinaryPath } from '../../files/isOrdinaryPath.ts'
import { open, readAllEntries, readEntry, type Entry, type ZipFile } from '../../files/zip.ts'
import { assertReadable, FileSystem, type FileWalker, type TextEncoding } from './FileSystem.ts'

/** An archive. Many have no entries for their folders: a folder is there when something lies in it. */
export class NodeZipFileSystem extends FileSystem {
  readonly sep = '/'
  readonly type = 'zip'
  readonly writeable = false
  /** The current folder in the archive, without a "/" in front; empty at the top. */
  zipRoot = ''
  readonly #folders: Folders

  private constructor(
    private readonly zip: ZipFile,
    /** By name. */
    readonly entries: ReadonlyMap<string, Entry>,
    /** The path of the archive; empty for one in memory. */
    readonly fileRoot: string,
  ) {
    super()
    this.#folders = listFolders(entries.keys())
  }

  /** @param source a path, the bytes of an archive, or a file descriptor, which then belongs to the view */
  static async open(source: string | Uint8Array | number): Promise<NodeZipFileSystem> {
    const target = source instanceof Uint8Array ? Buffer.from(source.buffer, source.byteOffset, source.length) : source
    // The library would refuse the whole archive for one odd name.
    const zip = await open(target, { autoClose: false, decodeStrings: false })
    try {
      return new NodeZipFileSystem(zip, await readEntries(zip), typeof source === 'string' ? source : '')
    } catch (error) {
      zip.close()
      throw error
    }
  }

  get root() {
    return this.zipRoot ? `${this.fileRoot}/${this.zipRoot}` : this.fileRoot
  }

  join(...parts: string[]) {
    return parts.join('/')
  }

  async isDirectory(name: string) {
    const path = this.#resolve(name)
    if (this.entries.has(path)) return path.endsWith('/')
    return this.#folders.has(asPrefix(path))
  }

  async existsFile(name: string) {
    const path = this.#resolve(name)
    return this.entries.has(path) || this.#folders.has(asPrefix(path))
  }

  async getSize(name: string) {
    return this.#find(name).uncompressedSize
  }

  override readFile(name: string): Promise<Buffer>
  override readFile(name: string, encoding: TextEncoding): Promise<string>
  override readFile(name: string, encoding?: TextEncoding): Promise<Buffer | string>
  override async readFile(name: string, encoding?: TextEncoding) {
    const entry = this.#find(name)
    assertReadable(entry.fileName, entry.uncompressedSize)
    const content = await readEntry(this.zip, entry)
    return encoding ? content.toString(encoding) : content
  }

  async listFiles(name: string) {
    return [...(this.#folders.get(this.#getPrefix(name)) ?? [])]
  }

  override async walkFiles(start: string, walker: FileWalker) {
    const prefix = this.#getPrefix(start)
    const root = this.#getPrefix('')
    for (const path of this.entries.keys()) {
      if (path.startsWith(prefix) && !path.endsWith('/')) await walker(path.slice(root.length))
    }
  }

  cd(name: string) {
    if (name.startsWith('/')) {
      this.zipRoot = name.slice(1)
      return
    }
    const parts = this.zipRoot ? this.zipRoot.split('/') : []
    for (const part of name.split('/')) {
      if (part === '..') parts.pop()
      else if (part && part !== '.') parts.push(part)
    }
    this.zipRoot = parts.join('/')
  }

  override close() {
    this.zip.close()
  }

  override isClosed() {
    return !this.zip.isOpen
  }

  #find(name: string): Entry {
    const path = this.#resolve(name)
    const entry = this.entries.get(path)
    if (!entry) throw new Error(`Not found file named ${path}`)
    return entry
  }

  #resolve(name: string): string {
    const path = name.startsWith('/') ? name.slice(1) : name
    if (!this.zipRoot) return path
    return path ? `${this.zipRoot}/${path}` : this.zipRoot
  }

  /** What the names of everything in a folder begin with. */
  #getPrefix(name: string): string {
    return asPrefix(this.#resolve(name))
  }
}

const asPrefix = (path: string) => (!path || path.endsWith('/') ? path : `${path}/`)

/** What lies directly in each folder, by the folder's path with a "/" at its end; that of the top is empty. */
type Folders = ReadonlyMap<string, ReadonlySet<string>>

/** Made once: who searches an archive asks for its folders one after the other, and some have thousands. */
function listFolders(paths: Iterable<string>): Folders {
  const folders = new Map([['', new Set<string>()]])
  for (const path of paths) {
    // Upwards from the file to the first folder that is there already.
    for (let end = path.length, isNew = true; isNew && end > 0;) {
      const start = path.lastIndexOf('/', end - 1) + 1
      const folder = path.slice(0, start)
      isNew = !folders.has(folder)
      if (isNew) folders.set(folder, new Set())
      if (end > start) folders.get(folder)!.add(path.slice(start, end))
      end = start - 1
    }
  }
  return folders
}

/** The entries by name; of several with one name, the last. */
async function readEntries(zip: ZipFile): Promise<Map<string, Entry>> {
  const entries = new Map<string, Entry>()
  for (const entry of await readAllEntries(zip)) {
    entry.fileName = entry.fileName.replace(/^[a-z]:/i, '').replace(/^\//, '')
    // Of a path that is thousands of folders deep, each would take its place in the list of folders.
    if (!entry.fileName.split('/').includes('..') && isOrdinaryPath(entry.fileName)) entries.set(entry.fileName, entry)
  }
  return entries
}
