import { promisify } from 'node:util'
import { gunzip, inflate } from 'node:zlib'
import { ByteBuffer } from '../bytes/ByteBuffer.ts'
import { coders as allCoders, type Coder } from './coders.ts'
import { ReadContext } from './ReadContext.ts'
import { readUTF8 } from './readUTF8.ts'
import { TagType, type RecordClass, type Schema } from './TagType.ts'

interface DeserializeOptions<Type extends Schema | undefined = undefined> {
  /** How the bytes are compressed: not at all when left out; `true` means "gzip". */
  compressed?: 'none' | 'gzip' | 'deflate' | boolean
  /** What to read of the file, and as what. Without it everything is read into plain records. */
  type?: Type
}

type Result<Type> = Type extends RecordClass ? InstanceType<Type> : any

/** The game's own files are far smaller. A few kilobytes could otherwise unpack to more than there is memory. */
const MAX_SIZE = 16 * 1024 * 1024

const decompressors = { gzip: promisify(gunzip), deflate: promisify(inflate) }

/** Reads the values out of a file of the game's tree format (NBT), such as `level.dat`. */
export async function deserialize<Type extends Schema | undefined = undefined>(
  data: Uint8Array,
  { compressed = 'none', type }: DeserializeOptions<Type> = {},
): Promise<Result<Type>> {
  const method = compressed === true ? 'gzip' : compressed || 'none'
  const bytes = method === 'none' ? data : await decompressors[method](data, { maxOutputLength: MAX_SIZE })
  // Node keeps small files side by side in one piece of memory. On bytes of their own, reading ends where they end.
  const isWhole = bytes.length === bytes.buffer.byteLength
  return readRootTag(ByteBuffer.wrap(isWhole ? bytes : new Uint8Array(bytes)), allCoders, type) as Result<Type>
}

/** Reads a file from its first byte. */
function readRootTag(buffer: ByteBuffer, coders: readonly Coder[], schema?: Schema): unknown {
  const type = buffer.readInt8()
  if (type === TagType.End) throw new Error('NBTEnd')
  if (type !== TagType.Compound) throw new Error(`Root tag must be a named compound tag. ${type}`)
  readUTF8(buffer)
  return coders[TagType.Compound](buffer, new ReadContext(schema, TagType.Compound))
}
