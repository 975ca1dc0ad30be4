/*
 * Places the shared OptiFine jar in the mods folder of one instance. The jar on disk is measured
 * first and compared with the size that the first source reports, and a download runs if it is
 * missing or differs. The link or copy comes after that, so a failed download leaves the
 * instance's mods as they were.
 */
import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import type { OptifineVersion } from '#shared/services/InstallService'
import { task } from '../../../core/tasks/TaskRoutine.ts'
import { linkWithTimeoutOrCopy, replaceBy } from '../../../files/links.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { downloadOptifine, getOptifineJar, type OptifineSource } from './DownloadOptifineTask.ts'
import { getOptifineFullVersion } from './optifineSite.ts'

/** Adds OptiFine to the mods of an instance. All instances share one file, which is downloaded again only if its size has changed. */
export function installOptifineModTask(
  version: OptifineVersion,
  sources: OptifineSource[],
  folder: MinecraftFolder,
  instancePath: string,
  options: InstallerOptions,
) {
  return task('installOptifine', async function () {
    const jar = getOptifineJar(folder, version)
    const size = await stat(jar).then(
      (stats) => stats.size,
      () => 0,
    )
    // A missing or empty jar has size 0 and is downloaded without asking for its size. An unknown
    // size falls back to the local one: with 500 bytes on disk and no answer, 500 is compared with
    // 500 and the jar stays.
    if (!size || size !== ((await fetchSize(sources[0]!, options.fetch)) ?? size)) await downloadOptifine(this, version, sources, folder, options)
    const mods = join(instancePath, 'mods')
    try {
      await makeFolder(mods)
      await replaceBy(join(mods, `OptiFine-${getOptifineFullVersion(version)}.jar`), (beside) => linkWithTimeoutOrCopy(jar, beside))
    } catch (cause) {
      throw new InternalError('OptifineCopyError', `Failed to copy OptiFine to mods folder. ${(cause as NodeJS.ErrnoException).code}`, { cause })
    }
  })
}

/** Size of a file on its server, in bytes, if the server sends it. */
async function fetchSize(findUrl: OptifineSource, send: typeof fetch): Promise<number | undefined> {
  // A failure to find the URL or to reach the server counts as an unknown size, so it does not
  // stop the installation.
  const response = await findUrl()
    .then((url) => send(url, { method: 'HEAD' }))
    .catch(() => undefined)
  const length = response?.ok && response.headers.get('content-length')
  return length ? Number(length) : undefined
}
