import { readlinkSync, rmSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'

/** Symbolic link with which a browser, on Linux and macOS, locks its profile. It points to the machine and process: "name-123". */
const LOCK = 'SingletonLock'

/**
 * Removes a lock that names another machine, as a browser would respect it forever. Such a lock was copied along with the data
 * after a crash, or the machine was renamed.
 */
export function unlockProfile(profile: string) {
  const lock = join(profile, LOCK)
  try {
    if (readlinkSync(lock).replace(/-\d+$/, '') !== hostname()) rmSync(lock)
  } catch {
    // There is no lock, or the browser will report the problem.
  }
}
