import { promisify } from 'node:util'
import { gunzip, inflate } from 'node:zlib'
import { ByteBuffer } from '../bytes/ByteBuffer.ts'
import { coders as allCoders, type Coder } from './coders.ts'
import { ReadContext } from './ReadContext.ts'
import { readUTF8 } from './readUTF8.ts'
import { TagType, type RecordClass, type Schema } from './TagType.ts'

interface DeserializeOptions<Type extends Schema | undefined = undefined> {
  /** Compression of the NBT data. Without this option, it is not compressed; `true` means "gzip". */
  compressed?: 'none' | 'gzip' | 'deflate' | boolean
  /** Schema of the values that are needed. Without it, everything is read into plain records. */
  type?: Type
}

type Result<Type> = Type extends RecordClass ? InstanceType<Type> : any

/** Maximum unpacked size of an NBT file, in bytes. The game's are far smaller, but a small malicious one could fill the memory. */
const MAX_SIZE = 16 * 1024 * 1024

const decompressors = { gzip: promisify(gunzip), deflate: promisify(inflate) }

/** Reads a file in the game's NBT format, such as `level.dat`. */
export async function deserialize<Type extends Schema | undefined = undefined>(
  data: Uint8Array,
  { compressed = 'none', type }: DeserializeOptions<Type> = {},
): Promise<Result<Type>> {
  const method = compressed === true ? 'gzip' : compressed || 'none'
  const bytes = method === 'none' ? data : await decompressors[method](data, { maxOutputLength: MAX_SIZE })
  // Small buffers of Node share their memory with others. In a copy, reading ends at the end of the file.
  const isWhole = bytes.length === bytes.buffer.byteLength
  return readRootTag(ByteBuffer.wrap(isWhole ? bytes : new Uint8Array(bytes)), allCoders, type) as Result<Type>
}

function readRootTag(buffer: ByteBuffer, coders: readonly Coder[], schema?: Schema): unknown {
  const type = buffer.readInt8()
  if (type === TagType.End) throw new Error('NBTEnd')
  if (type !== TagType.Compound) throw new Error(`Root tag must be a named compound tag. ${type}`)
  readUTF8(buffer)
  return coders[TagType.Compound](buffer, new ReadContext(schema, TagType.Compound))
}
