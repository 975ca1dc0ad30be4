import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { ModpackHandler, ModpackType } from '../ModpackHandler.ts'
import { ModpackService } from '../ModpackService.ts'

/** Registers a handler when `ModpackService` is created. Handlers are tried in the order of their registration. */
export async function registerModpackHandler(app: LauncherApp, type: ModpackType, handler: ModpackHandler) {
  const service = await app.registry.get(ModpackService)
  service.registerHandler(type, handler)
}
