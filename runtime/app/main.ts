import { createDesktopHost } from '#host/createDesktopHost'
import packageFile from '../../package.json' with { type: 'json' }
import { installStackFormat } from '../logs/stackFormat.ts'
import { getInternalPageUrl } from '../windows/internalPages.ts'
import { DesktopLauncherApp } from './DesktopLauncherApp.ts'
import { LAUNCHER_NAME } from './LauncherApp.ts'

installStackFormat()
const host = createDesktopHost({
  name: LAUNCHER_NAME,
  title: 'Ostrel Launcher',
  version: packageFile.version,
  trustedOrigin: new URL(getInternalPageUrl('')).origin,
})

// A second start hands its arguments to the running launcher and ends, before anything touches the files of that one.
if (await host.requestSingleInstanceLock()) await new DesktopLauncherApp(host).start()
else host.quit()
