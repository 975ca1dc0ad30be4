import { readFile, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'

/** File with the path of the game data folder. */
const getRootFile = (app: LauncherApp) => join(app.appDataPath, 'root')

export async function readRoot(app: LauncherApp): Promise<string> {
  return (await readFile(getRootFile(app), 'utf8')).trim()
}

export function writeRoot(app: LauncherApp, folder: string): Promise<void> {
  return replaceFile(getRootFile(app), folder)
}

/** File with the path to which the game data is being moved. Exists only during the move. */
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
