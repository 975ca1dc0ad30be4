/*
 * Picks the icon by a fixed order of precedence, in which the first match wins: server, own icon,
 * then the runtime.
 */
import type { Instance } from '#shared/instances/Instance'
import type { ServerStatus } from '#shared/servers/ServerStatus'
import { BuiltinImages } from '../../kit/BuiltinImages.ts'

/** Returns the URL of an instance's icon. @param status last known status of the instance's server */
export function getInstanceIcon({ server, icon, runtime }: Instance, status?: ServerStatus): string {
  // The placeholder does not count as a favicon, so an instance without `server` can still show
  // its own icon.
  if (status?.favicon && status.favicon !== BuiltinImages.unknownServer) return status.favicon
  if (server) return BuiltinImages.unknownServer
  if (icon) return icon
  // With both `forge` and `optifine`, the Forge picture is used.
  if (runtime.forge) return BuiltinImages.forge
  if (runtime.neoForged) return BuiltinImages.neoForged
  if (runtime.labyMod) return BuiltinImages.labyMod
  if (runtime.fabricLoader) return BuiltinImages.fabric
  if (runtime.quiltLoader) return BuiltinImages.quilt
  if (runtime.optifine) return BuiltinImages.optifine
  return runtime.minecraft ? BuiltinImages.minecraft : BuiltinImages.craftingTable
}
