import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { FileSystem } from '../fileSystem/FileSystem.ts'
import { WorldReader } from './WorldReader.ts'

/** What players are told about a world. */
export interface SaveMetadata {
  /** Survival, creative, adventure or spectator, from 0. */
  mode: number
  levelName: string
  /** Empty for a world from before version 1.9, which does not know it. */
  gameVersion: string
  /** From 0, peaceful, to 3, hard. */
  difficulty: number
  /** Whether the player may use commands. */
  cheat: boolean
  /** The age of the world in ticks. */
  time: number
  /** In milliseconds since 1970. */
  lastPlayed: number
  /** How many players have advancements. */
  advancements: number
}

/** @param save the path of a world, the bytes of its archive, or something open, which stays open */
export async function readSaveMetadata(save: string | Uint8Array | WorldReader | FileSystem): Promise<SaveMetadata> {
  if (save instanceof WorldReader) return read(save)
  if (typeof save !== 'string' && !(save instanceof Uint8Array)) return read(new WorldReader(save))
  const reader = await WorldReader.create(save)
  try {
    return await read(reader, typeof save === 'string' ? save : undefined)
  } finally {
    reader.fs.close()
  }
}

async function read(reader: WorldReader, path?: string): Promise<SaveMetadata> {
  const level = await reader.getLevelData()
  const advancements = await reader.getAdvancementsData().catch(() => [])
  return {
    mode: level.GameType,
    levelName: level.LevelName,
    gameVersion: level.Version?.Name ?? '',
    difficulty: level.Difficulty,
    cheat: !!level.allowCommands,
    time: Number(level.Time ?? 0),
    lastPlayed: Number(level.LastPlayed ?? 0),
    advancements: advancements.length || (path ? await countAdvancementFiles(path) : 0),
  }
}

async function countAdvancementFiles(path: string): Promise<number> {
  const names = await readdir(join(path, 'advancements')).catch(() => [])
  return names.filter((name) => name.endsWith('.json')).length
}
