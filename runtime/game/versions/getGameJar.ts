import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { MinecraftFolder } from './MinecraftFolder.ts'

type GameVersion = Pick<ResolvedVersion, 'minecraftVersion' | 'jarVersion'>

/** The jar of the game itself, which all versions for that game share, but for those that stand alone with their own. */
export function getGameJar(folder: MinecraftFolder, { minecraftVersion, jarVersion }: GameVersion, side?: LaunchSide): string {
  return folder.getVersionJar((side !== 'server' && jarVersion) || minecraftVersion, side)
}
