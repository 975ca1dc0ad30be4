import { createDesktopHost } from '#host/createDesktopHost'
import packageFile from '../../package.json' with { type: 'json' }
import { installStackFormat } from '../core/stackFormat.ts'
import { getInternalPageUrl } from '../windows/internalPages.ts'
import { LAUNCHER_NAME } from '../core/launcherName.ts'

installStackFormat()
const host = createDesktopHost({
  name: LAUNCHER_NAME,
  title: 'Ostrel Launcher',
  version: packageFile.version,
  trustedOrigin: new URL(getInternalPageUrl('')).origin,
  // Their names change with their content.
  lastingFiles: getInternalPageUrl('assets/'),
})

// A second start hands its arguments to the running launcher and ends, before anything touches the files of that one.
if (await host.requestSingleInstanceLock()) await startLauncher()
else host.quit()

/** Loads the launcher itself only now: the desktop gets its windows ready meanwhile, and a second start needs none of it. */
async function startLauncher() {
  const secondStarts: string[][] = []
  const keep = (args: string[]) => void secondStarts.push(args)
  host.on('second-instance', keep)
  const { createLauncherApp } = await import('./createLauncherApp.ts')
  const launcher = createLauncherApp(host)
  const started = launcher.start()
  host.off('second-instance', keep)
  for (const args of secondStarts) host.emit('second-instance', args)
  try {
    await started
  } catch (error) {
    launcher.logger.error(error as Error)
    if (host.getWindows().length > 0) return
    // Without a window nobody could end the program.
    console.error(error)
    await launcher.dispose()
    host.exit(1)
  }
}
