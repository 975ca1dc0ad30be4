import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { SaveSummary } from '#shared/saves/Save'
import type { FileSystem } from '../fileSystem/FileSystem.ts'
import { TagType } from '../nbt/TagType.ts'
import { WorldReader } from './WorldReader.ts'

/** The fields of `level.dat` that are needed. Modpacks can add any amount of other data, for which windows would have to wait. */
const FIELDS = {
  GameType: TagType.Int,
  LevelName: TagType.String,
  Version: { Name: TagType.String },
  Difficulty: TagType.Byte,
  difficulty_settings: { difficulty: TagType.String },
  allowCommands: TagType.Byte,
  Time: TagType.Long,
  LastPlayed: TagType.Long,
}

const DIFFICULTIES: Record<string, number> = { peaceful: 0, easy: 1, normal: 2, hard: 3 }

/**
 * Reads the summary of a world. The game's version is unknown in worlds from before version 1.9.
 * @param save path of a world, content of its archive, or an open file system, which stays open
 */
export async function readSaveMetadata(save: string | Uint8Array | WorldReader | FileSystem): Promise<SaveSummary> {
  if (save instanceof WorldReader) return read(save)
  if (typeof save !== 'string' && !(save instanceof Uint8Array)) return read(new WorldReader(save))
  const reader = await WorldReader.create(save)
  try {
    return await read(reader, typeof save === 'string' ? save : undefined)
  } finally {
    reader.fs.close()
  }
}

async function read(reader: WorldReader, path?: string): Promise<SaveSummary> {
  // After a power cut, `level.dat` can be empty. The game then uses the previous one, so the world is not lost.
  const level = await reader.getLevelData(FIELDS).catch((error) => reader.getLevelData(FIELDS, 'level.dat_old').catch(() => Promise.reject(error)))
  const advancements = await reader.getAdvancementsData({}).catch(() => [])
  return {
    mode: level.GameType,
    levelName: toText(level.LevelName),
    gameVersion: toText(level.Version?.Name),
    difficulty: level.Difficulty ?? DIFFICULTIES[toText(level.difficulty_settings?.difficulty)]!,
    cheat: !!level.allowCommands,
    time: Number(level.Time ?? 0),
    lastPlayed: Number(level.LastPlayed ?? 0),
    advancements: advancements.length || (path ? await countAdvancementFiles(join(path, await reader.locate('advancements'))) : 0),
  }
}

/** Returns an empty text for a value of another type, which the game ignores, too. */
const toText = (value: unknown) => (typeof value === 'string' ? value : '')

async function countAdvancementFiles(folder: string): Promise<number> {
  const names = await readdir(folder).catch(() => [])
  return names.filter((name) => name.endsWith('.json')).length
}
