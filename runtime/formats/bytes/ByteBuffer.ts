import { calculateVarint32, calculateVarint64, zigZagDecode32, zigZagDecode64, zigZagEncode32, zigZagEncode64 } from './varints.ts'

type ByteSource = ByteBuffer | ArrayBuffer | Uint8Array | number[]

/** A number of variable length that was read at a given position, and its length in bytes. */
interface VarintAt<Value> {
  value: Value
  length: number
}

const DEFAULT_CAPACITY = 16
const EMPTY = new ArrayBuffer(0)

/**
 * A buffer that grows when it is written to. Its window reaches from `offset`, the current position, to `limit`. Methods without a
 * position work at `offset` and move it. Reading can go beyond `limit` up to the capacity, and writing without an end.
 */
export class ByteBuffer {
  static readonly VERSION = '0.0.1'
  static readonly LITTLE_ENDIAN = true
  static readonly BIG_ENDIAN = false
  static readonly DEFAULT_CAPACITY = DEFAULT_CAPACITY
  static readonly DEFAULT_ENDIAN = ByteBuffer.BIG_ENDIAN
  static readonly DEFAULT_NOASSERT = false

  offset = 0
  limit: number
  /** Position in this buffer to which `reset` returns; -1 if there is none. */
  markedOffset = -1
  littleEndian: boolean
  /** Whether the methods of this buffer do not check their arguments. */
  noAssert: boolean

  #bytes!: Uint8Array<ArrayBuffer>
  #view!: DataView<ArrayBuffer>

  // Other names of the same methods. They are added at the end of this file.
  declare readByte: ByteBuffer['readInt8']
  declare readUInt8: ByteBuffer['readUint8']
  declare readShort: ByteBuffer['readInt16']
  declare readUInt16: ByteBuffer['readUint16']
  declare readInt: ByteBuffer['readInt32']
  declare readUInt32: ByteBuffer['readUint32']
  declare readLong: ByteBuffer['readInt64']
  declare readUInt64: ByteBuffer['readUint64']
  declare readFloat: ByteBuffer['readFloat32']
  declare readDouble: ByteBuffer['readFloat64']
  declare writeByte: ByteBuffer['writeInt8']
  declare writeUInt8: ByteBuffer['writeUint8']
  declare writeShort: ByteBuffer['writeInt16']
  declare writeUInt16: ByteBuffer['writeUint16']
  declare writeInt: ByteBuffer['writeInt32']
  declare writeUInt32: ByteBuffer['writeUint32']
  declare writeLong: ByteBuffer['writeInt64']
  declare writeUInt64: ByteBuffer['writeUint64']
  declare writeFloat: ByteBuffer['writeFloat32']
  declare writeDouble: ByteBuffer['writeFloat64']
  declare writeBytes: ByteBuffer['append']
  declare toArrayBuffer: ByteBuffer['toBuffer']

  constructor(capacity = DEFAULT_CAPACITY, littleEndian: boolean = ByteBuffer.DEFAULT_ENDIAN, noAssert: boolean = ByteBuffer.DEFAULT_NOASSERT) {
    const size = noAssert ? capacity : capacity | 0
    if (size < 0) throw new RangeError('Illegal capacity')
    this.buffer = size === 0 ? EMPTY : new ArrayBuffer(size)
    this.limit = size
    this.littleEndian = !!littleEndian
    this.noAssert = !!noAssert
  }

  static allocate(capacity?: number, littleEndian?: boolean, noAssert?: boolean): ByteBuffer {
    return new ByteBuffer(capacity, littleEndian, noAssert)
  }

  /** Creates a buffer on the bytes of the source. Only an array is copied. */
  static wrap(source: ByteSource, littleEndian?: boolean, noAssert?: boolean): ByteBuffer {
    if (source instanceof ByteBuffer) {
      const clone = source.clone()
      clone.markedOffset = -1
      return clone
    }
    const bytes = toBytes(source)
    const result = new ByteBuffer(0, littleEndian, noAssert)
    if (bytes.length === 0) return result
    result.buffer = bytes.buffer
    return result.#setWindow(bytes.byteOffset, bytes.byteOffset + bytes.length)
  }

