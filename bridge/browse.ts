import { createServiceChannels } from './client/createServiceChannels.ts'
import { createWindowController } from './client/createWindowController.ts'
import { connect } from './connection.ts'

// Bridge of the window in which the user installs other pages for the launcher.

const connection = connect()

window.windowController = createWindowController(connection)
window.serviceChannels = createServiceChannels(connection)
window.appsHost = {
  getInstalledApps: () => connection.invoke('get-installed-apps'),
  installApp: (url) => connection.invoke('install-app', url),
  uninstallApp: (url) => connection.invoke('uninstall-app', url),
  getAppInfo: (url) => connection.invoke('get-app-info', url),
  getDefaultApp: () => connection.invoke('get-default-app'),
  bootAppByUrl: (url) => connection.invoke('launch-app', url),
  createShortcut: (url) => connection.invoke('create-app-shortcut', url),
}
