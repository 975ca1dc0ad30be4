import { BMCL_MIRROR_URL } from '#shared/network/services'
import type { OptifineVersion } from '#shared/services/InstallService'
import { getDownloadBaseOptions } from '../../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../../network/download/DownloadTask.ts'
import { ZipValidator } from '../../../network/download/validators.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { getOptifineFullVersion, readOptifineDownloadUrl } from './optifineSite.ts'

/** @param isSiteFirst whether OptiFine's own site is asked, not the mirror */
export async function getOptifineDownloadUrl(version: OptifineVersion, isSiteFirst: boolean, send: typeof fetch): Promise<string> {
  if (isSiteFirst) return readOptifineDownloadUrl(send, version)
  return `${BMCL_MIRROR_URL}/optifine/${getOptifineFullVersion(version).split('_')[0]}/${version.type}/${version.patch}`
}

/** Where OptiFine's own jar is kept. Instances that have it among their mods share the file. */
export function getOptifineJar(folder: MinecraftFolder, version: OptifineVersion): string {
  const name = getOptifineFullVersion(version)
  return folder.getLibraryByPath(`optifine/OptiFine/${name}/OptiFine-${name}-universal.jar`)
}

/** Fetches that jar anew: nobody publishes its digest. The old one stays until the new one is known to be whole. */
export class DownloadOptifineTask extends DownloadTask {
  constructor(version: OptifineVersion, url: string, folder: MinecraftFolder, options: InstallerOptions) {
    super({ ...getDownloadBaseOptions(options), url, destination: getOptifineJar(folder, version), validator: new ZipValidator(), skipPrevalidate: true })
    this.setName('download')
  }
}
