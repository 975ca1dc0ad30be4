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
      if (performance.now() >= end || !mayPass(error, to)) throw error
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
      if (performance.now() >= end || !mayPass(error, to)) throw error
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
  try {
    // Windows says the same when a folder is in the way, and no waiting changes that.
    return !fs.statSync(target).isDirectory()
  } catch {
    return true
  }
}
