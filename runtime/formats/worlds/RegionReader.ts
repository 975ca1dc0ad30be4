import { createBitVectorPost116, createBitVectorPre116, findVersion, SECTION_SIZE, seekLegacy, seekPost116, seekPre116 } from './blockStates.ts'

/** A type of block with its properties, in the game's own names. */
type BlockStateRecord = { Name: string; Properties?: Record<string, string> }

/** A part of a chunk, 16 by 16 by 16 blocks, in any of the formats that the game has had. */
interface SectionRecord {
  Y: number
  Blocks?: number[]
  Data?: number[]
  Add?: number[]
  BlockStates?: bigint[]
  Palette?: BlockStateRecord[]
  block_states?: { data?: bigint[]; palette?: BlockStateRecord[] }
}

export interface ChunkRecord {
  /** Contains the whole chunk before version 1.18 of the game. */
  Level?: { Sections?: SectionRecord[]; [name: string]: any }
  sections?: SectionRecord[]
  [name: string]: any
}

type LegacySection = SectionRecord & { Blocks: number[]; Data: number[] }

const isLegacy = (section: SectionRecord): section is LegacySection => 'Blocks' in section

/** Returns the section of a chunk at a height, in units of 16 blocks. Empty sections may be missing. */
function getSection({ Level, sections = Level?.Sections }: ChunkRecord, chunkY: number): SectionRecord | undefined {
  return sections?.find(({ Y }) => Y === chunkY)
}

/** The palette lists the types of blocks in a section, and the block states are each block's packed index in the palette. */
function getSectionInformation(section: SectionRecord) {
  const palette = section.Palette ?? section.block_states?.palette ?? []
  // If all blocks of a section are of one type, it has no indexes.
  const blockStates = (palette.length > 0 && (section.BlockStates ?? section.block_states?.data)) || []
  return { palette, blockStates, bitLength: Math.max(4, Math.ceil(Math.log2(palette.length))) }
}

function getSectionBlockIdArray(section: SectionRecord): number[] {
  const { blockStates, bitLength } = getSectionInformation(section)
  if (blockStates.length === 0) return new Array(SECTION_SIZE).fill(0)
  const unpack = findVersion(blockStates, bitLength) === 'post116' ? createBitVectorPost116 : createBitVectorPre116
  return unpack(blockStates, bitLength)
}

/** Calls the reader for every block of a section: first along x, then z, then y. */
function walkBlockStateId(section: SectionRecord, reader: (x: number, y: number, z: number, id: number) => void) {
  const ids = isLegacy(section) ? undefined : getSectionBlockIdArray(section)
  for (let index = 0; index < SECTION_SIZE; index++) {
    reader(index & 15, (index >> 8) & 15, (index >> 4) & 15, ids ? ids[index] : seekBlockStateId(section, index))
  }
}

/** Palette index of a block; in worlds from before version 1.13, the number of its type. */
function seekBlockStateId(section: SectionRecord, index: number): number {
  if (isLegacy(section)) return seekLegacy(section.Blocks, section.Data, section.Add, index)
  const { blockStates, bitLength } = getSectionInformation(section)
  if (blockStates.length === 0) return 0
  const seek = findVersion(blockStates, bitLength) === 'post116' ? seekPost116 : seekPre116
  return seek(blockStates, bitLength, index)
}

/** Type of a block; undefined in worlds from before version 1.13, whose blocks only have numbers. */
function seekBlockState(section: SectionRecord, index: number): BlockStateRecord | undefined {
  return isLegacy(section) ? undefined : getSectionInformation(section).palette[seekBlockStateId(section, index)]
}

/** Finds blocks in the chunks that `WorldReader` returns. */
export const RegionReader = {
  getSection,
  getSectionInformation,
  getSectionBlockIdArray,
  walkBlockStateId,
  seekBlockStateId,
  seekBlockState,
}
