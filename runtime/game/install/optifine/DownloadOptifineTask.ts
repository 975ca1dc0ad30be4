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

/** Finds the address of OptiFine's own jar. */
export type OptifineSource = () => Promise<string>

/** @param isSiteFirst whether OptiFine's own site is asked before the mirror */
export function getOptifineSources(version: OptifineVersion, isSiteFirst: boolean, send: typeof fetch): OptifineSource[] {
  const path = `${getOptifineFullVersion(version).split('_')[0]}/${version.type}/${version.patch}`
  const sources = [() => readOptifineDownloadUrl(send, version), async () => `${BMCL_MIRROR_URL}/optifine/${path}`]
  return isSiteFirst ? sources : sources.reverse()
}

/** Where that jar is kept. Instances that have it among their mods share the file. */
export function getOptifineJar(folder: MinecraftFolder, version: OptifineVersion): string {
  const name = getOptifineFullVersion(version)
  return folder.getLibraryByPath(`optifine/OptiFine/${name}/OptiFine-${name}-universal.jar`)
}

/** Fetches the jar, as a step of an install, from the first source that gives a good one. Fails like the first of all. */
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

/** Fetches the jar anew: nobody publishes its digest. The old one stays until the new one is known to be whole. */
class DownloadOptifineTask extends DownloadTask {
  constructor(version: OptifineVersion, url: string, folder: MinecraftFolder, options: InstallerOptions) {
    super({ ...getDownloadBaseOptions(options), url, destination: getOptifineJar(folder, version), validator: new ZipValidator(), skipPrevalidate: true })
    this.setName('download')
  }
}
