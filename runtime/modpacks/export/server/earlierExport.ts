import type { Stats } from 'node:fs'
import { dirname } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'

/** Lies in every server that was given away: what the launcher has put there, for the next time. */
export const EXPORT_RECORD = '.exported-files.json'

/** A file as it was when it was given away. */
export interface FileState {
  size: number
  /** In seconds. */
  time: number
  /** Many programs write their settings anew with every start, as they were. */
  digest?: string
}
export type ExportRecord = Record<string, FileState | undefined>

export const getFileState = ({ size, mtimeMs }: Pick<Stats, 'size' | 'mtimeMs'>): FileState => ({ size, time: Math.floor(mtimeMs / 1000) })

/** @param tolerance in seconds */
export const isUnchanged = (one?: FileState, other?: FileState, tolerance = 0) =>
  !!one && !!other && one.size === other.size && (Math.abs(one.time - other.time) <= tolerance || (!!one.digest && one.digest === other.digest))

export function parseRecord(content: Buffer | undefined): ExportRecord {
  try {
    return Object(JSON.parse(String(content ?? '{}')))
  } catch {
    return {}
  }
}

/** Some disks know only every other second. */
const TOLERANCE = 2

/** In the record, of a file that is on its way: whatever is there belongs to the launcher, but need not be whole. */
export const ON_ITS_WAY: FileState = { size: -1, time: 0 }

/** Every world has such a file, which changes whenever somebody plays. */
const WORLD = /^[^/]+\/level\.dat$/

/** Whether a file is there no more as it was given away. */
export const isChangedThere = (there: FileState, ...known: (FileState | undefined)[]) => !known.some((state) => isUnchanged(there, state, TOLERANCE))

/** Worlds by the names of their folders. One in which somebody has played there since stays as it is. */
export type Worlds = Map<string, 'world' | 'playedWorld'>

/**
 * Finds the worlds among the files. Fails when one would go over one in which others have played: together, they would be neither.
 * @param earlier what was given away last time
 * @param files what is given away now
 * @param look tells how a file is there
 */
export async function findWorlds(earlier: ExportRecord, files: ExportRecord, look: (path: string) => Promise<FileState | undefined>): Promise<Worlds> {
  const names = Object.keys(files)
  const worlds: Worlds = new Map()
  for (const level of names.filter((name) => WORLD.test(name))) {
    const folder = dirname(level)
    const there = await look(level)
    const isPlayed = !!there && isChangedThere(there, files[level], earlier[level])
    if (isPlayed && names.some((name) => name.startsWith(`${folder}/`) && !isUnchanged(files[name], earlier[name])))
      throw new AnyError('ServerWorldPlayedError', `The server has a world "${folder}" that was played since. Leave the one of here out, or delete that one.`)
    worlds.set(folder, isPlayed ? 'playedWorld' : 'world')
  }
  return worlds
}
