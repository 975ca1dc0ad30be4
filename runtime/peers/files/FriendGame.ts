import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { promisify } from 'node:util'
import { createGzip, gunzip } from 'node:zlib'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { readManifest } from './readManifest.ts'

/** In files. */
const PIECE_LENGTH = 1000

/** The instance that a friend shares. Few ask for the list of its files, which can be long: it waits for them packed. */
export interface FriendGame {
  /** What all windows show of it. */
  info: Omit<InstanceManifest, 'files'>
  /** Of each file that is shared, by its path. */
  sizes: Map<string, number>
  /** The JSON of the manifest. */
  packedManifest: Uint8Array<ArrayBuffer>
}

/** @param bytes what came from the launcher with this id */
export type ReadFriendGame = (bytes: Uint8Array, remoteId: string) => Promise<FriendGame>

export const readFriendGame: ReadFriendGame = async (bytes, remoteId) => {
  const { files, ...info } = readManifest(bytes, remoteId)
  const sizes = new Map(files.map(({ path, size }) => [path, size!]))
  const json = Readable.from(writeJson(info, files))
  return { info, sizes, packedManifest: await buffer(json.pipe(createGzip({ level: 1 }))) }
}

export async function unpackFiles({ packedManifest }: FriendGame): Promise<InstanceFile[]> {
  const manifest: InstanceManifest = JSON.parse(`${await promisify(gunzip)(packedManifest)}`)
  return manifest.files
}

/** Writes the manifest in pieces: in one, it would take as much memory as all else. */
function* writeJson(info: FriendGame['info'], files: InstanceFile[]) {
  yield `${JSON.stringify(info).slice(0, -1)},"files":[`
  for (let start = 0; start < files.length; start += PIECE_LENGTH) {
    const piece = JSON.stringify(files.slice(start, start + PIECE_LENGTH)).slice(1, -1)
    yield start ? `,${piece}` : piece
  }
  yield ']}'
}
