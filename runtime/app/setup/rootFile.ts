import { readFile, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'

/** The file that tells where the game data lies. */
const getRootFile = (app: LauncherApp) => join(app.appDataPath, 'root')

export async function readRoot(app: LauncherApp): Promise<string> {
  return (await readFile(getRootFile(app), 'utf8')).trim()
}

export function writeRoot(app: LauncherApp, folder: string): Promise<void> {
  return replaceFile(getRootFile(app), folder)
}

/** The file that tells where the game data is being moved to, for as long as that lasts. */
const getMoveFile = (app: LauncherApp) => join(app.appDataPath, 'root-moving')

export async function readMove(app: LauncherApp): Promise<string | undefined> {
  return readFile(getMoveFile(app), 'utf8').catch(handleOnlyNotFound)
}

export function writeMove(app: LauncherApp, destination: string): Promise<void> {
  return replaceFile(getMoveFile(app), destination)
}

export function forgetMove(app: LauncherApp): Promise<void> {
  return unlink(getMoveFile(app)).catch(handleOnlyNotFound)
}
