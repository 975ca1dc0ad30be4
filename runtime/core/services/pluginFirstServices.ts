import { once } from 'node:events'
import { BaseServiceKey, InstanceServiceKey, JavaServiceKey, LaunchServiceKey, ThemeServiceKey, UserServiceKey, VersionServiceKey } from '#shared/services/keys'
import type { ServiceKey } from '#shared/services/ServiceKey'
import type { LauncherApp } from '../LauncherApp.ts'
import { kFindService } from './findService.ts'

/** Services in the order in which the first page of the main window calls them. */
const FIRST_SERVICES = [InstanceServiceKey, BaseServiceKey, VersionServiceKey, JavaServiceKey, UserServiceKey, ThemeServiceKey, LaunchServiceKey]

/** Creates the services of the first page before it calls them. Starting earlier would delay the window. */
export async function pluginFirstServices(app: LauncherApp) {
  const [findService] = await Promise.all([app.registry.get(kFindService), once(app.host, 'window-opening')])
  // One by one, so that requests of the window are answered in between. Errors are reported when the page calls the service.
  for (const key of FIRST_SERVICES) await findService(key as ServiceKey).catch(() => {})
}
