import { writeFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { LaunchShortcutOptions } from '#shared/services/LaunchService'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { fetchPicture } from '../../../core/media/fetchPicture.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { exists } from '../../../files/presence.ts'

/** Creates a shortcut that starts an instance without the launcher's window. */
export async function createLaunchShortcut(app: LauncherApp, options: LaunchShortcutOptions): Promise<void> {
  const { icon: iconUrl, instancePath, userId } = options
  const isWindows = app.platform.os === 'windows'
  const icon = join(instancePath, isWindows ? 'icon.ico' : 'icon.png')
  const picture = iconUrl && (await fetchPicture(app.protocol, iconUrl))
  if (picture) await writeFile(icon, isWindows ? await toIcon(picture).catch(() => picture) : picture)

  // Without this extension, the desktop does not recognise the file as a shortcut.
  const ending = isWindows ? '.lnk' : '.desktop'
  const destination = resolve(options.destination)
  const path = destination.toLowerCase().endsWith(ending) ? destination : destination + ending
  await makeFolder(dirname(path))
  const isCreated = await app.shell.createShortcut(path, {
    // Some desktops drop an empty argument. "anybody" is no account's id, and so stands for the first account.
    args: ['launch', userId || 'anybody', instancePath],
    icon: (await exists(icon)) ? icon : undefined,
  })
  if (!isCreated) throw new AnyError('LaunchShortcutError', `The system did not let the launcher write the shortcut "${path}".`)
}

async function toIcon(picture: Buffer): Promise<Buffer> {
  const { default: pngToIco } = await import('png-to-ico')
  return pngToIco(picture)
}
