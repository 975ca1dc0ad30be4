/*
 * Checks that blocks, entities, settings and players come out of a world's files as they were put
 * in. Prepared worlds from an archive cover the formats of several game versions, while small
 * files built byte by byte in temporary folders cover damaged, missing and moved data. The larger
 * tests change one folder step by step, so their expectations depend on the order of the writes.
 * The last two search nested folders for a world, and the final one compares two durations.
 */
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { ZipFile } from 'yazl'
import { createTestFolder } from '#tests/support/folders'
import { openFileSystem } from '../fileSystem/openFileSystem.ts'
import { TagType } from '../nbt/TagType.ts'
import { findLevelRootDirectory } from './findLevelRootDirectory.ts'
import { readSaveMetadata } from './readSaveMetadata.ts'
import { RegionReader } from './RegionReader.ts'
import { getChunkOffset, WorldReader } from './WorldReader.ts'

// "Java" was written with Java's own streams, like the game's files, and the others by an independent library. Each has one chunk,
// at -1, 33, whose two lowest sections contain the types in `KINDS` in turn.
const WORLDS = join(import.meta.dirname, '../testData/worlds.zip')

const COLOURS = 'white orange magenta light_blue yellow lime pink gray light_gray cyan purple blue brown green red black'.split(' ')
/**
 * 20 kinds need 5 bits per palette index, which does not divide 64, so the two packings differ:
 * 4096 indexes take 320 words when packed across words, but 342 with 12 in each word. With 16
 * kinds, both would take 256.
 */
const KINDS = [...COLOURS.map((colour) => `${colour}_wool`), 'stone', 'dirt', 'glass', 'bookshelf']

async function openWorld(name: string) {
  const fs = await openFileSystem(WORLDS)
  // The reader expects the world's folder as the root, so paths such as `level.dat` resolve inside
  // it.
  fs.cd(name)
  return new WorldReader(fs)
}

test.each(['1.12', '1.15', '1.17', '1.20'])('the blocks of a world of version %s are where they were put', async (version) => {
  const world = await openWorld(version)
  // Negative coordinates are covered too: -1 >> 5 is -1 and 33 >> 5 is 1, so the file is
  // `r.-1.1.mca`, and the chunk's entry is 31 + 32 * 1 = 63.
  const chunk = (await world.getRegionData(-1, 33))!
  for (const level of [0, 1]) {
    const section = RegionReader.getSection(chunk, level)!
    const wrong: unknown[] = []
    let index = 0
    RegionReader.walkBlockStateId(section, (x, y, z, id) => {
      // For example, x 1, y 2, z 3 in section 1 gives 1 + 9 + 7 * 18 = 136. That is kind 16,
      // stone, or in version 1.12 wool of variant 8, with the number 568.
      const kind = x + 3 * z + 7 * (y + 16 * level)
      const state = RegionReader.seekBlockState(section, index)
      const isRight = version === '1.12' ? id === 35 * 16 + (kind % 16) : state!.Name === `minecraft:${KINDS[kind % 20]}`
      if (!isRight || id !== RegionReader.seekBlockStateId(section, index++)) wrong.push([x, y, z, id, state])
    })
    expect(wrong).toEqual([])
  }
  // The second chunk belongs to the same region file, but its entry there is zero, which means
  // that it is not stored.
  expect([RegionReader.getSection(chunk, 50), await world.getRegionData(-1, 34)]).toEqual([undefined, undefined])
})

test('a section of one kind of block has no states; older ones have more than 256 kinds', () => {
  const stone = { Name: 'minecraft:stone' }
  const section = { Y: 0, block_states: { palette: [stone] } }
  expect(RegionReader.seekBlockState(section, 4095)).toBe(stone)
  expect(new Set(RegionReader.getSectionBlockIdArray(section))).toEqual(new Set([0]))
  // Bytes are signed, so -1 stands for 255. Block 0 uses the low half of each shared byte: 3 from
  // 0x53 and 1 from 0x71, which makes 4096 + 4080 + 3 = 8179.
  const legacy = { Y: 0, Blocks: [-1], Data: [0x53], Add: [0x71] }
  expect(RegionReader.seekBlockStateId(legacy, 0)).toBe(4096 + 255 * 16 + 3)
  expect(RegionReader.seekBlockStateId({ ...legacy, Add: undefined }, 0)).toBe(255 * 16 + 3)
})

test('a chunk is found in its region; a damaged one is an error', async () => {
  const world = createTestFolder()
  await mkdir(join(world, 'entities'))
  const region = Buffer.alloc(3 * 4096)
  // Chunk 33, 2 has entry 1 + 32 * 2 = 65. The upper three bytes of 0x201 are sector 2, hence the
  // offset 8192; the lowest byte is not part of the position.
  region.writeUInt32BE(0x201, 4 * 65)
  // A length of 1 covers only the compression byte, whose value 3 is not in the reader's table.
  region.set([0, 0, 0, 1, 3], 2 * 4096)
  await writeFile(join(world, 'entities/r.1.0.mca'), region)
  expect([getChunkOffset(region, 33, 2), getChunkOffset(region, 0, 0)]).toEqual([8192, 0])
  const reader = await WorldReader.create(world)
  await expect(reader.getEntityData(33, 2)).rejects.toThrow('Illegal Chunk format 3 on (entities | 33, 2)!')
  await expect(reader.getEntityData(-1, -1)).rejects.toThrow('r.-1.-1.mca')
})

