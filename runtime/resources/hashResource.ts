import { createHash } from 'node:crypto'
import { closeSync, lstatSync, openSync, readdirSync, readFileSync, readSync, statSync } from 'node:fs'
import { join } from 'node:path'
import murmurhash from 'murmurhash'
import { readChunks } from './checksumSync.ts'

/** SHA-1 of a file. Blocks the thread, so only workers may call it. */
export function hashResource(path: string): string {
  const hash = createHash('sha1')
  for (const bytes of readChunks(path)) hash.update(bytes)
  return hash.digest('hex')
}

export async function hashAndFiletypeResource(path: string, _size?: number, isDirectory = false): Promise<[sha1: string, fileType: string]> {
  if (isDirectory) return [hashFolder(path), 'directory']
  return [hashResource(path), await getFileType(path)]
}

/** Number of a file's first bytes that are enough to detect the type of nearly every file. */
const HEAD_SIZE = 4100

/** Returns the usual extension for a file's content. It is "zip" for jars, packs and worlds alike: their parsers tell them apart. */
async function getFileType(path: string): Promise<string> {
  const head = readHead(path)
  const signature = head.toString('latin1', 0, 4)
  if (['PK\x03\x04', 'PK\x05\x06', 'PK\x07\x08'].includes(signature)) return 'zip'
  const { fileTypeFromBuffer } = await import('file-type')
  return (await fileTypeFromBuffer(head))?.ext ?? ''
}

function readHead(path: string): Buffer {
  const head = Buffer.alloc(HEAD_SIZE)
  const file = openSync(path, 'r')
  try {
    return head.subarray(0, readSync(file, head))
  } finally {
    closeSync(file)
  }
}

/** Digest of the names and times of everything in a folder. */
function hashFolder(path: string): string {
  const hash = createHash('sha1')
  const times: number[] = []
  const folder = statSync(path, { throwIfNoEntry: false })
  if (folder) {
    times.push(folder.mtimeMs)
    walk(path)
  }
  // `Uint32Array` drops fractions and all bits above 32.
  hash.update(Buffer.from(Uint32Array.from(times).buffer))
  return hash.digest('hex')

  function walk(parent: string) {
    for (const name of readdirSync(parent)) {
      if (name === '.DS_Store') continue
      // Links are not followed: they could form a loop.
      const entry = lstatSync(join(parent, name), { throwIfNoEntry: false })
      if (!entry) continue
      times.push(entry.mtimeMs)
      hash.update(name)
      if (entry.isDirectory()) walk(join(parent, name))
    }
  }
}

/** Number with which CurseForge identifies the content of a file: its MurmurHash2 without white space. */
export function getFingerprint(path: string): number {
  return murmurhash.v2(normalizeBuffer(readFileSync(path)), 1)
}

/** Removes white space in place. A callback for each byte would take fifty times as long. */
function normalizeBuffer(bytes: Uint8Array): Uint8Array {
  let size = 0
  for (let index = 0; index < bytes.length; index++) {
    const byte = bytes[index]!
    if (byte !== 9 && byte !== 10 && byte !== 13 && byte !== 32) bytes[size++] = byte
  }
  return bytes.subarray(0, size)
}
