// @ts-check
// Plain JavaScript without other imports than those of Node, because the scripts for installing and building use this file too.
import * as fs from 'node:fs'
import * as later from 'node:fs/promises'
import { setTimeout as delay } from 'node:timers/promises'

/** How long to try again to rename a file, in ms. Virus scanners lock new files for a moment, and Windows cannot move these. */
const PATIENCE = 1500
const PAUSE = 50

/**
 * Renames a file or folder. Tries again for a moment if Windows refuses it.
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
 * Like `rename`, but blocks the thread. Only for threads on which nothing else has to run.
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
  // Windows reports the same error if a folder is in the way, and waiting does not help.
  return !look(target)?.isDirectory()
}

/**
 * Corrects the error's code: Windows also reports missing permissions if a program has the target open, or a file in the folder
 * that has to be moved.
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
