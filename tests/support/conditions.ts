// What some tests need and not every system has. Such a test names it: `test.runIf(canLink)(…)`.
import { existsSync, mkdtempSync, readlinkSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const isWindows = process.platform === 'win32'

/** Whether files can have symbolic links. Windows allows them to administrators and in its mode for developers; Wine only pretends. */
export const canLink = probe((folder) => {
  symlinkSync('target', join(folder, 'link'), 'file')
  return readlinkSync(join(folder, 'link')) === 'target'
})

/** Whether folders can have links, which on Windows are junctions. Wine has none. */
export const canLinkFolders = probe((folder) => {
  symlinkSync(tmpdir(), join(folder, 'link'), 'junction')
  return !!readlinkSync(join(folder, 'link'))
})

/** Whether a file says who may read it, and whether it is a program. */
export const hasFileModes = probe((folder) => {
  writeFileSync(join(folder, 'file'), '', { mode: 0o700 })
  return (statSync(join(folder, 'file')).mode & 0o777) === 0o700
})

/** Whether a file that begins with "#!/bin/sh" runs as a program. */
export const hasShell = !isWindows

/** Whether the system keeps its settings in a registry. */
export const hasRegistry = isWindows

/** Linux keeps a file system in memory there, which makes it another disk than that of the temporary files. */
export const OTHER_DISK = '/dev/shm'

/** Whether this machine has a second disk that tests may write on. */
export const hasOtherDisk = existsSync(OTHER_DISK) && statSync(OTHER_DISK).dev !== statSync(tmpdir()).dev

function probe(check: (folder: string) => boolean): boolean {
  const folder = mkdtempSync(join(tmpdir(), 'probe-'))
  try {
    return check(folder)
  } catch {
    return false
  } finally {
    rmSync(folder, { recursive: true })
  }
}
