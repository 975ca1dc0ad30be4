// Features that some tests need and not every system has. Use them with `test.runIf(canLink)(…)`.
import { existsSync, mkdtempSync, readlinkSync, rmSync, statSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { isWine } from '../wine/driver.ts'

export const isWindows = process.platform === 'win32'

/**
 * Whether tests can create symbolic links to files. On Windows, that needs developer mode or an administrator, and Wine only
 * pretends to do it.
 */
export const canLink = probe((folder) => {
  symlinkSync('target', join(folder, 'link'), 'file')
  return readlinkSync(join(folder, 'link')) === 'target'
})

/** Whether links to folders work. On Windows they are junctions, which Wine does not support. */
export const canLinkFolders = probe((folder) => {
  symlinkSync(tmpdir(), join(folder, 'link'), 'junction')
  return !!readlinkSync(join(folder, 'link'))
})

export const hasFileModes = probe((folder) => {
  writeFileSync(join(folder, 'file'), '', { mode: 0o700 })
  return (statSync(join(folder, 'file')).mode & 0o777) === 0o700
})

export const ignoresCase = probe((folder) => {
  writeFileSync(join(folder, 'a'), '')
  return existsSync(join(folder, 'A'))
})

export const canMoveOpenFiles = !isWindows

export const canRemoveWatchedFolders = !isWine

/** Whether reading a file's metadata keeps its access time. Under Wine it does not. */
export const keepsTimeOfReading = probe((folder) => {
  writeFileSync(join(folder, 'file'), 'content')
  utimesSync(join(folder, 'file'), 0, 0)
  return statSync(join(folder, 'file')).atimeMs === 0
})

export const hasShell = !isWindows

/** Whether PowerShell works. Under Wine, `powershell.exe` does nothing. */
export const hasPowerShell = isWindows && !isWine

/** Whether Java and the browser are programs of this system. Under Wine, they are Linux programs with other paths and exit codes. */
export const hasOwnPrograms = !isWine

/** Whether local connections are fast. Under Wine, they only reach one or two MB per second. */
export const hasFastSockets = !isWine

/** Whether there is an X server, a D-Bus session bus, and the desktop's command-line tools. */
export const hasLinuxDesktop = process.platform === 'linux'

/** Whether the launcher may use the X server. Without it, windows can only be minimized, and the launcher does not know the displays. */
export const hasXClient = !process.env.NO_X_CLIENT

export const SFTP_SERVER = '/usr/lib/openssh/sftp-server'
export const hasSftpServer = !isWindows && existsSync(SFTP_SERVER)

export const hasRegistry = isWindows

/** Folder on another disk than the temporary files: on Linux, a file system in memory. */
export const OTHER_DISK = resolve('/dev/shm')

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
