import { Buffer } from 'node:buffer'
import { CLASS, DOUBLE, DYNAMIC, FIELD, FLOAT, HANDLE, IMETH, INDY, INT, LONG, METH, MTYPE, NAME_TYPE, STR, UTF8 } from './constants.ts'
import { intBitsToFloat, longBitsToDouble } from './floatBits.ts'
import { Handle } from './Handle.ts'
import { Type } from './Type.ts'

/** A constant; undefined if it is computed at runtime. */
export type Constant = number | bigint | string | Type | Handle | undefined

/** The bytes of a class file, and its constants, which all other parts refer to by index. */
export class ConstantPool {
  readonly buf: Buffer
  /** Offset of each constant's content, after its tag; 0 for an index without a constant. */
  protected readonly items: number[]
  /** Decoded texts, by index. */
  readonly #strings: string[]
  readonly #maxStringLength: number
  /** Offset of the class file in `buf`. */
  protected readonly start: number
  /** Offset of the class's access flags, which follow the constants. */
  protected readonly header: number

  /** The bytes are not copied, so they must not change. */
  constructor(bytes: Uint8Array, offset = 0, _length = bytes.length) {
    this.buf = Buffer.isBuffer(bytes) ? bytes : Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
    this.start = offset
    const { buf } = this
    const count = this.readUnsignedShort(offset + 8)
    const items = new Array<number>(count)
    items[0] = 0
    let longest = 0
    let position = offset + 10
    for (let index = 1; index < count; index++) {
      items[index] = position + 1
      switch (buf[position]) {
        case FIELD:
        case METH:
        case IMETH:
        case INT:
        case FLOAT:
        case NAME_TYPE:
        case DYNAMIC:
        case INDY:
          position += 5
          break
        case LONG:
        case DOUBLE:
          position += 9
          // Longs and doubles take two indexes of the constant pool.
          items[++index] = 0
          break
        case UTF8: {
          const size = 3 + ((buf[position + 1] << 8) | buf[position + 2])
          if (size > longest) longest = size
          position += size
          break
        }
        case HANDLE:
          position += 4
          break
        default:
          position += 3
      }
    }
    // One check after the loop, in place of one per constant: reading a class spends most of its time in this loop.
    this.#check(offset, position - offset)
    this.items = items
    this.#strings = new Array(count)
    this.#maxStringLength = longest
    this.header = position
  }

  readByte(offset: number): number {
    this.#check(offset, 1)
    return this.buf[offset]
  }

  readUnsignedShort(offset: number): number {
    this.#check(offset, 2)
    return (this.buf[offset] << 8) | this.buf[offset + 1]
  }

  readShort(offset: number): number {
    return (this.readUnsignedShort(offset) << 16) >> 16
  }

  readInt(offset: number): number {
    this.#check(offset, 4)
    const { buf } = this
    return (buf[offset] << 24) | (buf[offset + 1] << 16) | (buf[offset + 2] << 8) | buf[offset + 3]
  }

  readLong(offset: number): bigint {
    this.#check(offset, 8)
    return this.buf.readBigInt64BE(offset)
  }

