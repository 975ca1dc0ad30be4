import type { FileSystem } from '../fileSystem/FileSystem.ts'
import { openFileSystem, type FileSystemSource } from '../fileSystem/openFileSystem.ts'
import { deserialize } from '../nbt/deserialize.ts'
import { TagType, type Schema } from '../nbt/TagType.ts'
import type { ChunkRecord } from './RegionReader.ts'

/** The record `Data` in a world's `level.dat`, with the settings of the world. */
interface LevelData {
  LevelName: string
  GameType: number
  Difficulty?: number
  /** The world's difficulty. Replaces `Difficulty` since version 26.1 of the game. */
  difficulty_settings?: { difficulty?: string }
  /** 1 if the player may use commands. */
  allowCommands?: number
  /** The game's version that saved the world last. Absent before version 1.9. */
  Version?: { Id: number; Name: string; Snapshot: number }
  Time?: bigint
  /** When the world was last played, in ms since 1970. */
  LastPlayed?: bigint
  [name: string]: any
}

/** Paths of a world's folders since version 26.1 of the game. Older versions have them directly in the world's folder. */
const NEW_PLACES = {
  region: 'dimensions/minecraft/overworld/region',
  entities: 'dimensions/minecraft/overworld/entities',
  playerdata: 'players/data',
  advancements: 'players/advancements',
}

const SECTOR_SIZE = 4096

/** Compression of a chunk, by the number that the region's file has before its data. */
const COMPRESSIONS: Record<number, 'gzip' | 'deflate' | undefined> = { 1: 'gzip', 2: 'deflate' }

/** Position of a chunk in the file of its region, in bytes; 0 if the chunk is not stored. */
export function getChunkOffset(bytes: Uint8Array, x: number, z: number): number {
  const entry = 4 * ((x & 31) + 32 * (z & 31))
  return ((bytes[entry] << 16) | (bytes[entry + 1] << 8) | bytes[entry + 2]) * SECTOR_SIZE
}

/** Reads the files of a world, anew at each call. */
export class WorldReader {
  /** @param fs has the world's folder as its root */
  constructor(readonly fs: FileSystem) {}

  /** Opens the folder or archive of a world. The caller has to close its `fs`. */
  static async create(source: FileSystemSource): Promise<WorldReader> {
    return new WorldReader(await openFileSystem(source))
  }

  /**
   * Reads a world's settings.
   * @param fields schema of the data that is needed; everything by default
   */
  async getLevelData(fields: Schema = TagType.Compound, file = 'level.dat'): Promise<LevelData> {
    // Other records in the file, such as Forge's registries, are skipped.
    const { Data } = await deserialize(await this.fs.readFile(file), { compressed: true, type: { Data: fields } })
    if (!Data) throw new Error(`The file ${file} describes no world`)
    return Data
  }

  /** Returns the blocks of a chunk; undefined if the game has not created it yet. */
  getRegionData(chunkX: number, chunkZ: number): Promise<ChunkRecord | undefined> {
    return this.getMCAData('region', chunkX, chunkZ)
  }

  /** Returns the animals, monsters and items in a chunk; undefined if there are none. */
  getEntityData(chunkX: number, chunkZ: number): Promise<Record<string, any> | undefined> {
    return this.getMCAData('entities', chunkX, chunkZ)
  }

  async getMCAData(prefix: 'region' | 'entities', chunkX: number, chunkZ: number): Promise<any> {
    const file = await this.fs.readFile(this.fs.join(await this.locate(prefix), `r.${chunkX >> 5}.${chunkZ >> 5}.mca`))
    const offset = getChunkOffset(file, chunkX, chunkZ)
    if (offset === 0) return undefined
    // The chunk's length includes the byte for the compression. Remains of an older chunk may follow.
    const end = offset + 4 + file.readUInt32BE(offset)
    const format = file[offset + 4]
    const compressed = COMPRESSIONS[format]
    if (!compressed) throw new Error(`Illegal Chunk format ${format} on (${prefix} | ${chunkX}, ${chunkZ})!`)
    return deserialize(file.subarray(offset + 5, end), { compressed })
  }

  /** The world's data about each player who has been there. */
  async getPlayerData(): Promise<Record<string, any>[]> {
    // The folder also contains older copies of the players' files, with another extension.
    const folder = await this.locate('playerdata')
    const names = (await this.fs.listFiles(folder)).filter((name) => name.endsWith('.dat'))
    return Promise.all(names.map((name) => this.#read(this.fs.join(folder, name), true)))
  }

  /**
   * Reads the advancements of each player.
   * @param fields schema of the data that is needed in each file; everything by default
   */
  async getAdvancementsData(fields?: Schema): Promise<Record<string, any>[]> {
    const folder = await this.locate('advancements')
    const names = (await this.fs.listFiles(folder)).filter((name) => name.endsWith('.dat'))
    return Promise.all(names.map((name) => this.#read(this.fs.join(folder, name), false, fields)))
  }

  /** Returns the path of one of the world's folders, which depends on the version of the game. */
  async locate(name: keyof typeof NEW_PLACES): Promise<string> {
    const place = this.fs.join(...NEW_PLACES[name].split('/'))
    return (await this.fs.existsFile(place)) ? place : name
  }

  async #read(path: string, compressed: boolean, type?: Schema): Promise<Record<string, any>> {
    return deserialize(await this.fs.readFile(path), { compressed, type })
  }
}
