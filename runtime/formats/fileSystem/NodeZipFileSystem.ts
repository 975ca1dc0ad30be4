import { isOrdinaryPath } from '../../files/isOrdinaryPath.ts'
import { open, readAllEntries, readEntry, type Entry, type ZipFile } from '../../files/zip.ts'
import { assertReadable, FileSystem, type FileWalker, type TextEncoding } from './FileSystem.ts'

/** Reads a zip archive like a folder. Many archives have no entries for folders, so a folder exists if something is in it. */
export class NodeZipFileSystem extends FileSystem {
  readonly sep = '/'
  readonly type = 'zip'
  readonly writeable = false
  /** Current folder in the archive, without a "/" at its beginning; empty at the top. */
  zipRoot = ''
  readonly #folders: Folders

  private constructor(
    private readonly zip: ZipFile,
    readonly entries: ReadonlyMap<string, Entry>,
    /** Path of the archive; empty for one in memory. */
    readonly fileRoot: string,
  ) {
    super()
    this.#folders = listFolders(entries.keys())
  }

  /** @param source path, content or file descriptor of an archive. The descriptor is closed by `close` */
  static async open(source: string | Uint8Array | number): Promise<NodeZipFileSystem> {
    const target = source instanceof Uint8Array ? Buffer.from(source.buffer, source.byteOffset, source.length) : source
    // With its own decoding, the library would refuse the whole archive because of one invalid name.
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

  /** Returns the text with which the names of all entries in a folder of the archive begin. */
  #getPrefix(name: string): string {
    return asPrefix(this.#resolve(name))
  }
}

const asPrefix = (path: string) => (!path || path.endsWith('/') ? path : `${path}/`)

/** The names directly in each folder, by the folder's path with a "/" at its end. The path of the top folder is empty. */
type Folders = ReadonlyMap<string, ReadonlySet<string>>

/** Lists what each folder of an archive contains. Called once, as a search asks for all folders, and some archives have thousands. */
function listFolders(paths: Iterable<string>): Folders {
  const folders = new Map([['', new Set<string>()]])
  for (const path of paths) {
    // Adds folders from the file upwards, until one is known already.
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

/** Returns the entries of an archive by name. If several have the same name, the last one counts. */
async function readEntries(zip: ZipFile): Promise<Map<string, Entry>> {
  const entries = new Map<string, Entry>()
  for (const entry of await readAllEntries(zip)) {
    entry.fileName = entry.fileName.replace(/^[a-z]:/i, '').replace(/^\//, '')
    // In a malicious archive, a path can have thousands of folders, and each would be added to the list of folders.
    if (!entry.fileName.split('/').includes('..') && isOrdinaryPath(entry.fileName)) entries.set(entry.fileName, entry)
  }
  return entries
}
