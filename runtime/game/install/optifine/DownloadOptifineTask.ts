import { BMCL_MIRROR_URL } from '#shared/network/services'
import type { OptifineVersion } from '#shared/services/InstallService'
import { CancelledError } from '../../../core/tasks/BaseTask.ts'
import type { TaskRoutine } from '../../../core/tasks/TaskRoutine.ts'
import { getDownloadBaseOptions } from '../../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../../network/download/DownloadTask.ts'
import { ZipValidator } from '../../../network/download/validators.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { getOptifineFullVersion, readOptifineDownloadUrl } from './optifineSite.ts'

/** Returns a URL for the download of OptiFine's jar. */
export type OptifineSource = () => Promise<string>

/**
 * Returns the sources for OptiFine's jar, in the order in which they are tried.
 * @param isSiteFirst whether OptiFine's own site is tried before the mirror
 */
export function getOptifineSources(version: OptifineVersion, isSiteFirst: boolean, send: typeof fetch): OptifineSource[] {
  const path = `${getOptifineFullVersion(version).split('_')[0]}/${version.type}/${version.patch}`
  const sources = [() => readOptifineDownloadUrl(send, version), async () => `${BMCL_MIRROR_URL}/optifine/${path}`]
  return isSiteFirst ? sources : sources.reverse()
}

/** Instances that have OptiFine as a mod link to this file. */
export function getOptifineJar(folder: MinecraftFolder, version: OptifineVersion): string {
  const name = getOptifineFullVersion(version)
  return folder.getLibraryByPath(`optifine/OptiFine/${name}/OptiFine-${name}-universal.jar`)
}

/** Downloads OptiFine's jar from the first source that works. If all fail, the first one's error is thrown. */
export async function downloadOptifine(
  install: TaskRoutine<any>,
  version: OptifineVersion,
  sources: OptifineSource[],
  folder: MinecraftFolder,
  options: InstallerOptions,
): Promise<void> {
  const failures: unknown[] = []
  for (const findUrl of sources) {
    try {
      return await install.yield(new DownloadOptifineTask(version, await findUrl(), folder, options))
    } catch (error) {
      if (error instanceof CancelledError) throw error
      failures.push(error)
    }
  }
  throw failures[0]
}

/** Always downloads the jar again, as there is no digest to compare it with. */
class DownloadOptifineTask extends DownloadTask {
  constructor(version: OptifineVersion, url: string, folder: MinecraftFolder, options: InstallerOptions) {
    super({ ...getDownloadBaseOptions(options), url, destination: getOptifineJar(folder, version), validator: new ZipValidator(), skipPrevalidate: true })
    this.setName('download')
  }
}
