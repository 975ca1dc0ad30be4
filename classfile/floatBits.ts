const bytes = new DataView(new ArrayBuffer(8))

/** Converts 32 bits to the float that they represent. */
export function intBitsToFloat(bits: number): number {
  bytes.setInt32(0, bits)
  return bytes.getFloat32(0)
}

/** Converts 64 bits to the double that they represent. */
export function longBitsToDouble(bits: bigint): number {
  bytes.setBigInt64(0, bits)
  return bytes.getFloat64(0)
}