  /** Creates a buffer with the windows of all sources. */
  static concat(sources: ByteSource[], littleEndian?: boolean, noAssert?: boolean): ByteBuffer {
    const parts = sources.map((source) => (source instanceof ByteBuffer ? source : ByteBuffer.wrap(source)).#window)
    const result = new ByteBuffer(
      parts.reduce((size, part) => size + part.length, 0),
      littleEndian,
      noAssert,
    )
    let end = 0
    for (const part of parts) {
      result.#bytes.set(part, end)
      end += part.length
    }
    return result
  }

  /** The memory of this buffer, which other buffers may share. Replaced when the buffer grows. */
  get buffer(): ArrayBuffer {
    return this.#bytes.buffer
  }

  set buffer(buffer: ArrayBuffer) {
    this.#bytes = new Uint8Array(buffer)
    this.#view = new DataView(buffer)
  }

  readInt8(position?: number): number {
    return this.#pass(1, position, this.#view.getInt8(this.#check(position, 1)))
  }

  readUint8(position?: number): number {
    return this.#pass(1, position, this.#view.getUint8(this.#check(position, 1)))
  }

  readInt16(position?: number): number {
    return this.#pass(2, position, this.#view.getInt16(this.#check(position, 2), this.littleEndian))
  }

  readUint16(position?: number): number {
    return this.#pass(2, position, this.#view.getUint16(this.#check(position, 2), this.littleEndian))
  }

  readInt32(position?: number): number {
    return this.#pass(4, position, this.#view.getInt32(this.#check(position, 4), this.littleEndian))
  }

  readUint32(position?: number): number {
    return this.#pass(4, position, this.#view.getUint32(this.#check(position, 4), this.littleEndian))
  }

  readInt64(position?: number): bigint {
    return this.#pass(8, position, this.#view.getBigInt64(this.#check(position, 8), this.littleEndian))
  }

  readUint64(position?: number): bigint {
    return this.#pass(8, position, this.#view.getBigUint64(this.#check(position, 8), this.littleEndian))
  }

  readFloat32(position?: number): number {
    return this.#pass(4, position, this.#view.getFloat32(this.#check(position, 4), this.littleEndian))
  }

  readFloat64(position?: number): number {
    return this.#pass(8, position, this.#view.getFloat64(this.#check(position, 8), this.littleEndian))
  }

  writeInt8(value: number, position?: number): this {
    this.#checkInteger(value)
    const start = this.#makeRoom(1, position)
    this.#view.setInt8(start, value)
    return this
  }

  writeUint8(value: number, position?: number): this {
    return this.writeInt8(value, position)
  }

  writeInt16(value: number, position?: number): this {
    this.#checkInteger(value)
    const start = this.#makeRoom(2, position)
    this.#view.setInt16(start, value, this.littleEndian)
    return this
  }

  writeUint16(value: number, position?: number): this {
    return this.writeInt16(value, position)
  }

  writeInt32(value: number, position?: number): this {
    this.#checkInteger(value)
    const start = this.#makeRoom(4, position)
    this.#view.setInt32(start, value, this.littleEndian)
    return this
  }

  writeUint32(value: number, position?: number): this {
    return this.writeInt32(value, position)
  }

  writeInt64(value: bigint | number, position?: number): this {
    const whole = BigInt(value)
    const start = this.#makeRoom(8, position)
    this.#view.setBigInt64(start, whole, this.littleEndian)
    return this
  }

  writeUint64(value: bigint | number, position?: number): this {
    return this.writeInt64(value, position)
  }

  writeFloat32(value: number, position?: number): this {
    this.#checkNumber(value)
    const start = this.#makeRoom(4, position)
    this.#view.setFloat32(start, value, this.littleEndian)
    return this
  }

  writeFloat64(value: number, position?: number): this {
    this.#checkNumber(value)
    const start = this.#makeRoom(8, position)
    this.#view.setFloat64(start, value, this.littleEndian)
    return this
  }

  /**
   * Writes a 32-bit number in 1 to 5 bytes.
   * @returns the number of written bytes if a position is given
   */
  writeVarint32(value: number): this
  writeVarint32(value: number, position: number): number
  writeVarint32(value: number, position?: number): this | number
  writeVarint32(value: number, position?: number) {
    this.#checkInteger(value)
    const size = calculateVarint32(value)
    let index = this.#makeRoom(size, position)
    let rest = value >>> 0
    for (; rest > 0x7f; rest >>>= 7) this.#bytes[index++] = rest | 0x80
    this.#bytes[index] = rest
    return position === undefined ? this : size
  }

  /** Reads a 32-bit number. Throws an error with the property `truncated` if the window ends within the number. */
  readVarint32(): number
  readVarint32(position: number): VarintAt<number>
  readVarint32(position?: number): number | VarintAt<number>
  readVarint32(position?: number) {
    const start = this.#check(position, 1)
    let value = 0
    let length = 0
    let byte
    do {
      if (!this.noAssert && start + length >= this.limit) throw Object.assign(new Error('Truncated'), { truncated: true })
      byte = this.#view.getUint8(start + length)
      if (length < 5) value |= (byte & 0x7f) << (7 * length)
      length++
    } while (byte & 0x80)
    return position === undefined ? this.#pass(length, position, value) : { value, length }
  }

  writeVarint32ZigZag(value: number): this
  writeVarint32ZigZag(value: number, position: number): number
  writeVarint32ZigZag(value: number, position?: number) {
    return this.writeVarint32(zigZagEncode32(value), position)
  }

  readVarint32ZigZag(): number
  readVarint32ZigZag(position: number): VarintAt<number>
  readVarint32ZigZag(position?: number) {
    const read = this.readVarint32(position)
    return typeof read === 'number' ? zigZagDecode32(read) : { ...read, value: zigZagDecode32(read.value) }
  }

  /**
   * Writes a 64-bit number in 1 to 10 bytes.
   * @returns the number of written bytes if a position is given
   */
  writeVarint64(value: bigint | number): this
  writeVarint64(value: bigint | number, position: number): number
  writeVarint64(value: bigint | number, position?: number): this | number
  writeVarint64(value: bigint | number, position?: number) {
    let rest = BigInt.asUintN(64, BigInt(value))
    const size = calculateVarint64(rest)
    let index = this.#makeRoom(size, position)
    for (; rest > 0x7fn; rest >>= 7n) this.#bytes[index++] = Number(rest & 0x7fn) | 0x80
    this.#bytes[index] = Number(rest)
    return position === undefined ? this : size
  }

  readVarint64(): bigint
  readVarint64(position: number): VarintAt<bigint>
  readVarint64(position?: number): bigint | VarintAt<bigint>
  readVarint64(position?: number) {
    const start = this.#check(position, 1)
    let bits = 0n
    let length = 0
    let byte
    do {
      if (length === 10) throw new Error('Buffer overrun')
      byte = this.#view.getUint8(start + length)
      bits |= BigInt(byte & 0x7f) << BigInt(7 * length)
      length++
    } while (byte & 0x80)
    const value = BigInt.asIntN(64, bits)
    return position === undefined ? this.#pass(length, position, value) : { value, length }
  }

  writeVarint64ZigZag(value: bigint | number): this
  writeVarint64ZigZag(value: bigint | number, position: number): number
  writeVarint64ZigZag(value: bigint | number, position?: number) {
    return this.writeVarint64(zigZagEncode64(value), position)
  }

  readVarint64ZigZag(): bigint
  readVarint64ZigZag(position: number): VarintAt<bigint>
  readVarint64ZigZag(position?: number) {
    const read = this.readVarint64(position)
    return typeof read === 'bigint' ? zigZagDecode64(read) : { ...read, value: zigZagDecode64(read.value) }
  }

  /** Writes the window of the source, and moves the source's `offset` behind it. */
  append(source: ByteSource, position?: number): this {
    this.#check(position, 0)
    const from = source instanceof ByteBuffer ? source : ByteBuffer.wrap(source)
    const length = from.remaining()
    if (length <= 0) return this
    const bytes = from.#window
    const start = this.#makeRoom(length, position)
    this.#bytes.set(bytes, start)
    from.offset += length
    return this
  }

  appendTo(target: ByteBuffer, position?: number): this {
    target.append(this, position)
    return this
  }

  /** Writes the window of the source so that it ends at the position. If there is too little room before it, the buffer grows. */
  prepend(source: ByteSource, position?: number): this {
    let end = this.#check(position, 0)
    const from = source instanceof ByteBuffer ? source : ByteBuffer.wrap(source)
    const length = from.remaining()
    if (length <= 0) return this
    const bytes = from.#window
    from.offset = from.limit

    const missing = length - end
    if (missing > 0) {
      const old = this.#bytes
      this.buffer = new ArrayBuffer(old.length + missing)
      this.#bytes.set(old.subarray(end), length)
      this.offset += missing
      this.limit += missing
      if (this.markedOffset >= 0) this.markedOffset += missing
      end = length
    }
    this.#bytes.set(bytes, end - length)
    if (position === undefined) this.offset -= length
    return this
  }

  prependTo(target: ByteBuffer, position?: number): this {
    target.prepend(this, position)
    return this
  }

  /** Returns the next bytes as a buffer that shares the memory. */
  readBytes(length: number, position?: number): ByteBuffer {
    const start = this.#check(position, length)
    return this.#pass(length, position, this.slice(start, start + length))
  }

  copy(begin?: number, end?: number): ByteBuffer {
    const [from, to] = this.#checkRange(begin, end)
    const result = new ByteBuffer(0, this.littleEndian, this.noAssert)
    if (from === to) return result
    result.buffer = this.buffer.slice(from, to)
    return result.#setWindow(0, to - from)
  }

  copyTo(target: ByteBuffer, targetOffset?: number, sourceOffset?: number, sourceLimit?: number): this {
    if (!this.noAssert && !(target instanceof ByteBuffer)) throw new TypeError('Illegal target: Not a ByteBuffer')
    const to = targetOffset === undefined ? target.offset : targetOffset | 0
    const begin = sourceOffset === undefined ? this.offset : sourceOffset | 0
    const end = sourceLimit === undefined ? this.limit : sourceLimit | 0
    if (to < 0 || to > target.capacity()) throw new RangeError(`Illegal target range: 0 <= ${to} <= ${target.capacity()}`)
    if (begin < 0 || end > this.capacity()) throw new RangeError(`Illegal source range: 0 <= ${begin} <= ${this.capacity()}`)

    const length = end - begin
    if (length === 0) return this
    const bytes = this.#bytes.subarray(begin, end)
    target.ensureCapacity(to + length)
    target.#bytes.set(bytes, to)
    if (sourceOffset === undefined) this.offset += length
    if (targetOffset === undefined) target.offset += length
    return this
  }

  /**
   * Fills a part of the buffer.
   * @param value a byte, or a text whose first character is used
   */
  fill(value: number | string, begin?: number, end?: number): this {
    const byte = typeof value === 'string' && value ? value.charCodeAt(0) : (value as number)
    this.#checkInteger(byte)
    const [from, to] = this.#checkRange(begin, end)
    if (from >= to) return this
    this.#bytes.fill(byte, from, to)
    if (begin === undefined) this.offset = to
    return this
  }

  /** Prepares written bytes for reading: they become the window. */
  flip(): this {
    return this.#setWindow(0, this.offset)
  }

  mark(position?: number): this {
    this.markedOffset = this.#check(position, 0)
    return this
  }

  reset(): this {
    this.offset = Math.max(0, this.markedOffset)
    this.markedOffset = -1
    return this
  }

  /** Makes the whole memory the window. Its bytes stay as they are. */
  clear(): this {
    this.markedOffset = -1
    return this.#setWindow(0, this.capacity())
  }

  skip(length: number): this {
    if (!this.noAssert) {
      if (!Number.isInteger(length)) throw new TypeError(`Illegal length: ${length} (not an integer)`)
      length |= 0
      const offset = this.offset + length
      if (offset < 0 || offset > this.capacity()) {
        throw new RangeError(`Illegal length: 0 <= ${this.offset} + ${length} <= ${this.capacity()}`)
      }
    }
    this.offset += length
    return this
  }

  /** Length of the window, in bytes. */
  remaining(): number {
    return this.limit - this.offset
  }

  capacity(): number {
    return this.#bytes.length
  }

  /** Returns a buffer that shares the memory, but has its own window. */
  slice(begin?: number, end?: number): ByteBuffer {
    const [from, to] = this.#checkRange(begin, end)
    return this.clone().#setWindow(from, to)
  }

  /** @param copy whether the clone gets its own memory, in place of sharing this buffer's */
  clone(copy = false): ByteBuffer {
    const clone = new ByteBuffer(0, this.littleEndian, this.noAssert)
    clone.buffer = copy ? this.buffer.slice(0) : this.buffer
    clone.markedOffset = this.markedOffset
    return clone.#setWindow(this.offset, this.limit)
  }

  /** Keeps only these bytes of the buffer, and frees the memory of the others. */
  compact(begin?: number, end?: number): this {
    const [from, to] = this.#checkRange(begin, end)
    if (from === 0 && to === this.capacity()) return this
    this.buffer = from === to ? EMPTY : this.buffer.slice(from, to)
    if (this.markedOffset >= 0) this.markedOffset -= from
    return this.#setWindow(0, to - from)
  }

  /** Grows to exactly this capacity. Never shrinks. */
  resize(capacity: number): this {
    if (!this.noAssert) {
      if (!Number.isInteger(capacity)) throw new TypeError(`Illegal capacity: ${capacity} (not an integer)`)
      capacity |= 0
      if (capacity < 0) throw new RangeError(`Illegal capacity: 0 <= ${capacity}`)
    }
    if (capacity <= this.capacity()) return this
    const old = this.#bytes
    this.buffer = new ArrayBuffer(capacity)
    this.#bytes.set(old)
    return this
  }

  /** Makes room for so many bytes. Grows at least to twice the size, so that it seldom has to. */
  ensureCapacity(capacity: number): this {
    return capacity > this.capacity() ? this.resize(Math.max(2 * this.capacity(), capacity)) : this
  }

  reverse(begin?: number, end?: number): this {
    this.#bytes.subarray(...this.#checkRange(begin, end)).reverse()
    return this
  }

  order(littleEndian: boolean): this {
    if (!this.noAssert && typeof littleEndian !== 'boolean') throw new TypeError('Illegal littleEndian: Not a boolean')
    this.littleEndian = !!littleEndian
    return this
  }

  LE(littleEndian = true): this {
    this.littleEndian = !!littleEndian
    return this
  }

  BE(bigEndian = true): this {
    this.littleEndian = !bigEndian
    return this
  }

  assert(flag = true): this {
    this.noAssert = !flag
    return this
  }

  /** Returns the bytes of the window: the memory itself if the window covers all of it, otherwise a copy. */
  toBuffer(forceCopy = false): ArrayBuffer {
    const { offset, limit } = this
    if (!this.noAssert) {
      if (!Number.isInteger(offset)) throw new TypeError('Illegal offset: Not an integer')
      if (!Number.isInteger(limit)) throw new TypeError('Illegal limit: Not an integer')
      if (offset < 0 || offset > limit || limit > this.capacity()) {
        throw new RangeError(`Illegal range: 0 <= ${offset} <= ${limit} <= ${this.capacity()}`)
      }
    }
    if (!forceCopy && offset === 0 && limit === this.capacity()) return this.buffer
    return offset === limit ? EMPTY : this.buffer.slice(offset, limit)
  }

  get #window(): Uint8Array<ArrayBuffer> {
    return this.#bytes.subarray(this.offset, Math.max(this.offset, this.limit))
  }

