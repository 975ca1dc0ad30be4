/*
 * Translates the values of packet fields to bytes and back. Nothing in the bytes marks a field's
 * type, so fields have to be read in the order and with the types with which they were written.
 */
import type { ByteBuffer } from '../bytes/ByteBuffer.ts'

export interface FieldType<Value> {
  encode(buffer: ByteBuffer, value: Value): void
  decode(buffer: ByteBuffer): Value
}

export const VarInt: FieldType<number> = {
  encode: (buffer, value) => void buffer.writeVarint32(value),
  decode: (buffer) => buffer.readVarint32(),
}

export const Short: FieldType<number> = {
  encode: (buffer, value) => void buffer.writeInt16(value),
  decode: (buffer) => buffer.readInt16(),
}

export const Long: FieldType<bigint> = {
  encode: (buffer, value) => void buffer.writeInt64(value),
  decode: (buffer) => buffer.readInt64(),
}

/**
 * Hides the global `String` within this module; `Json` builds on this one.
 */
export const String: FieldType<string> = {
  encode(buffer, value) {
    const bytes = Buffer.from(value)
    // The length counts bytes, not characters: `Wörld` has 5 characters but 6 bytes.
    buffer.writeVarint32(bytes.length).append(bytes)
  },
  decode(buffer) {
    const length = buffer.readVarint32()
    return Buffer.from(buffer.readBytes(length).toBuffer()).toString()
  },
}

export const Json: FieldType<unknown> = {
  encode: (buffer, value) => String.encode(buffer, JSON.stringify(value)),
  decode: (buffer) => JSON.parse(String.decode(buffer)),
}
