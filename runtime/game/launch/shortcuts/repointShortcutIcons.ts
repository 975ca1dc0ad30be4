/*
 * Goes through the desktop's shortcuts and rewrites icon paths that lie in the moved folder, with
 * a separate call for Windows shortcuts.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { repointWindowsIcons } from '#host/system/shortcuts'
import { getMovedPath } from '../../../files/movedGames.ts'
import { readdirIfPresent } from '../../../files/presence.ts'
import { replaceFile } from '../../../files/replaceFile.ts'

/** Updates the icon paths of shortcuts after instances have moved. The shortcuts themselves still find their instance. */
export async function repointShortcutIcons(desktop: string, before: string, now: string): Promise<void> {
  if (process.platform === 'win32') await repointWindowsIcons(desktop, before, now)
  const shortcuts = (await readdirIfPresent(desktop)).filter((name) => name.endsWith('.desktop'))
  for (const path of shortcuts.map((name) => join(desktop, name))) {
    // An unreadable file counts as empty text, which has no icon line and so is not written.
    const text = await readFile(path, 'utf8').catch(() => '')
    // Replaces the value of the first "Icon=" line, or keeps it if getMovedPath returns nothing.
    const moved = text.replace(/(?<=^Icon=).+$/m, (icon) => getMovedPath(icon, before, now) ?? icon)
    if (moved !== text) await replaceFile(path, moved)
  }
}
