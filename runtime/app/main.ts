import { createDesktopHost } from '#host/createDesktopHost'
import { installStackFormat } from '../logs/stackFormat.ts'
import { DesktopLauncherApp } from './DesktopLauncherApp.ts'

installStackFormat()
const host = createDesktopHost()

// A second start hands its arguments to the running launcher and ends, before anything touches the files of that one.
if (await host.requestSingleInstanceLock()) await new DesktopLauncherApp(host).start()
else host.quit()
