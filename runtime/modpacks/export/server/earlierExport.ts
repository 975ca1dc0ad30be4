import type { Stats } from 'node:fs'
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

/**
 * Finds the folders of the worlds in which nobody has played there. Fails when a world would go over one in which others
 * have: together, they would be neither.
 * @param earlier what was given away last time
 * @param files what is given away now
 * @param look tells how a file is there
 */
export async function findUnplayedWorlds(
  earlier: ExportRecord,
  files: ExportRecord,
  look: (path: string) => Promise<FileState | undefined>,
): Promise<string[]> {
  const names = Object.keys(files)
  const unplayed: string[] = []
  for (const level of names.filter((name) => WORLD.test(name))) {
    const folder = level.slice(0, level.indexOf('/') + 1)
    const there = await look(level)
    if (!there || !isChangedThere(there, files[level], earlier[level])) unplayed.push(folder)
    else if (names.some((name) => name.startsWith(folder) && !isUnchanged(files[name], earlier[name])))
      throw new AnyError('ServerWorldPlayedError', `The server has a world "${folder.slice(0, -1)}" that was played since. Leave the one of here out, or delete that one.`)
  }
  return unplayed
}
