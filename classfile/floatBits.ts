const bytes = new DataView(new ArrayBuffer(8))

/** The float that these 32 bits stand for. */
export function intBitsToFloat(bits: number): number {
  bytes.setInt32(0, bits)
  return bytes.getFloat32(0)
}

/** The double that these 64 bits stand for. */
export function longBitsToDouble(bits: bigint): number {
  bytes.setBigInt64(0, bits)
  return bytes.getFloat64(0)
}