  /** The text whose index is at this offset; empty for the index 0. `buffer` must have room for the longest text. */
  readUTF8(offset: number, buffer: Uint16Array): string {
    const index = offset === 0 ? 0 : this.readUnsignedShort(offset)
    if (index === 0) return ''
    return (this.#strings[index] ??= this.#decodeItem(index, buffer))
  }

  /** The internal name of the class whose index is at this offset; empty for the index 0. */
  readClass(offset: number, buffer: Uint16Array): string {
    const index = this.readUnsignedShort(offset)
    return index === 0 ? '' : this.readUTF8(this.offsetOf(index), buffer)
  }

  readConst(index: number, buffer: Uint16Array): Constant {
    const offset = this.offsetOf(index)
    switch (this.buf[offset - 1]) {
      case INT:
        return this.readInt(offset)
      case FLOAT:
        return intBitsToFloat(this.readInt(offset))
      case LONG:
        return this.readLong(offset)
      case DOUBLE:
        return longBitsToDouble(this.readLong(offset))
      case CLASS:
        return Type.getObjectType(this.readUTF8(offset, buffer))
      case STR:
        return this.readUTF8(offset, buffer)
      case MTYPE:
        return Type.getMethodType(this.readUTF8(offset, buffer))
      case DYNAMIC:
        return undefined
      default:
        return this.#readHandle(offset, buffer)
    }
  }

  getItemCount(): number {
    return this.items.length
  }

  getItem(index: number): number {
    return this.items[index]
  }

  getMaxStringLength(): number {
    return this.#maxStringLength
  }

  /** Offset of a constant's content. Throws if there is no such constant. */
  protected offsetOf(index: number): number {
    const offset = this.items[index]
    if (!offset) throw new Error(`The class file is damaged: it has no constant #${index}.`)
    return offset
  }

  /** Offset after the attribute that starts here. */
  protected endOfAttribute(offset: number): number {
    const length = this.readInt(offset + 2)
    const end = offset + 6 + length
    if (length < 0 || end > this.buf.length) throw new Error('The class file is damaged: an attribute is cut off.')
    return end
  }

  /** Offset of the name of a field or method that the code refers to. The name is followed by the descriptor. */
  protected nameAndTypeOf(member: number): number {
    return this.offsetOf(this.readUnsignedShort(member + 2))
  }

  protected isInterfaceMember(member: number): boolean {
    return this.buf[member - 1] === IMETH
  }

  /** Decodes Java's modified UTF-8, also if damaged. Characters beyond 16 bits are two surrogates of three bytes each. */
  protected readUTF(offset: number, length: number, buffer: Uint16Array): string {
    this.#check(offset, length)
    const { buf } = this
    const end = offset + length
    let position = offset
    while (position < end && buf[position] < 0x80) position++
    // Nearly all texts are plain ASCII.
    if (position === end) return buf.toString('latin1', offset, end)

    let count = 0
    let bits = 0
    let missingBytes = 0
    for (position = offset; position < end; position++) {
      const byte = buf[position]
      if (missingBytes > 0) {
        bits = (bits << 6) | (byte & 0x3f)
        if (--missingBytes === 0) buffer[count++] = bits
      } else if (byte < 0x80) {
        buffer[count++] = byte
      } else if (byte >= 0xc0 && byte < 0xe0) {
        bits = byte & 0x1f
        missingBytes = 1
      } else {
        bits = byte & 0x0f
        missingBytes = 2
      }
    }
    return toText(buffer, count)
  }

  #decodeItem(index: number, buffer: Uint16Array): string {
    const offset = this.offsetOf(index)
    return this.readUTF(offset + 2, this.readUnsignedShort(offset), buffer)
  }

  #readHandle(offset: number, buffer: Uint16Array): Handle {
    const member = this.offsetOf(this.readUnsignedShort(offset + 1))
    const nameAndType = this.nameAndTypeOf(member)
    return new Handle(
      this.readByte(offset),
      this.readClass(member, buffer),
      this.readUTF8(nameAndType, buffer),
      this.readUTF8(nameAndType + 2, buffer),
      this.isInterfaceMember(member),
    )
  }

  #check(offset: number, size: number): void {
    if (!(offset >= 0 && offset + size <= this.buf.length)) {
      throw new Error(`The class file is damaged: it has ${this.buf.length} bytes, but refers to byte ${offset + size - 1}.`)
    }
  }
}

/** Converts in parts, since the number of a call's arguments is limited. */
function toText(units: Uint16Array, length: number): string {
  let text = ''
  for (let start = 0; start < length; start += 4096) {
    text += String.fromCharCode(...units.subarray(start, Math.min(start + 4096, length)))
  }
  return text
}
