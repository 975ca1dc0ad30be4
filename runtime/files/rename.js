// @ts-check
// Plain JavaScript that needs nothing but Node: the scripts that install the packages and build the program use it too.
import * as fs from 'node:fs'
import * as later from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'

/** In milliseconds. Virus scanners and the search index hold a new file for a moment, and Windows moves nothing that is held. */
const PATIENCE = 1500
const PAUSE = 50

/**
 * Gives a file or folder another path, and waits for a moment where Windows refuses that.
 * @param {string} from
 * @param {string} to
 */
export async function rename(from, to, patience = PATIENCE) {
  const end = performance.now() + patience
  for (;;) {
    try {
      return await later.rename(from, to)
    } catch (error) {
      if (!mayPass(error, to)) throw error
      if (performance.now() >= end) throw nameReason(error, from, to)
    }
    await delay(PAUSE)
  }
}

/**
 * As `rename`, for those whom nobody waits for: it blocks the thread.
 * @param {string} from
 * @param {string} to
 */
export function renameSync(from, to) {
  const end = performance.now() + PATIENCE
  for (;;) {
    try {
      return fs.renameSync(from, to)
    } catch (error) {
      if (!mayPass(error, to)) throw error
      if (performance.now() >= end) throw nameReason(error, from, to)
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE)
  }
}

/**
 * @param {any} error
 * @param {string} target
 */
function mayPass(error, target) {
  if (process.platform !== 'win32' || !['EPERM', 'EBUSY', 'EACCES'].includes(error.code)) return false
  // Windows says the same when a folder is in the way, and no waiting changes that.
  return !look(target)?.isDirectory()
}

/**
 * Windows speaks of missing rights, too, when a program has the file open that would be replaced, or one in the folder that
 * would be moved. Whoever reads that looks for the fault in the wrong place.
 * @param {any} error
 * @param {string} from
 * @param {string} to
 */
function nameReason(error, from, to) {
  const target = look(to)
  const isInUse = target ? !!(target.mode & fs.constants.S_IWUSR) : look(from)?.isDirectory()
  return isInUse ? Object.assign(error, { code: 'EBUSY' }) : error
}

/** @param {string} path */
function look(path) {
  try {
    return fs.statSync(path)
  } catch {
    return undefined
  }
}
