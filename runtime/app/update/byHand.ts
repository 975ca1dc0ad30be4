import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { APP_INSTALLER_FILE, DOWNLOAD_PAGE } from '../../network/services.ts'

// What the launcher cannot replace by itself is installed by the system, or by the user.

/** Gives the Windows App Installer the file by which it updates the launcher. The launcher ends, to be out of its way. */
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

/** Leads the user to the page with the new version. */
export const hintUserDownloadTask = (app: LauncherApp) => task('hintUserDownload', async () => void (await app.shell.openInBrowser(DOWNLOAD_PAGE)))
