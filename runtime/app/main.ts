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
  // These file names contain a hash of the content, so the window can cache the files for good.
  lastingFiles: getInternalPageUrl('assets/'),
})

// A second start passes its arguments to the running launcher, and exits before it touches the launcher's files.
if (await host.requestSingleInstanceLock()) await startLauncher()
else host.quit()

/** Imports the launcher only now: a second start does not need it, and the first window is prepared meanwhile. */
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
    // Exit, as the user could not end a program without a window.
    console.error(error)
    await launcher.dispose()
    host.exit(1)
  }
}
