/*
 * Decodes NBT data into plain values through a table whose index is the type number in the data.
 * Lists and compounds look up the coder of each element or field in the same table, so nested data
 * is read by recursion over one shared buffer. The schema in the context decides which fields of a
 * compound are kept. Without a schema, fields are not filtered.
 */
import type { ByteBuffer } from '../bytes/ByteBuffer.ts'
import type { ReadContext } from './ReadContext.ts'
import { readUTF8 } from './readUTF8.ts'
import { createRecord, isListSchema, isTagType, TagType, type Schema } from './TagType.ts'

/** Reads one value; the buffer then stands behind it. */
export type Coder = (buffer: ByteBuffer, context: ReadContext) => unknown

/** How each kind of value is read, by its number. */
export const coders: readonly Coder[] = [
  () => undefined,
  (buffer) => buffer.readInt8(),
  (buffer) => buffer.readInt16(),
  (buffer) => buffer.readInt32(),
  (buffer) => buffer.readInt64(),
  (buffer) => buffer.readFloat32(),
  (buffer) => buffer.readFloat64(),
  (buffer) => readArray(buffer, () => buffer.readInt8()),
  readUTF8,
  readList,
  readCompound,
  (buffer) => readArray(buffer, () => buffer.readInt32()),
  (buffer) => readArray(buffer, () => buffer.readInt64()),
]

function readCount(buffer: ByteBuffer): number {
  const count = buffer.readInt32()
  // Without this check, the loop in `readArray` would take a negative count for an empty array and
  // hide the damage.
  if (count < 0) throw new RangeError(`Illegal count: ${count}`)
  return count
}

/** The count may lie, so nothing is reserved for it: reading ends with an error where the bytes end. */
function readArray<Value>(buffer: ByteBuffer, read: () => Value): Value[] {
  const values: Value[] = []
  for (let count = readCount(buffer); count > 0; count--) values.push(read())
  return values
}

function readList(buffer: ByteBuffer, context: ReadContext): unknown[] {
  // The element type stands before the count, so it must be read first. A type of 3 and a count of
  // 2 lead to two calls of `readInt32`.
  const type = readTagType(buffer)
  const { schema } = context
  if (schema !== undefined && !isListSchema(schema)) throw new Error('IllegalState')
  const elementContext = context.fork(schema ? schema[0] : type)
  const coder = coders[type]
  // The check for `End` runs per element, so an empty list of that type is still read as [].
  return readArray(buffer, () => {
    // Elements without bytes could be any number of them, for ever.
    if (type === TagType.End) throw new Error('A list of nothing cannot have elements')
    return coder(buffer, elementContext)
  })
}

function readCompound(buffer: ByteBuffer, context: ReadContext): object {
  const { schema } = context
  if (schema === undefined) return readPlainCompound(buffer, context)
  if (typeof schema === 'number' || isListSchema(schema)) throw new Error('IllegalState')

  const { record, fields } = createRecord(schema)
  // `End` has no name behind it, so the type must be compared before a name is read.
  for (let type = buffer.readInt8(); type !== TagType.End; type = buffer.readInt8()) {
    const name = readUTF8(buffer)
    assertTagType(type)
    // Names come from the data: one like "constructor" must not find an inherited property.
    const expected: Schema | undefined = Object.hasOwn(fields, name) ? fields[name] : undefined
    // A plain type number must match exactly: if 3 is expected and 1 is found, the field is left
    // out.
    const isWanted = expected !== undefined && (typeof expected !== 'number' || expected === type)
    // Unwanted values are read too, as no length is given by which to skip them, and the next type
    // number stands right behind.
    const value = coders[type](buffer, context.fork(isWanted ? expected : type))
    if (isWanted) Object.assign(record, { [name]: value })
  }
  return record
}

/**
 * If a name occurs twice, the later value replaces the earlier one.
 */
function readPlainCompound(buffer: ByteBuffer, context: ReadContext): object {
  const record: Record<string, unknown> = {}
  for (let type = buffer.readInt8(); type !== TagType.End; type = buffer.readInt8()) {
    const name = readUTF8(buffer)
    assertTagType(type)
    record[name] = coders[type](buffer, context.fork(type))
  }
  return record
}

function readTagType(buffer: ByteBuffer): TagType {
  const type = buffer.readInt8()
  assertTagType(type)
  return type
}

/**
 * Reading cannot go on after an unknown type, as the length of its value is unknown too.
 */
function assertTagType(type: number): asserts type is TagType {
  if (!isTagType(type)) throw new Error(`Unknown type ${type}`)
}