test('a world tells about itself, in a folder and in an archive', async () => {
  const { fs } = await openWorld('Java')
  // The name has characters that Java's streams write differently from standard UTF-8: an emoji, a
  // zero character and half of a surrogate pair.
  const summary = {
    mode: 1,
    levelName: 'Mine 😀 café 世界\0end\ud83d',
    gameVersion: '1.20.1',
    difficulty: 3,
    cheat: true,
    time: 123456789,
    lastPlayed: 1700000000123,
    advancements: 0,
  }
  expect(await readSaveMetadata(fs)).toEqual(summary)
  expect(fs.isClosed()).toBe(false)
  expect(await new WorldReader(fs).getLevelData({ GameType: TagType.Int })).toEqual({ GameType: 1 })

  const world = createTestFolder()
  await writeFile(join(world, 'level.dat'), await fs.readFile('level.dat'))
  await mkdir(join(world, 'advancements'))
  for (const player of ['alex.json', 'steve.json', 'notes.txt']) await writeFile(join(world, 'advancements', player), '{}')
  expect(await readSaveMetadata(world)).toEqual({ ...summary, advancements: 2 })
  // Files ending in `.json` are counted only if a path was given, and an open file system comes
  // without one.
  expect((await readSaveMetadata(await openFileSystem(world))).advancements).toBe(0)
  await mkdir(join(world, 'playerdata'))
  await cp(join(world, 'level.dat'), join(world, 'playerdata/alex.dat'))
  await writeFile(join(world, 'playerdata/alex.dat_old'), 'cut off')
  expect(await (await WorldReader.create(world)).getPlayerData()).toHaveLength(1)
  await expect(readSaveMetadata(await readFile(WORLDS))).rejects.toThrow('level.dat')

  // A nameless compound holds the compound `Data`, in which `LevelName` is a byte with the value 5
  // instead of a string. The last two zeros close both compounds.
  const numberAsName = [10, 0, 0, 10, 0, 4, ...Buffer.from('Data'), 1, 0, 9, ...Buffer.from('LevelName'), 5, 0, 0]
  await writeFile(join(world, 'level.dat'), gzipSync(Uint8Array.from(numberAsName)))
  expect((await readSaveMetadata(world)).levelName).toBe('')

  // The game keeps the previous `level.dat`, in case the computer loses power while it writes.
  await writeFile(join(world, 'level.dat_old'), await fs.readFile('level.dat'))
  await writeFile(join(world, 'level.dat'), '')
  expect((await readSaveMetadata(world)).levelName).toBe(summary.levelName)
})

test('a world of this year has the same in other folders', async () => {
  const [world, { fs }] = [createTestFolder(), await openWorld('1.20')]
  const write = async (path: string, content: Uint8Array | string) => {
    await mkdir(dirname(join(world, path)), { recursive: true })
    await writeFile(join(world, path), content)
  }
  // The high byte of the length is fixed at zero and characters are counted as bytes, so this only
  // suits ASCII texts of at most 255 characters.
  const text = (value: string) => [0, value.length, ...Buffer.from(value)]
  const settings = [10, ...text('difficulty_settings'), 8, ...text('difficulty'), ...text('hard'), 0]
  const level = gzipSync(Uint8Array.from([10, ...text(''), 10, ...text('Data'), ...settings, 0, 0]))
  for (const path of ['level.dat', 'players/data/alex.dat']) await write(path, level)
  await write('players/advancements/alex.json', '{}')
  await write('dimensions/minecraft/overworld/region/r.-1.1.mca', await fs.readFile('region/r.-1.1.mca'))
  // The level has no `Difficulty`, so 3 can only come from the text `hard`.
  expect(await readSaveMetadata(world)).toMatchObject({ difficulty: 3, advancements: 1 })
  const reader = await WorldReader.create(world)
  expect(await reader.getPlayerData()).toHaveLength(1)
  expect(await reader.getRegionData(-1, 33)).toEqual(await new WorldReader(fs).getRegionData(-1, 33))
})

test('the folder of a world is found below others', async () => {
  const archive = await openFileSystem(WORLDS)
  const found = await findLevelRootDirectory(archive)
  expect(found).toBe('/Java')
  archive.cd(found!)
  // An empty path is a valid result, different from undefined, so callers must not test it for
  // truthiness.
  expect(await findLevelRootDirectory(archive)).toBe('')

  const folder = createTestFolder()
  await mkdir(join(folder, 'a/b'), { recursive: true })
  expect(await findLevelRootDirectory(await openFileSystem(folder))).toBeUndefined()
  // The search only asks whether `level.dat` exists, so any content will do.
  await cp(WORLDS, join(folder, 'a/b/level.dat'))
  expect(await findLevelRootDirectory(await openFileSystem(folder))).toBe(join('a/b'))
})

test('finding a world among thousands of folders takes no longer for each than for a few', async () => {
  const archive = new ZipFile()
  for (let folder = 0; folder < 8_000; folder++) archive.addBuffer(Buffer.alloc(0), `${folder}/a/b.txt`, { compress: false })
  archive.addBuffer(Buffer.alloc(0), 'worlds/last/level.dat')
  archive.end()
  const bytes = await buffer(archive.outputStream as NodeJS.ReadableStream)
  // Measured after the archive is built, so that only opening and searching count. Their ratio is
  // compared because absolute times depend on the computer.
  const times = [performance.now()]
  const fs = await openFileSystem(bytes)
  times.push(performance.now())
  expect(await findLevelRootDirectory(fs)).toBe('/worlds/last')
  times.push(performance.now())
  // Searching each folder among all names would take a hundred times as long as reading the names.
  expect(times[2] - times[1]).toBeLessThan(20 * (times[1] - times[0]))
})
