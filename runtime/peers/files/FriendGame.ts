import { buffer } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { createGzip, gunzip } from 'node:zlib'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { readManifest } from './readManifest.ts'

/** Size of the parts in which a friend's manifest is written as JSON, in characters. */
const PIECE_LENGTH = 64 * 1024

/** The instance that a friend shares. Its list of files can be long, but is rarely needed, and so is kept compressed. */
export interface FriendGame {
  /** The manifest without its list of files. All windows get this part. */
  info: Omit<InstanceManifest, 'files'>
  /** Size of each shared file, in bytes, by path. */
  sizes: Map<string, number>
  /** The whole manifest, as gzipped JSON. */
  packedManifest: Uint8Array<ArrayBuffer>
}

/**
 * Reads a friend's manifest.
 * @param bytes the manifest. The caller cannot use them afterwards, as they may move to another thread
 */
export type ReadFriendGame = (bytes: Uint8Array<ArrayBuffer>, remoteId: string) => Promise<FriendGame>

export const readFriendGame: ReadFriendGame = async (bytes, remoteId) => {
  const { info, files } = readManifest(bytes, remoteId)
  const sizes = new Map<string, number>()
  const packed = createGzip({ level: 1 })
  const written = pipeline(writeJson(info, files, sizes), packed)
  const [packedManifest] = await Promise.all([buffer(packed), written])
  return { info, sizes, packedManifest }
}

export async function unpackFiles({ packedManifest }: FriendGame): Promise<InstanceFile[]> {
  const manifest: InstanceManifest = JSON.parse(`${await promisify(gunzip)(packedManifest)}`)
  return manifest.files
}

/** Writes a friend's manifest as JSON, in parts. A single text would need more memory than everything else. */
function* writeJson(info: FriendGame['info'], files: Iterable<InstanceFile>, sizes: FriendGame['sizes']) {
  let piece = `${JSON.stringify(info).slice(0, -1)},"files":[`
  for (const file of files) {
    piece += `${sizes.size ? ',' : ''}${JSON.stringify(file)}`
    sizes.set(file.path, file.size!)
    if (piece.length < PIECE_LENGTH) continue
    yield piece
    piece = ''
  }
  yield `${piece}]}`
}
