import { unlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import { toFileName } from '#shared/util/fileNames'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { toLine } from './appRecord.ts'

/** Folders in which Windows shows shortcuts. */
export async function findShortcutFolders({ host }: LauncherApp) {
  return {
    desktop: await host.findUserFolder('desktop'),
    startMenu: join(host.getPath('appData'), 'Microsoft', 'Windows', 'Start Menu', 'Programs'),
  }
}

/** Creates a Windows shortcut to a launcher app. */
export async function writeShortcut(folder: string, { name, url, iconSets }: LauncherAppManifest) {
  const lines = ['[InternetShortcut]', `URL=tarq://launcher/app?url=${url}`, 'WorkingDirectory=.', 'IconIndex=0', `IconFile=${iconSets?.icon ?? ''}`]
  await writeFile(join(folder, `${toFileName(name)}.url`), lines.map(toLine).join('\n  '))
}

/** Deletes the shortcuts of a launcher app, including those that an installer has created. */
export async function removeShortcuts(folder: string, { name }: LauncherAppManifest) {
  for (const ending of ['.lnk', '.url']) await unlink(join(folder, toFileName(name) + ending)).catch(handleOnlyNotFound)
}
