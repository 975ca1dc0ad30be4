import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { MinecraftFolder } from './MinecraftFolder.ts'

/** The jar of the game itself, which all versions for that game share. */
export const getGameJar = (folder: MinecraftFolder, { minecraftVersion }: Pick<ResolvedVersion, 'minecraftVersion'>, side?: LaunchSide) =>
  folder.getVersionJar(minecraftVersion, side)
