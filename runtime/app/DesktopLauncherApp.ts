import { join } from 'node:path'
import type { DesktopHost } from '#host/DesktopHost'
import { LauncherApp } from '../core/LauncherApp.ts'
import { LAUNCHER_NAME } from '../core/launcherName.ts'
import { createKeyringKey } from '../core/secrets/createKeyringKey.ts'
import { EncryptedSecretStorage } from '../core/secrets/EncryptedSecretStorage.ts'
import { answerPageRequest } from '../windows/answerPageRequest.ts'
import { createBuiltinAppManifest } from '../windows/apps/builtinAppManifest.ts'
import { LauncherAppController } from '../windows/LauncherAppController.ts'
import { createDesktopShell } from './createDesktopShell.ts'
import { definedPlugins } from './plugins.ts'
import { noUpdater } from './update/noUpdater.ts'

/** The built pages lie beside the folder of the main program. */
const PAGE_FOLDER = join(import.meta.dirname, '../renderer')

/** The launcher as it runs on a user's desktop. */
export class DesktopLauncherApp extends LauncherApp {
  constructor(host: DesktopHost) {
    super({
      host,
      shell: createDesktopShell(host),
      builtinAppManifest: createBuiltinAppManifest(),
      env: getEnv(host),
      plugins: definedPlugins,
      createSecretStorage: (app) =>
        new EncryptedSecretStorage(join(app.appDataPath, 'secret'), createKeyringKey(LAUNCHER_NAME, app.logger.error)),
      createController: (app) => new LauncherAppController(app),
      createUpdater: () => noUpdater,
    })
    host.setRequestHandler((request) => answerPageRequest(this, PAGE_FOLDER, request))
  }

  protected override setup() {
    this.host.on('window-all-closed', () => this.emit('window-all-closed'))
    this.host.on('open-url', (url) => this.openLink(url))
    this.host.on('second-instance', (args) => {
      const last = args.at(-1)
      if (last?.startsWith(`${LAUNCHER_NAME}://`)) this.openLink(last)
      else this.emit('second-instance', [process.execPath, ...args])
    })
    return super.setup()
  }

  /** Follows a link to the launcher that the user opened elsewhere. */
  private openLink(url: string) {
    void this.controller.showMainWindow()
    this.protocol.handle({ url }).catch(this.logger.error)
  }
}

/** How the program was installed. */
function getEnv(host: DesktopHost) {
  if (process.env.APPIMAGE) return 'appimage'
  return host.getPath('exe').includes('WindowsApps') ? 'appx' : 'raw'
}
