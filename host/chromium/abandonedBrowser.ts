import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'

// A browser ends with its launcher. When that one is killed, now and then the browser stays all the same, and holds the profile for ever.

const getFile = (profile: string) => join(profile, 'launcher-browser.pid')

/** Remembers which process uses the profile. */
export function noteBrowser(profile: string, pid: number) {
  try {
    writeFileSync(getFile(profile), `${pid}`)
  } catch {
    // On a full disk the launcher must still start, to make room.
  }
}

/** Ends the browser that used the profile last. */
export function endAbandonedBrowser(profile: string) {
  const file = getFile(profile)
  try {
    const pid = Number(readFileSync(file, 'utf8'))
    // A number from before the machine was started is another program's by now. And a full disk leaves an empty file: 0 would be
    // this process itself.
    if (pid > 0 && statSync(file).mtimeMs > Date.now() - uptime() * 1000) process.kill(pid, 'SIGKILL')
  } catch {
    // It has just gone by itself, or never was noted.
  }
}
