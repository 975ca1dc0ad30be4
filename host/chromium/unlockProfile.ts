import { readlinkSync, rmSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'

/** A link by which a browser tells, on Linux and macOS, which process of which machine uses the profile: "name-123". */
const LOCK = 'SingletonLock'

/**
 * Removes the lock of another machine, which a browser would never take for abandoned. It comes with data that was copied
 * after a crash, or is this machine's own from before it got another name. Nobody else uses the profile: the launcher runs only once.
 */
export function unlockProfile(profile: string) {
  const lock = join(profile, LOCK)
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock)
  } catch {
    // There is none, or the browser will say more about it.
  }
}
