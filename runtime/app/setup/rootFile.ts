import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { replaceFile } from '../../files/replaceFile.ts'

/** The file that tells where the game data lies. */
const getRootFile = (app: LauncherApp) => join(app.appDataPath, 'root')

export async function readRoot(app: LauncherApp): Promise<string> {
  return (await readFile(getRootFile(app), 'utf8')).trim()
}

export function writeRoot(app: LauncherApp, folder: string): Promise<void> {
  return replaceFile(getRootFile(app), folder)
}
