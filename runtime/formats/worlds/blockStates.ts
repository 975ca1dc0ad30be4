/** Number of blocks in a section of a chunk: 16 by 16 by 16. */
export const SECTION_SIZE = 4096

/**
 * How a section's palette indexes are packed into 64-bit words: one after the other, even across two words ("pre116"), or only as
 * many as fit into each word ("post116", since version 1.16 of the game).
 */
type BlockStatePacking = 'pre116' | 'post116'

export function findVersion(states: readonly bigint[], bitLength: number): BlockStatePacking {
  return states.length > (SECTION_SIZE * bitLength) / 64 ? 'post116' : 'pre116'
}

const getMask = (bitLength: number) => (1n << BigInt(bitLength)) - 1n
/** Makes a signed word unsigned. Its sign would otherwise be copied when it is shifted to the right. */
const asWord = (state: bigint) => BigInt.asUintN(64, state)

export function seekPre116(states: readonly bigint[], bitLength: number, index: number): number {
  const start = index * bitLength
  const first = Math.floor(start / 64)
  const last = Math.floor((start + bitLength - 1) / 64)
  const shift = BigInt(start % 64)
  let bits = asWord(states[first]) >> shift
  if (last !== first) bits |= asWord(states[last]) << (64n - shift)
  return Number(bits & getMask(bitLength))
}

export function seekPost116(states: readonly bigint[], bitLength: number, index: number): number {
  const perWord = Math.floor(64 / bitLength)
  const shift = BigInt((index % perWord) * bitLength)
  return Number((asWord(states[Math.floor(index / perWord)]) >> shift) & getMask(bitLength))
}

export const createBitVectorPre116 = (states: readonly bigint[], bitLength: number): number[] =>
  Array.from({ length: SECTION_SIZE }, (_, index) => seekPre116(states, bitLength, index))

export const createBitVectorPost116 = (states: readonly bigint[], bitLength: number): number[] =>
  Array.from({ length: SECTION_SIZE }, (_, index) => seekPost116(states, bitLength, index))

/** Returns the number of a block from before version 1.13 of the game: its type, and 4 bits for its variant. */
export function seekLegacy(Blocks: readonly number[], Data: readonly number[], Add: readonly number[] | undefined, index: number): number {
  const extension = Add ? getNibble(Add, index) : 0
  return extension * 4096 + (Blocks[index] & 0xff) * 16 + getNibble(Data, index)
}

function getNibble(bytes: readonly number[], index: number): number {
  const byte = bytes[index >> 1]
  return index % 2 === 0 ? byte & 0xf : (byte >> 4) & 0xf
}
