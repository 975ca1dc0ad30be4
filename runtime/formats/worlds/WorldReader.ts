import type { FileSystem } from '../fileSystem/FileSystem.ts'
import { openFileSystem, type FileSystemSource } from '../fileSystem/openFileSystem.ts'
import { deserialize } from '../nbt/deserialize.ts'
import { TagType, type Schema } from '../nbt/TagType.ts'
import type { ChunkRecord } from './RegionReader.ts'

/** The `Data` of a world's `level.dat`. */
interface LevelData {
  LevelName: string
  GameType: number
  Difficulty?: number
  /** In its place since version 26.1. */
  difficulty_settings?: { difficulty?: string }
  /** 1 when the player may use commands. */
  allowCommands?: number
  /** Missing in worlds from before version 1.9 of the game. */
  Version?: { Id: number; Name: string; Snapshot: number }
  Time?: bigint
  /** In milliseconds since 1970. */
  LastPlayed?: bigint
  [name: string]: any
}

/** Where versions since 26.1 keep what older ones have in these folders. */
const NEW_PLACES = {
  region: 'dimensions/minecraft/overworld/region',
  entities: 'dimensions/minecraft/overworld/entities',
  playerdata: 'players/data',
  advancements: 'players/advancements',
}

const SECTOR_SIZE = 4096

/** How a chunk is compressed, by the number in front of it. */
const COMPRESSIONS: Record<number, 'gzip' | 'deflate' | undefined> = { 1: 'gzip', 2: 'deflate' }

/** Where a chunk begins in the bytes of its region; 0 when it is not stored. */
export function getChunkOffset(bytes: Uint8Array, x: number, z: number): number {
  const entry = 4 * ((x & 31) + 32 * (z & 31))
  return ((bytes[entry] << 16) | (bytes[entry + 1] << 8) | bytes[entry + 2]) * SECTOR_SIZE
}

/** Reads the files of a world. Nothing is kept between two calls. */
export class WorldReader {
  /** @param fs a view whose root is the world's folder */
  constructor(readonly fs: FileSystem) {}

  /** Opens a world's folder or archive. The caller closes its `fs`. */
  static async create(source: FileSystemSource): Promise<WorldReader> {
    return new WorldReader(await openFileSystem(source))
  }

  /** @param fields what to read of it: everything when left out */
  async getLevelData(fields: Schema = TagType.Compound, file = 'level.dat'): Promise<LevelData> {
    // Forge writes its registries beside it.
    const { Data } = await deserialize(await this.fs.readFile(file), { compressed: true, type: { Data: fields } })
    if (!Data) throw new Error(`The file ${file} describes no world`)
    return Data
  }

  /** The blocks of a chunk; nothing when the world does not have it yet. */
  getRegionData(chunkX: number, chunkZ: number): Promise<ChunkRecord | undefined> {
    return this.getMCAData('region', chunkX, chunkZ)
  }

  /** The animals, monsters and things of a chunk; nothing when the world has none there. */
  getEntityData(chunkX: number, chunkZ: number): Promise<Record<string, any> | undefined> {
    return this.getMCAData('entities', chunkX, chunkZ)
  }

  async getMCAData(prefix: 'region' | 'entities', chunkX: number, chunkZ: number): Promise<any> {
    const file = await this.fs.readFile(this.fs.join(await this.locate(prefix), `r.${chunkX >> 5}.${chunkZ >> 5}.mca`))
    const offset = getChunkOffset(file, chunkX, chunkZ)
    if (offset === 0) return undefined
    // The length counts the format. Behind the chunk there may be what is left of an older one.
    const end = offset + 4 + file.readUInt32BE(offset)
    const format = file[offset + 4]
    const compressed = COMPRESSIONS[format]
    if (!compressed) throw new Error(`Illegal Chunk format ${format} on (${prefix} | ${chunkX}, ${chunkZ})!`)
    return deserialize(file.subarray(offset + 5, end), { compressed })
  }

  /** What the world knows of each player who has been there. */
  async getPlayerData(): Promise<Record<string, any>[]> {
    // Beside them lie older copies of them.
    const folder = await this.locate('playerdata')
    const names = (await this.fs.listFiles(folder)).filter((name) => name.endsWith('.dat'))
    return Promise.all(names.map((name) => this.#read(this.fs.join(folder, name), true)))
  }

  /** @param fields what to read of each file: everything when left out */
  async getAdvancementsData(fields?: Schema): Promise<Record<string, any>[]> {
    const folder = await this.locate('advancements')
    const names = (await this.fs.listFiles(folder)).filter((name) => name.endsWith('.dat'))
    return Promise.all(names.map((name) => this.#read(this.fs.join(folder, name), false, fields)))
  }

  /** The folder that this world has for it. */
  async locate(name: keyof typeof NEW_PLACES): Promise<string> {
    const place = this.fs.join(...NEW_PLACES[name].split('/'))
    return (await this.fs.existsFile(place)) ? place : name
  }

  async #read(path: string, compressed: boolean, type?: Schema): Promise<Record<string, any>> {
    return deserialize(await this.fs.readFile(path), { compressed, type })
  }
}
