/*
 * Checks reading, writing, growing and cutting of a byte buffer whose window runs from `offset` to
 * `limit` within a larger capacity. Calls without a position work at `offset` and move it, while
 * those with one leave it alone. After writing, `flip` has to come before reading, since it makes
 * the written bytes the window. Expected bytes are written out, so that errors which cancel out
 * between writing and reading show too.
 */
import { expect, test } from 'vitest'
import { ByteBuffer } from './ByteBuffer.ts'

/**
 * Shows the whole memory, whatever the window is, while `written` shows only the window and flips
 * the buffer for it.
 */
const bytesOf = (buffer: ByteBuffer) => [...new Uint8Array(buffer.buffer)]
const written = (buffer: ByteBuffer) => [...new Uint8Array(buffer.flip().toBuffer())]

test('numbers are read as they were written, in both byte orders, under both names', () => {
  for (const littleEndian of [false, true]) {
    // Starts without any room, so the 50 bytes written below also test growing.
    const buffer = new ByteBuffer(0, littleEndian)
    buffer
      .writeInt8(-2)
      .writeUint8(254)
      .writeShort(-3)
      .writeUint16(65533)
      .writeInt32(-4)
      .writeUInt32(2 ** 32 - 4)
    buffer
      .writeLong(-(2n ** 63n))
      .writeUint64(2n ** 64n - 1n)
      .writeInt64(-5)
      .writeFloat(0.5)
      .writeFloat64(Math.PI)
    buffer.flip()
    expect([buffer.readByte(), buffer.readUint8(), buffer.readInt16(), buffer.readUInt16()]).toEqual([-2, 254, -3, 65533])
    expect([buffer.readInt(), buffer.readUint32()]).toEqual([-4, 2 ** 32 - 4])
    expect([buffer.readInt64(), buffer.readUInt64(), buffer.readLong()]).toEqual([-(2n ** 63n), 2n ** 64n - 1n, -5n])
    expect([buffer.readFloat32(), buffer.readDouble(), buffer.remaining()]).toEqual([0.5, Math.PI, 0])
  }
  expect(written(new ByteBuffer().writeInt32(0x01020304))).toEqual([1, 2, 3, 4])
  expect(written(new ByteBuffer().LE().writeInt32(0x01020304))).toEqual([4, 3, 2, 1])
})

test('writing grows the buffer, at least to the double, and leaves the window', () => {
  const buffer = new ByteBuffer()
  for (let value = 0; value < 20; value++) buffer.writeByte(value)
  // The 17th byte doubles the capacity from 16 to 32, but `limit` stays at 16, even behind
  // `offset`.
  expect(buffer).toMatchObject({ offset: 20, limit: 16 })
  expect(buffer.capacity()).toBe(32)
  // Doubling 16 gives 32, which is too little for 40 bytes, so the capacity becomes exactly what
  // is needed.
  const long = new ByteBuffer().append(new Uint8Array(40))
  expect(long.capacity()).toBe(40)
  expect(new ByteBuffer(0).writeInt16(1).capacity()).toBe(2)
  expect(() => new ByteBuffer(-1)).toThrow('Illegal capacity')
})

test('reads end with the bytes that there are; a failure moves nothing', () => {
  const buffer = new ByteBuffer()
  buffer.limit = 4
  // Fixed-size reads are checked against the capacity of 16, not against `limit`, so position 10
  // can be read.
  expect(buffer.readInt8(10)).toBe(0)
  expect(() => buffer.readInt8(16)).toThrow('Illegal offset: 0 <= 16 (+1) <= 16')
  // The message shows the position as an unsigned 32-bit number, which turns -1 into 4294967295.
  expect(() => buffer.readInt8(-1)).toThrow('Illegal offset: 0 <= 4294967295 (+1) <= 16')
  expect(() => buffer.readInt8(0.5)).toThrow(new TypeError('Illegal offset: 0.5 (not an integer)'))
  expect(() => buffer.writeInt8(0.5)).toThrow(new TypeError('Illegal value: 0.5 (not an integer)'))
  expect(() => buffer.skip(-1)).toThrow('Illegal length: 0 <= 0 + -1 <= 16')
  expect(() => buffer.slice(3, 2)).toThrow('Illegal range: 0 <= 3 <= 2 <= 16')
  const unchecked = new ByteBuffer(2, false, true)
  expect(() => unchecked.readInt32()).toThrow(RangeError)
  // `offset` may only move once a read or write has succeeded.
  expect([buffer.offset, unchecked.offset]).toEqual([0, 0])
})

