import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { APP_INSTALLER_FILE, DOWNLOAD_PAGE } from '../../network/services.ts'

// Updates that the system or the user has to install, as the launcher cannot.

/** Opens the Windows App Installer with the file for the update, and exits, so that it can replace the launcher. */
export const downloadAppInstallerTask = (app: LauncherApp) =>
  task('downloadAppInstaller', async function () {
    const destination = join(await app.host.findUserFolder('downloads'), 'Ostrel.appinstaller')
    const options = await app.registry.get(kDownloadOptions)
    await this.yield(new DownloadTask({ ...options, url: APP_INSTALLER_FILE, destination }))
    app.shell.showItemInFolder(destination)
    await sleep(1000)
    await app.host.shell.openPath(destination)
    app.exit()
  })

/** Opens the web page from which the user can download the new version. */
export const hintUserDownloadTask = (app: LauncherApp) => task('hintUserDownload', async () => void (await app.shell.openInBrowser(DOWNLOAD_PAGE)))
