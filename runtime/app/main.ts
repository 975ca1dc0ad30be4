import { createDesktopHost } from '#host/createDesktopHost'
import { DesktopLauncherApp } from './DesktopLauncherApp.ts'

const host = createDesktopHost()

// A second start hands its arguments to the running launcher and ends, before anything touches the files of that one.
if (await host.requestSingleInstanceLock()) await new DesktopLauncherApp(host).start()
else host.quit()
