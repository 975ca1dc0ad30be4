import { once } from 'node:events'
import { BaseServiceKey, InstanceServiceKey, JavaServiceKey, LaunchServiceKey, ThemeServiceKey, UserServiceKey, VersionServiceKey } from '#shared/services/keys'
import type { ServiceKey } from '#shared/services/ServiceKey'
import type { LauncherApp } from '../LauncherApp.ts'
import { kFindService } from './findService.ts'

/** What the first page of the main window asks, in the order in which it needs the answers. */
const FIRST_SERVICES = [InstanceServiceKey, BaseServiceKey, VersionServiceKey, JavaServiceKey, UserServiceKey, ThemeServiceKey, LaunchServiceKey]

/** Builds the services of the first page before it asks them, so that they answer at once. Earlier it would hold up the window. */
export async function pluginFirstServices(app: LauncherApp) {
  const [findService] = await Promise.all([app.registry.get(kFindService), once(app.host, 'window-opening')])
  // One after the other, so that the window never waits long. One that fails tells the page when it asks.
  for (const key of FIRST_SERVICES) await findService(key as ServiceKey).catch(() => {})
}