  #setWindow(offset: number, limit: number): this {
    this.offset = offset
    this.limit = limit
    return this
  }

  /** Returns where an operation on `length` bytes begins. Throws if the buffer is too short for it. */
  #check(position: number | undefined, length: number): number {
    const start = position ?? this.offset
    if (this.noAssert) return start
    if (!Number.isInteger(start)) throw new TypeError(`Illegal offset: ${start} (not an integer)`)
    const unsigned = start >>> 0
    if (unsigned + length > this.capacity()) {
      throw new RangeError(`Illegal offset: 0 <= ${unsigned} (+${length}) <= ${this.capacity()}`)
    }
    return unsigned
  }

  /** Returns the value. Moves `offset` by `length` bytes if no position is given. */
  #pass<Value>(length: number, position: number | undefined, value: Value): Value {
    if (position === undefined) this.offset += length
    return value
  }

  /** Makes room for `length` bytes, and returns where they begin. Moves `offset` if no position is given. */
  #makeRoom(length: number, position: number | undefined): number {
    const start = this.#check(position, 0)
    this.ensureCapacity(start + length)
    return this.#pass(length, position, start)
  }

  #checkRange(begin = this.offset, end = this.limit): [begin: number, end: number] {
    if (this.noAssert) return [begin, end]
    if (!Number.isInteger(begin)) throw new TypeError('Illegal begin: Not an integer')
    if (!Number.isInteger(end)) throw new TypeError('Illegal end: Not an integer')
    const [from, to] = [begin >>> 0, end >>> 0]
    if (from > to || to > this.capacity()) throw new RangeError(`Illegal range: 0 <= ${from} <= ${to} <= ${this.capacity()}`)
    return [from, to]
  }

  #checkInteger(value: unknown) {
    if (!this.noAssert && !Number.isInteger(value)) throw new TypeError(`Illegal value: ${value} (not an integer)`)
  }

  #checkNumber(value: unknown) {
    if (!this.noAssert && typeof value !== 'number') throw new TypeError(`Illegal value: ${value} (not a number)`)
  }
}

function toBytes(source: ArrayBuffer | Uint8Array | number[]): Uint8Array<ArrayBuffer> {
  if (source instanceof Uint8Array) return source as Uint8Array<ArrayBuffer>
  if (source instanceof ArrayBuffer || Array.isArray(source)) return new Uint8Array(source as ArrayBuffer)
  throw new TypeError('Illegal buffer')
}

const OTHER_NAMES = {
  Int8: 'Byte',
  Uint8: 'UInt8',
  Int16: 'Short',
  Uint16: 'UInt16',
  Int32: 'Int',
  Uint32: 'UInt32',
  Int64: 'Long',
  Uint64: 'UInt64',
  Float32: 'Float',
  Float64: 'Double',
}

function addName(name: string, existing: string) {
  Object.defineProperty(ByteBuffer.prototype, name, Object.getOwnPropertyDescriptor(ByteBuffer.prototype, existing)!)
}

for (const [type, other] of Object.entries(OTHER_NAMES)) {
  addName(`read${other}`, `read${type}`)
  addName(`write${other}`, `write${type}`)
}
addName('writeBytes', 'append')
addName('toArrayBuffer', 'toBuffer')
