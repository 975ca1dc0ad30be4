import type { ByteBuffer } from '../bytes/ByteBuffer.ts'
import type { ReadContext } from './ReadContext.ts'
import { readUTF8 } from './readUTF8.ts'
import { createRecord, isListSchema, isTagType, TagType, type Schema } from './TagType.ts'

/** Reads one value of an NBT file, and moves the buffer's position behind it. */
export type Coder = (buffer: ByteBuffer, context: ReadContext) => unknown

/** Functions for reading the values of an NBT file, by type. */
export const coders: readonly Coder[] = [
  () => undefined,
  (buffer) => buffer.readInt8(),
  (buffer) => buffer.readInt16(),
  (buffer) => buffer.readInt32(),
  (buffer) => buffer.readInt64(),
  (buffer) => buffer.readFloat32(),
  (buffer) => buffer.readFloat64(),
  (buffer) => readElements(buffer, TagType.Byte, () => buffer.readInt8()),
  readUTF8,
  readList,
  readCompound,
  (buffer) => readElements(buffer, TagType.Int, () => buffer.readInt32()),
  (buffer) => readElements(buffer, TagType.Long, () => buffer.readInt64()),
]

/** Minimum size of each type of value, in bytes. Infinity for the type without content, of which a file could claim any number. */
const MIN_SIZES = [Infinity, 1, 2, 4, 8, 4, 8, 4, 2, 5, 1, 4, 4]

/** Maximum number of elements for which memory is reserved. In a malicious file, thousands of nested lists can claim to be long. */
const MAX_RESERVED = 1024

const ARRAY_ELEMENTS: Partial<Record<TagType, TagType>> = {
  [TagType.ByteArray]: TagType.Byte,
  [TagType.IntArray]: TagType.Int,
  [TagType.LongArray]: TagType.Long,
}

function readCount(buffer: ByteBuffer, type: TagType): number {
  const count = buffer.readInt32()
  const rest = buffer.capacity() - buffer.offset
  if (count !== 0 && (count < 0 || count * MIN_SIZES[type] > rest)) {
    throw new RangeError(`Illegal count: ${count} values of type ${TagType.getName(type)} in ${rest} bytes`)
  }
  return count
}

function readElements<Value>(buffer: ByteBuffer, type: TagType, read: () => Value): Value[] {
  const count = readCount(buffer, type)
  const values = new Array<Value>(Math.min(count, MAX_RESERVED))
  for (let index = 0; index < count; index++) values[index] = read()
  return values
}

function readList(buffer: ByteBuffer, context: ReadContext): unknown[] {
  const type = readTagType(buffer)
  const { schema } = context
  if (schema !== undefined && !isListSchema(schema)) throw new Error('IllegalState')
  const elementContext = context.fork(schema ? schema[0] : type)
  const coder = coders[type]
  return readElements(buffer, type, () => coder(buffer, elementContext))
}

function readCompound(buffer: ByteBuffer, context: ReadContext): object {
  const { schema } = context
  if (schema === undefined) return readPlainCompound(buffer, context)
  if (typeof schema === 'number' || isListSchema(schema)) throw new Error('IllegalState')

  const { record, fields } = createRecord(schema)
  for (let type = buffer.readInt8(); type !== TagType.End; type = buffer.readInt8()) {
    const name = readUTF8(buffer)
    assertTagType(type)
    const expected: Schema | undefined = Object.hasOwn(fields, name) ? fields[name] : undefined
    const isWanted = expected !== undefined && (typeof expected !== 'number' || expected === type)
    if (isWanted) Object.assign(record, { [name]: coders[type](buffer, context.fork(expected)) })
    else skipValue(buffer, type)
  }
  return record
}

function readPlainCompound(buffer: ByteBuffer, context: ReadContext): object {
  const record: Record<string, unknown> = {}
  for (let type = buffer.readInt8(); type !== TagType.End; type = buffer.readInt8()) {
    const name = readUTF8(buffer)
    assertTagType(type)
    record[name] = coders[type](buffer, context.fork(type))
  }
  return record
}

/** Skips a value of an NBT file. Mods write a hundred thousand that are not needed, and creating records for them takes long. */
function skipValue(buffer: ByteBuffer, type: TagType) {
  if (type === TagType.Compound) {
    for (let inner = readTagType(buffer); inner !== TagType.End; inner = readTagType(buffer)) {
      buffer.skip(buffer.readUint16())
      skipValue(buffer, inner)
    }
  } else if (type === TagType.List) {
    const inner = readTagType(buffer)
    const count = readCount(buffer, inner)
    for (let index = 0; index < count; index++) skipValue(buffer, inner)
  } else if (type === TagType.String) {
    buffer.skip(buffer.readUint16())
  } else {
    const element = ARRAY_ELEMENTS[type]
    buffer.skip(element ? readCount(buffer, element) * MIN_SIZES[element] : MIN_SIZES[type])
  }
}

function readTagType(buffer: ByteBuffer): TagType {
  const type = buffer.readInt8()
  assertTagType(type)
  return type
}

function assertTagType(type: number): asserts type is TagType {
  if (!isTagType(type)) throw new Error(`Unknown type ${type}`)
}
