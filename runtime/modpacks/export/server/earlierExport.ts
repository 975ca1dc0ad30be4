import type { Stats } from 'node:fs'
import { dirname } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'

/** File in every exported server. It lists the exported files for the next export. */
export const EXPORT_RECORD = '.exported-files.json'

/** State of a file at the time of an export. */
export interface FileState {
  size: number
  /** Time of the last change, in seconds since 1970. */
  time: number
  /** SHA-1. Many programs write unchanged settings again at every start, which changes the time. */
  digest?: string
}
export type ExportRecord = Record<string, FileState | undefined>

export const getFileState = ({ size, mtimeMs }: Pick<Stats, 'size' | 'mtimeMs'>): FileState => ({ size, time: Math.floor(mtimeMs / 1000) })

/** @param tolerance accepted difference of the times, in seconds */
export const isUnchanged = (one?: FileState, other?: FileState, tolerance = 0) =>
  !!one && !!other && one.size === other.size && (Math.abs(one.time - other.time) <= tolerance || (!!one.digest && one.digest === other.digest))

export function parseRecord(content: Buffer | undefined): ExportRecord {
  try {
    return Object(JSON.parse(String(content ?? '{}')))
  } catch {
    return {}
  }
}

/** Accepted difference between the times of a copy and its original, in seconds. Some disks only store even seconds. */
const TOLERANCE = 2

/** State of a file that was not completely copied. Such a file may be replaced, whatever it contains. */
export const ON_ITS_WAY: FileState = { size: -1, time: 0 }

/** Matches the file level.dat, which every world has. It changes whenever the world is played. */
const WORLD = /^[^/]+\/level\.dat$/

/** Whether a file in the server's folder differs from all these states of the file. */
export const isChangedThere = (there: FileState, ...known: (FileState | undefined)[]) => !known.some((state) => isUnchanged(there, state, TOLERANCE))

/** Worlds by the name of their folder. A world that was played on the server is not changed. */
export type Worlds = Map<string, 'world' | 'playedWorld'>

/**
 * Finds the worlds of an export. Throws if one would overwrite a world that was played on the server.
 * @param earlier files of the last export
 * @param files files of this export
 * @param look returns the state of a file in the server's folder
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
