import { writeFile } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { LaunchShortcutOptions } from '#shared/services/LaunchService'
import { quoteForDesktopEntry } from '#shared/util/quoteForDesktopEntry'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { fetchPicture } from '../../../core/media/fetchPicture.ts'
import { toFileName } from '../../../files/fileNames.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { exists } from '../../../files/presence.ts'

/** Writes a shortcut that starts an instance without the launcher's window. */
export async function createLaunchShortcut(app: LauncherApp, options: LaunchShortcutOptions): Promise<void> {
  const { icon: iconUrl, instancePath, userId } = options
  const isWindows = app.platform.os === 'windows'
  const icon = join(instancePath, isWindows ? 'icon.ico' : 'icon.png')
  const picture = iconUrl && (await fetchPicture(app.protocol, iconUrl))
  if (picture) await writeFile(icon, isWindows ? await toIcon(picture).catch(() => picture) : picture)

  const folder = dirname(resolve(options.destination))
  const name = toFileName(basename(options.destination).replace(/\.(lnk|desktop)$/i, ''))
  await makeFolder(folder)
  const problems: string[] = []
  const { default: createDesktopShortcut } = await import('create-desktop-shortcuts')
  const isCreated = createDesktopShortcut({
    [isWindows ? 'windows' : 'linux']: {
      filePath: process.execPath,
      // That program is not the launcher itself: it has to be told what to run.
      arguments: [process.argv[1], 'launch', userId, instancePath].map(isWindows ? quoteForWindows : quoteForDesktopEntry).join(' '),
      outputPath: folder,
      name,
      icon: (await exists(icon)) ? icon : undefined,
    },
    customLogger: (problem) => problems.push(problem),
  })
  // On Windows, the library does not notice when its script fails.
  if (!isCreated || !(await exists(join(folder, name + (isWindows ? '.lnk' : '.desktop'))))) {
    throw new AnyError('LaunchShortcutError', `The shortcut "${options.destination}" cannot be created. ${problems.join(' ')}`)
  }
}

async function toIcon(picture: Buffer): Promise<Buffer> {
  const { default: pngToIco } = await import('png-to-ico')
  return pngToIco(picture)
}

/** As Windows programs take their arguments apart: backslashes only count in front of a quote. */
export function quoteForWindows(word: string): string {
  return `"${word.replace(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, '$&$&')}"`
}
