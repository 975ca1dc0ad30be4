import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { MinecraftFolder } from './MinecraftFolder.ts'

type GameVersion = Pick<ResolvedVersion, 'minecraftVersion' | 'jarVersion'>

/** Path of the game's jar. All versions for the same game version share it, except those with a jar of their own. */
export function getGameJar(folder: MinecraftFolder, { minecraftVersion, jarVersion }: GameVersion, side?: LaunchSide): string {
  return folder.getVersionJar((side !== 'server' && jarVersion) || minecraftVersion, side)
}
