import { createReadStream } from 'node:fs'
import { mkdtemp, open, stat, unlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Readable } from 'node:stream'
import pLimit from 'p-limit'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { AnyError } from '#shared/exceptions/AnyError'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { checksum } from '../../files/checksum.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { resolveInside } from '../../files/resolveInside.ts'
import { hideTokens, isLog, LOG_START } from '../../instances/gameLogs.ts'
import { isContentArchive } from '../../instances/content/isContentFile.ts'
import { keepCopy } from '../../instances/install/keepCopy.ts'
import { MAX_FILES, MAX_MANIFEST_SIZE } from './readManifest.ts'

const CHUNK_SIZE = 64 * 1024
const FILES_AT_ONCE = 16

/**
 * A copy of the instance that the user shares. The game may change the original, which would then no longer match the digests that
 * friends have got.
 */
export class SharedGame {
  private readonly manifest: Buffer
  private readonly sizes: Map<string, number>

  private constructor(
    private readonly folder: string,
    manifest: InstanceManifest,
  ) {
    this.sizes = new Map(manifest.files.map(({ path, size }) => [path, size!]))
    // Only URLs on the web are shared: others contain the user's name and folders.
    const files = manifest.files.map((file) => ({ ...file, downloads: file.downloads?.filter(isHttpUrl) }))
    this.manifest = Buffer.from(JSON.stringify({ ...manifest, files }))
    if (files.length > MAX_FILES || this.manifest.length > MAX_MANIFEST_SIZE) {
      throw new AnyError('SharedGameError', 'These are too many files to share them at once. Choose fewer, or share an archive of the game.')
    }
  }

  /** @param root folder for the copies of shared files */
  static async create(root: string, instancePath: string, manifest: InstanceManifest): Promise<SharedGame> {
    await makeFolder(root)
    const folder = await mkdtemp(join(root, 'game-'))
    const limit = pLimit(FILES_AT_ONCE)
    try {
      const results = await Promise.allSettled(manifest.files.map((file) => limit(keepFile, file, instancePath, folder)))
      const files = results.flatMap((result) => {
        if (result.status === 'rejected') throw result.reason
        return result.value ?? []
      })
      return new SharedGame(folder, { ...manifest, files })
    } catch (error) {
      await tryRemoving(folder)
      throw error
    }
  }

  readonly readManifest = (): Readable => Readable.from(cut(this.manifest))

  /** Returns a function that reads a part of a shared file; undefined if there is no such part. */
  findFile(path: string, first: number, last: number): (() => Readable) | undefined {
    const size = this.sizes.get(path) ?? 0
    if (last >= size || first > last) return undefined
    return () => createReadStream(resolveInside(this.folder, path), { start: first, end: last, highWaterMark: CHUNK_SIZE })
  }

  async delete() {
    await tryRemoving(this.folder)
  }
}

/** Copies a file that is shared, and returns its entry for the manifest, as it may have changed. Undefined if the file is gone. */
async function keepFile(file: InstanceFile, instancePath: string, folder: string): Promise<InstanceFile | undefined> {
  const { path, hashes } = file
  const source = resolveInside(instancePath, path)
  const place = resolveInside(folder, path)
  await makeFolder(dirname(place))
  await keepCopy(path, source, place).catch(handleOnlyNotFound)
  if (isLog(path)) await hideSignIn(place)
  const size = await getSize(place)
  if (size === undefined) return undefined
  if (hashes.sha1 && size === file.size && isContentArchive(path)) return file
  const sha1 = (await checksum(place, 'sha1'))!
  if (isContentArchive(path) && size !== (await getSize(source))) {
    // Another program is still writing the file, so the copy may be incomplete.
    await unlink(place)
    return keepFile(file, instancePath, folder)
  }
  return sha1 === hashes.sha1 ? { ...file, size } : { path, size, hashes: { sha1 } }
}

/** Removes the user's access token from a log: players share logs to get help. */
async function hideSignIn(copy: string) {
  const file = await open(copy, 'r+').catch(handleOnlyNotFound)
  if (!file) return
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(LOG_START), 0, LOG_START, 0)
    await file.write(hideTokens(buffer.subarray(0, bytesRead)), 0, bytesRead, 0)
  } finally {
    await file.close()
  }
}

const getSize = async (path: string) => (await stat(path).catch(handleOnlyNotFound))?.size

/** Deletes copies of shared files. Some systems cannot while a friend reads them: the next start of this process removes the rest. */
const tryRemoving = (folder: string) => removeFolder(folder).catch(() => {})

function* cut(bytes: Buffer) {
  for (let start = 0; start < bytes.length; start += CHUNK_SIZE) yield bytes.subarray(start, start + CHUNK_SIZE)
}
