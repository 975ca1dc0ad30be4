// What some tests need and not every system has. Such a test names it: `test.runIf(canLink)(…)`.
import { existsSync, mkdtempSync, readlinkSync, rmSync, statSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { isWine } from '../wine/driver.ts'

export const isWindows = process.platform === 'win32'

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

/** Whether "a" and "A" name the same file. */
export const ignoresCase = probe((folder) => {
  writeFileSync(join(folder, 'a'), '')
  return existsSync(join(folder, 'A'))
})

/** Whether a file can get another name while a database has it open, which is until the process ends. */
export const canMoveOpenFiles = !isWindows

/** Whether a folder can be deleted while a program follows its changes. Under Wine it cannot. */
export const canRemoveWatchedFolders = !isWine

/** Whether a look at a file leaves the time at which it was last read. Under Wine it does not. */
export const keepsTimeOfReading = probe((folder) => {
  writeFileSync(join(folder, 'file'), 'content')
  utimesSync(join(folder, 'file'), 0, 0)
  return statSync(join(folder, 'file')).atimeMs === 0
})

/** Whether a file that begins with "#!/bin/sh" runs as a program. */
export const hasShell = !isWindows

/** Wine has a program of that name, which does nothing. */
export const hasPowerShell = isWindows && !isWine

/** Whether Java and the browser are made for this system. Under Wine they are those of Linux, with other paths and exit codes. */
export const hasOwnPrograms = !isWine

/** Whether players on this machine can flood each other. Wine passes every packet through its server, a megabyte or two in a second. */
export const hasFastSockets = !isWine

/** Whether there is a screen of X, a bus of the session, and the programs of a desktop that work with them. */
export const hasLinuxDesktop = process.platform === 'linux'

/** The program behind a server of SSH that hands out files. */
export const SFTP_SERVER = '/usr/lib/openssh/sftp-server'
export const hasSftpServer = !isWindows && existsSync(SFTP_SERVER)

/** Whether the system keeps its settings in a registry. */
export const hasRegistry = isWindows

/** Linux keeps a file system in memory there, which makes it another disk than that of the temporary files. */
export const OTHER_DISK = resolve('/dev/shm')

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
