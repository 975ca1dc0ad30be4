import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { MinecraftFolder } from './MinecraftFolder.ts'

/** The jar of the game itself. A version that builds on others uses the one of the game's own version. */
export function getGameJar(
  folder: MinecraftFolder,
  { id, inheritances, minecraftVersion }: Pick<ResolvedVersion, 'id' | 'inheritances' | 'minecraftVersion'>,
  side?: LaunchSide,
): string {
  return folder.getVersionJar(inheritances.length === 1 ? id : minecraftVersion, side)
}
