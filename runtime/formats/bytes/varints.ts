// A varint has 7 bits of the number in each byte, the lowest first. All bytes but the last have their highest bit set. Zig-zag
// encoding moves the sign into the lowest bit, so that small negative numbers stay short.

/** Length of a 32-bit number as a varint, in bytes. */
export function calculateVarint32(value: number): number {
  const bits = 32 - Math.clz32(value)
  return Math.max(1, Math.ceil(bits / 7))
}

/** Length of a 64-bit number as a varint, in bytes. */
export function calculateVarint64(value: bigint | number): number {
  let rest = BigInt.asUintN(64, BigInt(value)) >> 7n
  let size = 1
  for (; rest > 0n; rest >>= 7n) size++
  return size
}

export const zigZagEncode32 = (value: number): number => ((value << 1) ^ (value >> 31)) >>> 0

export const zigZagDecode32 = (value: number): number => (value >>> 1) ^ -(value & 1)

export function zigZagEncode64(value: bigint | number): bigint {
  const signed = BigInt.asIntN(64, BigInt(value))
  return BigInt.asUintN(64, (signed << 1n) ^ (signed >> 63n))
}

export function zigZagDecode64(value: bigint | number): bigint {
  const unsigned = BigInt.asUintN(64, BigInt(value))
  return BigInt.asIntN(64, (unsigned >> 1n) ^ -(unsigned & 1n))
}
