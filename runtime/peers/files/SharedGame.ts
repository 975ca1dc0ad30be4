import { createReadStream } from 'node:fs'
import { Readable } from 'node:stream'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { AnyError } from '#shared/exceptions/AnyError'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { resolveInside } from '../../files/resolveInside.ts'
import { MAX_MANIFEST_SIZE } from './readManifest.ts'

const CHUNK_SIZE = 256 * 1024

/** The instance that the player shares. Friends get its manifest and the files that it names, and nothing else. */
export class SharedGame {
  private readonly manifest: Buffer
  private readonly files: Map<string, InstanceFile>

  constructor(
    private readonly instancePath: string,
    manifest: InstanceManifest,
  ) {
    this.files = new Map(manifest.files.map((file) => [file.path, file]))
    // Other addresses tell the user's name and folders.
    const files = manifest.files.map((file) => ({ ...file, downloads: file.downloads?.filter(isHttpUrl) }))
    this.manifest = Buffer.from(JSON.stringify({ ...manifest, files }))
    if (this.manifest.length > MAX_MANIFEST_SIZE) {
      throw new AnyError('SharedGameError', 'These are too many files to share them at once. Choose fewer, or share an archive of the game.')
    }
  }

  readManifest(): Readable {
    return Readable.from(cut(this.manifest))
  }

  /** Nothing for what is not shared. */
  readFile(path: string, first: number, last: number): Readable | undefined {
    const size = this.files.get(path)?.size ?? 0
    if (last >= size || first > last) return undefined
    return createReadStream(resolveInside(this.instancePath, path), { start: first, end: last, highWaterMark: CHUNK_SIZE })
  }
}

function* cut(bytes: Buffer) {
  for (let start = 0; start < bytes.length; start += CHUNK_SIZE) yield bytes.subarray(start, start + CHUNK_SIZE)
}
