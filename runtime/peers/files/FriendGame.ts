import { buffer } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { createGzip, gunzip } from 'node:zlib'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { readManifest } from './readManifest.ts'

/** In characters. */
const PIECE_LENGTH = 64 * 1024

/** The instance that a friend shares. Few ask for the list of its files, which can be long: it waits for them packed. */
export interface FriendGame {
  /** What all windows show of it. */
  info: Omit<InstanceManifest, 'files'>
  /** Of each file that is shared, by its path. */
  sizes: Map<string, number>
  /** The JSON of the manifest. */
  packedManifest: Uint8Array<ArrayBuffer>
}

/** @param bytes what came from the launcher with this id. Nobody else may need them any more */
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

/** Writes the manifest in pieces: in one, it would take more memory than all else. */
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
