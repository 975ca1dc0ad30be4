import type { Stats } from 'node:fs'
import { AnyError } from '#shared/exceptions/AnyError'

/** Lies in every server that was given away: what the launcher has put there, for the next time. */
export const EXPORT_RECORD = '.exported-files.json'

/** A file as it was when it was given away. */
export interface FileState {
  size: number
  /** In seconds. */
  time: number
}
export type ExportRecord = Record<string, FileState | undefined>

export const getFileState = ({ size, mtimeMs }: Pick<Stats, 'size' | 'mtimeMs'>): FileState => ({ size, time: Math.floor(mtimeMs / 1000) })

/** @param tolerance in seconds */
export const isUnchanged = (one?: FileState, other?: FileState, tolerance = 0) =>
  !!one && !!other && one.size === other.size && Math.abs(one.time - other.time) <= tolerance

export function parseRecord(text: string | undefined): ExportRecord {
  try {
    return Object(JSON.parse(text ?? '{}'))
  } catch {
    return {}
  }
}

/** Some disks know only every other second. */
const TOLERANCE = 2

/** Every world has such a file, which changes whenever somebody plays. */
const WORLD = /^[^/]+\/level\.dat$/

/**
 * Fails when a world would go over one in which others have played since: together, they would be neither.
 * @param earlier what was given away last time
 * @param files what is given away now
 * @param look tells how a file is there
 */
export async function assertNotPlayed(earlier: ExportRecord, files: ExportRecord, look: (path: string) => Promise<FileState | undefined>) {
  const names = Object.keys(files)
  for (const level of names.filter((name) => WORLD.test(name))) {
    const folder = level.slice(0, level.indexOf('/') + 1)
    const isSent = names.some((name) => name.startsWith(folder) && !isUnchanged(files[name], earlier[name]))
    const there = isSent ? await look(level) : undefined
    if (!there || [files[level], earlier[level]].some((known) => isUnchanged(there, known, TOLERANCE))) continue
    throw new AnyError('ServerWorldPlayedError', `The server has a world "${folder.slice(0, -1)}" that was played since. Leave the one of here out, or delete that one.`)
  }
}
