/*
 * Turns the files in an instance's `screenshots` folder into media URLs, and shows the file behind
 * such a URL in the system's file manager. A missing folder is expected, as the listing goes
 * through `readdirIfPresent`.
 */
import { join } from 'node:path'
import type { InstanceScreenshotServiceMethods } from '#shared/services/InstanceScreenshotService'
import { InstanceScreenshotServiceKey } from '#shared/services/keys'
import { getMediaUrl } from '#shared/util/getMediaUrl'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { LauncherAppKey } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { exists, readdirIfPresent } from '../files/presence.ts'

@ExposeServiceKey(InstanceScreenshotServiceKey)
export class InstanceScreenshotService extends AbstractService implements InstanceScreenshotServiceMethods {
  constructor(@Inject(LauncherAppKey) app: LauncherApp) {
    super(app)
  }

  async getScreenshots(instancePath: string) {
    const folder = join(instancePath, 'screenshots')
    const names = await readdirIfPresent(folder)
    return names.map((name) => getMediaUrl(join(folder, name)))
  }

  async showScreenshot(url: string) {
    // `searchParams.get` has already undone the percent encoding, so decoding again would spoil
    // names that contain `%`. Text that is no URL rejects the call.
    const path = new URL(url).searchParams.get('path')
    if (path && (await exists(path))) this.app.shell.showItemInFolder(path)
  }
}
