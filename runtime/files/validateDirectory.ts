import { randomBytes } from 'node:crypto'
import { rmdir, stat, unlink, writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import type { Environment } from '#shared/services/BaseService'
import type { DirectoryProblem } from '#shared/setup/gameDataFolder'
import { makeFolder } from './makeFolder.ts'
import { handleOnlyNotFound, isSystemError, readdirIfPresent } from './presence.ts'
import { isInside } from './resolveInside.ts'

const GAME_DATA_FOLDERS = ['versions', 'libraries', 'instances']

/** Name of the file that identifies the folder with the games. */
export const GAMES_ID = 'games-id'

export function isValidPathName(path: string): boolean {
  return /^[\w\s\-./\\:()[\]{}'"!@#$%^&+=;~`,]+$/.test(path)
}

/** Whether the folder looks as if it already contained the launcher's game data. */
async function isExistedTarqDir(path: string): Promise<boolean> {
  const names = await readdirIfPresent(path)
  return GAME_DATA_FOLDERS.every((name) => names.includes(name))
}

/** Whether the folder is empty, except for what the launcher leaves behind when the games move away. */
async function isFree(path: string): Promise<boolean> {
  const names = (await readdirIfPresent(path)).filter((name) => name !== GAMES_ID)
  return names.every((name) => name === 'temp') && (await readdirIfPresent(join(path, 'temp'))).length === 0
}

/** Returns the reason why a folder cannot contain the game data; undefined if it can. */
export async function validateDirectory(platform: Pick<Environment, 'os'>, path: string, skipCharCheck = false): Promise<DirectoryProblem | undefined> {
  const folder = resolve(path)
  if (platform.os !== 'windows' && folder === '/') return 'bad'
  if (!skipCharCheck && !isValidPathName(folder)) return 'invalidchar'
  if (platform.os === 'windows' && isWindowsSystemPlace(folder)) return 'bad'
  if (isInside(dirname(process.execPath), folder)) return 'bad'

  try {
    const stats = await stat(folder).catch(handleOnlyNotFound)
    if (!stats) {
      await makeFolder(folder)
      await rmdir(folder)
      return
    }
    if (!stats.isDirectory()) return 'nondictionary'
    await tryWriting(folder)
    return (await isExistedTarqDir(folder)) || (await isFree(folder)) ? undefined : 'exists'
  } catch (error) {
    return isSystemError(error, 'EACCES', 'EPERM') ? 'noperm' : 'bad'
  }
}

/** Rejects if the launcher cannot create files in the folder. It has to be tried, as Windows' permissions do not tell it. */
export async function tryWriting(folder: string) {
  const probe = join(folder, `.${randomBytes(16).toString('hex')}`)
  // On a full disk, an empty file is created before writing fails. It has to be deleted, too.
  await writeFile(probe, '.').finally(() => unlink(probe).catch(handleOnlyNotFound))
}

function isWindowsSystemPlace(folder: string): boolean {
  const systemRoot = process.env.SystemRoot
  return /^[a-z]:\\$/i.test(folder) || (!!systemRoot && isInside(systemRoot, folder))
}