test('varints take as many bytes as they need', () => {
  const cases32: [number, number[]][] = [
    [0, [0]],
    [127, [0x7f]],
    [128, [0x80, 1]],
    [300, [0xac, 2]],
    [-1, [0xff, 0xff, 0xff, 0xff, 0x0f]],
  ]
  for (const [value, bytes] of cases32) {
    const buffer = new ByteBuffer().writeVarint32(value)
    expect(written(buffer)).toEqual(bytes)
    // Given a position, the read returns the length too and does not move. `written` has already
    // flipped the buffer for both reads.
    expect(buffer.readVarint32(0)).toEqual({ value, length: bytes.length })
    expect(buffer.readVarint32()).toBe(value)
  }
  for (const value of [0n, 127n, 2n ** 31n, 2n ** 63n - 1n, -1n, -(2n ** 63n)]) {
    const buffer = new ByteBuffer().writeVarint64(value).writeVarint64ZigZag(value).flip()
    expect([buffer.readVarint64(), buffer.readVarint64ZigZag(), buffer.remaining()]).toEqual([value, value, 0])
  }
  // A negative number is extended to 64 bits: nine bytes hold 63 of them, and the tenth holds the
  // last.
  expect(written(new ByteBuffer().writeVarint64(-1))).toEqual([...new Array(9).fill(0xff), 1])
  // Zigzag turns n into 2n, or into -2n - 1 if it is negative, so that small negative numbers stay
  // short: -2 becomes 3.
  for (const [value, encoded] of [
    [0, 0],
    [-1, 1],
    [1, 2],
    [-2, 3],
    [2 ** 31 - 1, 2 ** 32 - 2],
    [-(2 ** 31), 2 ** 32 - 1],
  ]) {
    const buffer = new ByteBuffer().writeVarint32ZigZag(value).flip()
    // `readVarint32` returns signed numbers, so `>>> 0` is needed to compare with values from 2 **
    // 31 on.
    expect(buffer.readVarint32(0).value >>> 0).toBe(encoded)
    expect(buffer.readVarint32ZigZag()).toBe(value)
  }
  // With a position, writing returns the number of bytes instead of the buffer.
  expect(new ByteBuffer().writeVarint32(300, 0)).toBe(2)
})

test('a varint that does not end is an error', () => {
  // Both bytes announce another one. Varints end at `limit`, here 2, or the zero behind it would
  // complete the number.
  const cut = new ByteBuffer().writeUint8(0x80).writeUint8(0x80).flip()
  expect(() => cut.readVarint32()).toThrow(expect.objectContaining({ message: 'Truncated', truncated: true }))
  expect(cut.offset).toBe(0)
  // Ten bytes are enough for 64 bits, so a longer varint is refused although more bytes are there.
  expect(() => ByteBuffer.wrap(new Array(12).fill(0xff)).readVarint64()).toThrow('Buffer overrun')
})

test('windows share their bytes until one of them grows or is copied', () => {
  const buffer = ByteBuffer.wrap([1, 2, 3, 4])
  const part = buffer.readBytes(3)
  const copy = buffer.clone(true)
  // `part` begins at the same byte as `buffer`, so the 9 shows up there, but not in the copy.
  part.writeInt8(9)
  expect([buffer.readInt8(0), copy.readInt8(0)]).toEqual([9, 1])
  // Wrapping a view keeps all 64 bytes of its memory and only sets the window to the view's part.
  const view = ByteBuffer.wrap(new Uint8Array(new ArrayBuffer(64), 10, 4))
  expect([view.offset, view.limit, view.capacity()]).toEqual([10, 14, 64])
  // If the window covers everything, `toBuffer` returns the memory itself, not a copy.
  expect(buffer.clear().toBuffer()).toBe(buffer.buffer)
  expect(() => ByteBuffer.wrap('text' as never)).toThrow(new TypeError('Illegal buffer'))
})

test('blocks are joined, put in front, cut out and turned', () => {
  const source = ByteBuffer.wrap([1, 2, 3, 4, 5])
  // Only two bytes are free before `offset`, so five more need three bytes of new room: 10 + 3 =
  // 13. The 10 and 11 are overwritten.
  const buffer = ByteBuffer.wrap([10, 11, 12, 13, 14, 15, 16, 17, 18, 19]).skip(2).prepend(source)
  expect(bytesOf(buffer)).toEqual([1, 2, 3, 4, 5, 12, 13, 14, 15, 16, 17, 18, 19])
  expect([buffer.offset, buffer.limit, source.remaining()]).toEqual([0, 13, 0])

  buffer.mark(2).skip(4).compact(buffer.offset, 10)
  expect([bytesOf(buffer), buffer.offset, buffer.limit]).toEqual([[5, 12, 13, 14, 15, 16], 0, 6])
  // The mark at 2 lay before the part that was kept, from 4 to 10, so `reset` goes to 0.
  expect(buffer.skip(3).reset().offset).toBe(0)
  expect(bytesOf(buffer.reverse(0, 3).fill('a', 4, 5))).toEqual([13, 12, 5, 14, 97, 16])

  const joined = ByteBuffer.concat([buffer, [7], new Uint8Array([8])])
  expect(bytesOf(joined)).toEqual([13, 12, 5, 14, 97, 16, 7, 8])
  const target = new ByteBuffer(2)
  // Copies from position 5 to the end, three bytes, for which the target grows from 2 to 4. As the
  // start is given, `joined` does not move.
  joined.copyTo(target, undefined, 5)
  expect([bytesOf(target), target.offset, joined.offset]).toEqual([[16, 7, 8, 0], 3, 0])
  expect(() => joined.copyTo(target, 9)).toThrow('Illegal target range: 0 <= 9 <= 4')
})
