/*
 * Merges two server lists by joining bytes instead of encoding records anew. `findServers` walks
 * the root record up to the list and notes its bounds and the bytes of each server. The result is
 * the own file with just the part between these bounds replaced. Servers count as the same if
 * their `ip` is equal.
 */
import { ByteBuffer } from '../bytes/ByteBuffer.ts'
import { coders } from './coders.ts'
import { ReadContext } from './ReadContext.ts'
import { readUTF8 } from './readUTF8.ts'
import { TagType } from './TagType.ts'

const SERVER = new ReadContext({ ip: TagType.String }, TagType.Compound)

/** Adds to one `servers.dat` the servers of another that it lacks. Copies their bytes, so that nothing is lost. */
export function joinServerLists(own: Buffer, other: Buffer): Buffer {
  const { start, end, servers } = findServers(own)
  const known = new Set(servers.map(({ ip }) => ip))
  const all = [...servers, ...findServers(other).servers.filter(({ ip }) => !known.has(ip))]
  const head = Buffer.alloc(5)
  head.writeInt8(TagType.Compound)
  head.writeInt32BE(all.length, 1)
  return Buffer.concat([own.subarray(0, start), head, ...all.map(({ bytes }) => bytes), own.subarray(end)])
}

/** Returns the position of the server list in a `servers.dat`, and the servers in it. */
function findServers(file: Buffer) {
  const buffer = ByteBuffer.wrap(new Uint8Array(file))
  if (buffer.readInt8() !== TagType.Compound) throw new TypeError('This is no list of servers')
  readUTF8(buffer)
  for (let type = buffer.readInt8(); type !== TagType.End; type = buffer.readInt8()) {
    // The name has to be read whatever the type is, since the value begins behind it.
    const isList = readUTF8(buffer) === 'servers' && type === TagType.List
    const start = buffer.offset
    if (!isList) {
      coders[type]!(buffer, new ReadContext(undefined, type as TagType))
      continue
    }
    buffer.skip(1)
    const servers: { ip: string; bytes: Buffer }[] = []
    for (let count = buffer.readInt32(); count > 0; count--) {
      const begin = buffer.offset
      // Only `ip` is decoded, but the buffer still moves behind the whole server, so the copied
      // bytes include its skipped fields.
      const { ip = '' } = coders[TagType.Compound]!(buffer, SERVER) as { ip?: string }
      servers.push({ ip, bytes: file.subarray(begin, buffer.offset) })
    }
    return { start, end: buffer.offset, servers }
  }
  throw new TypeError('There is no list of servers')
}
