/**
 * Reads integer bits as floating-point numbers through one shared buffer, big-endian both ways.
 */
const bytes = new DataView(new ArrayBuffer(8))

export function intBitsToFloat(bits: number): number {
  bytes.setInt32(0, bits)
  return bytes.getFloat32(0)
}

export function longBitsToDouble(bits: bigint): number {
  bytes.setBigInt64(0, bits)
  return bytes.getFloat64(0)
}
