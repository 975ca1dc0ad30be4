/*
 * Creates the tray icon with its menu and keeps both up to date with the theme and the settings.
 * The options are built anew for each update, so labels and icon follow the current language and
 * theme. The menu's handlers act on the controller or the app, and the update check reports its
 * result through the host.
 */
import type { TrayOptions } from '#host/DesktopHost'
import { BaseServiceKey } from '#shared/services/keys'
import { isNewerVersion } from '#shared/updates/isNewerVersion'
import { kSettings } from '../core/registry/keys.ts'
import { kFindService } from '../core/services/findService.ts'
import { UPDATE_BASE_URL } from '../network/services.ts'
import type { LauncherAppController } from './LauncherAppController.ts'

export async function trayPlugin(this: LauncherAppController) {
  const { app } = this
  const getBaseService = async () => (await app.registry.get(kFindService))(BaseServiceKey)

  /** Checks for updates. Shows the result as a notification, as no window may be visible. */
  const checkUpdate = async () => {
    const service = await getBaseService()
    // A failure becomes a value instead of an exception, so that the user hears of it as well.
    const hasFailed = await service.checkUpdate().then(
      () => false,
      () => true,
    )
    // Read after the check, to use what it found. A failure takes precedence over information from
    // an earlier check. Otherwise 2.0.0 is announced to a launcher of version 1.0.0, and an equal
    // version counts as none.
    const { updateInfo } = await service.getSettings()
    const isNewer = !!updateInfo && isNewerVersion(updateInfo.name, app.version)
    const outcome = hasFailed ? 'failed' : isNewer ? 'available' : 'none'
    await app.host.showNotification({
      title: this.i18n.t('checkUpdate'),
      body: this.i18n.t(`update.${outcome}`, { version: updateInfo?.name }),
      icon: app.builtinAppManifest.iconSets?.darkDockIcon,
      onClick: () => this.requireFocus(),
    })
  }

  const getOptions = (): TrayOptions => ({
    icon: this.getIcon('trayIcon')!,
    tooltip: this.i18n.t('title'),
    menu: [
      { label: this.i18n.t('showLauncher'), onClick: () => void this.showMainWindow() },
      ...(UPDATE_BASE_URL ? [{ label: this.i18n.t('checkUpdate'), onClick: () => void checkUpdate() }] : []),
      ...(app.platform.os === 'windows'
        ? [
            { label: this.i18n.t('browseApps'), onClick: () => void this.createBrowseWindow() },
            { label: this.i18n.t('makeDesktopShortcut'), onClick: async () => (await getBaseService()).makeDesktopShortcut() },
          ]
        : []),
      'separator',
      { label: this.i18n.t('showDiagnosis'), onClick: () => this.openDevTools() },
      { label: this.i18n.t('relaunch'), onClick: () => void app.relaunch([]) },
      { label: this.i18n.t('quit'), onClick: () => void app.quit() },
    ],
  })

  await app.waitEngineReady()
  this.tray = await app.host.createTray(getOptions())
  // Without a tray there is nothing to update or destroy, so no listeners are added.
  if (!this.tray) return
  app.registryDisposer(() => this.tray?.destroy())

  const update = () => this.tray?.update(getOptions())
  app.host.on('theme-updated', update)
  const settings = await app.registry.get(kSettings)
  settings.subscribe('config', update)
  settings.subscribe('localeSet', update)
  // Catches up with changes between the creation of the tray and the subscriptions, such as a
  // language set while the settings were awaited.
  update()
}
