import { readFileSync, statSync, writeFileSync } from 'node:fs'
import { uptime } from 'node:os'
import { join } from 'node:path'

// File with the browser's process id. The browser ends with its launcher, but if that is killed, it sometimes goes on and keeps its
// profile locked.

const getFile = (profile: string) => join(profile, 'launcher-browser.pid')

export function noteBrowser(profile: string, pid: number) {
  try {
    writeFileSync(getFile(profile), `${pid}`)
  } catch {
    // The launcher has to start even on a full disk, so that the user can free space with it.
  }
}

export function endAbandonedBrowser(profile: string) {
  const file = getFile(profile)
  try {
    const pid = Number(readFileSync(file, 'utf8'))
    // After a restart of the machine, the process id may belong to another program. On a full disk the file may be empty, and the
    // id 0 would stand for the launcher itself.
    if (pid > 0 && statSync(file).mtimeMs > Date.now() - uptime() * 1000) process.kill(pid, 'SIGKILL')
  } catch {
    // There is no such file, or the process has ended.
  }
}
