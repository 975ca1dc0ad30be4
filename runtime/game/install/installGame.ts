import type { MinecraftVersionEntry } from '#shared/services/InstallService'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { MinecraftFolder, type MinecraftLocation } from '../versions/MinecraftFolder.ts'
import { Version } from '../versions/Version.ts'
import { installAssetsTask } from './installAssets.ts'
import type { InstallerOptions } from './InstallerOptions.ts'
import { installLibrariesTask } from './installLibraries.ts'
import { InstallJarTask, InstallJsonTask } from './installVersion.ts'

/** After the version file, everything is downloaded in parallel, as the network would be idle between sequential steps. */
export function installGameTask(entry: MinecraftVersionEntry, location: MinecraftLocation, options: InstallerOptions) {
  return task('version', async function () {
    const folder = MinecraftFolder.from(location)
    await this.yield(new InstallJsonTask(entry, folder, options))
    const version = await Version.parse(folder, entry.id)
    const jar = version.downloads.client ? [new InstallJarTask(version, options)] : []
    const parts = [...jar, installLibrariesTask(version, options), installAssetsTask(version, options)]
    // If one file fails, finish the other downloads: a large one would otherwise be lost half-way.
    await this.all(parts, { throwErrorImmediately: false })
  })
}
