import type { LaunchSide } from '#shared/launch/LaunchRequest'
import { FABRIC_META, QUILT_META } from '#shared/network/services'
import { replaceFile } from '../../files/replaceFile.ts'
import { joinUrl } from '../../network/download/urls.ts'
import { MinecraftFolder, type MinecraftLocation } from '../versions/MinecraftFolder.ts'

interface FabricOptions {
  minecraft: MinecraftLocation
  minecraftVersion: string
  /** Version of Fabric or Quilt. */
  version: string
  /** Whether to install for the client or the server. Default: "client". */
  side?: LaunchSide
  read(address: string): Promise<object>
}

export const getFabricVersionId = (minecraftVersion: string, version: string) => `${minecraftVersion}-fabric${version}`
export const getQuiltVersionId = (minecraftVersion: string, version: string) => `${minecraftVersion}-quilt${version}`

/** Writes the version file for the game with Fabric. The libraries are installed later. */
export function installFabric(options: FabricOptions): Promise<string> {
  return writeProfile(options, joinUrl(FABRIC_META, 'v2'), getFabricVersionId(options.minecraftVersion, options.version))
}

/** Like `installFabric`, for Quilt. Its metadata server has the same structure. */
export function installQuiltVersion(options: FabricOptions): Promise<string> {
  return writeProfile(options, joinUrl(QUILT_META, 'v3'), getQuiltVersionId(options.minecraftVersion, options.version))
}

async function writeProfile({ minecraft, minecraftVersion, version, side, read }: FabricOptions, service: string, id: string) {
  const folder = MinecraftFolder.from(minecraft)
  const path = side === 'server' ? folder.getVersionServerJson(id) : folder.getVersionJson(id)
  const names = [minecraftVersion, version].map(encodeURIComponent).join('/')
  const profile = await read(`${service}/versions/loader/${names}/${side === 'server' ? 'server' : 'profile'}/json`)
  await replaceFile(path, JSON.stringify({ ...profile, id }))
  return id
}
