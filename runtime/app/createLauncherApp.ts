/*
 * Assembles the real launcher from a desktop host: shell, manifest, plugins, secret storage and
 * window controller. The two factories run inside the constructor and get the app while it is
 * still being built, after its registry exists.
 */
import { join } from 'node:path'
import type { DesktopHost } from '#host/DesktopHost'
import { LAUNCHER_NAME } from '../core/launcherName.ts'
import { createKeyringKey } from '../core/secrets/createKeyringKey.ts'
import { EncryptedSecretStorage } from '../core/secrets/EncryptedSecretStorage.ts'
import { answerPageRequest } from '../windows/answerPageRequest.ts'
import { createBuiltinAppManifest } from '../windows/apps/builtinAppManifest.ts'
import { controllerPlugins } from '../windows/controllerPlugins.ts'
import { LauncherAppController } from '../windows/LauncherAppController.ts'
import { createDesktopShell } from './createDesktopShell.ts'
import { DesktopLauncherApp } from './DesktopLauncherApp.ts'
import { definedPlugins } from './plugins.ts'

const PAGE_FOLDER = join(import.meta.dirname, '../renderer')

export function createLauncherApp(host: DesktopHost): DesktopLauncherApp {
  const launcher = new DesktopLauncherApp({
    host,
    shell: createDesktopShell(host),
    builtinAppManifest: createBuiltinAppManifest(),
    env: getEnv(host),
    plugins: definedPlugins,
    createSecretStorage(app) {
      const secrets = new EncryptedSecretStorage(join(app.appDataPath, 'secret'), createKeyringKey(LAUNCHER_NAME, app.logger.error))
      // Secrets still waiting to be written are stored when the app disposes its services, before
      // the program ends.
      app.registryDisposer(() => secrets.storeWaiting())
      return secrets
    },
    createController: (app) => new LauncherAppController(app, controllerPlugins),
  })
  // Set only after construction, since answering a page request needs the finished launcher.
  host.setRequestHandler((request) => answerPageRequest(launcher, PAGE_FOLDER, request))
  return launcher
}

/** Returns how the program was installed. */
function getEnv(host: DesktopHost) {
  // The AppImage runtime sets this variable, while Windows keeps packaged apps in a folder named
  // `WindowsApps`.
  if (process.env.APPIMAGE) return 'appimage'
  return host.getPath('exe').includes('WindowsApps') ? 'appx' : 'raw'
}
