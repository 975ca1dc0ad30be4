import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { ModpackHandler, ModpackType } from '../ModpackHandler.ts'
import { ModpackService } from '../ModpackService.ts'

/** Lets the service read one more format, as soon as somebody needs it. The first that was registered is asked first. */
export async function registerModpackHandler(app: LauncherApp, type: ModpackType, handler: ModpackHandler) {
  const service = await app.registry.get(ModpackService)
  service.registerHandler(type, handler)
}
