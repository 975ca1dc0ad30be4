/*
 * Installs Forge or NeoForge and returns the id of the new version. Each task builds Maven
 * coordinates, waits for the installer's download and then takes the jar's path from
 * `download.options.destination`. Forge for Minecraft 1.4 is merged into the game's jar directly.
 * Everything else goes through `runInstaller`, which looks into the jar to tell new installers
 * from old ones, and runs the profile's processors if a profile comes back instead of an id.
 */
import { AnyError } from '#shared/exceptions/AnyError'
import { NEOFORGED_MAVEN } from '#shared/network/services'
import { task, type TaskRoutine } from '../../../core/tasks/TaskRoutine.ts'
import { joinUrl } from '../../../network/download/urls.ts'
import { FORGE_MAVEN } from '../../../network/services.ts'
import { MinecraftFolder, type MinecraftLocation } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'
import { DownloadInstallerTask } from './DownloadInstallerTask.ts'
import { getForgeArtifactVersions, getNeoForgedName, type ForgeVersion } from './forgeVersions.ts'
import { installByProfileTask } from './installByProfile.ts'
import { installFromUniversalJar, installFromVersionInfo } from './legacyForge.ts'
import { unpackInstaller, withInstaller } from './unpackInstaller.ts'

/** Installs Forge on an installed version of the game, and returns the id of the new version. */
export function installForgeTask(forge: ForgeVersion, location: MinecraftLocation, options: InstallerOptions) {
  return task('installForge', async function () {
    const folder = MinecraftFolder.from(location)
    const { mcversion, installer: listed } = forge
    // The download gets all these coordinates, but the new version and the errors are named after
    // the first.
    const names = getForgeArtifactVersions(forge).map((version) => `net.minecraftforge:forge:${version}`)
    // For Minecraft 1.4, Forge has no installer, only a jar with the loader.
    if (mcversion.startsWith('1.4.')) {
      // Refused before the download, as the merge needs the client's jar.
      if (options.side === 'server') throw noServer(names[0]!)
      // The suffix after "@" is the file's extension, which would otherwise be "jar".
      const jars = names.map((name) => `${name}:universal@zip`)
      const download = new DownloadInstallerTask({ names: jars, repository: FORGE_MAVEN, listed }, folder, options)
      await this.yield(download)
      return installFromUniversalJar(download.options.destination, folder, names[0]!, mcversion)
    }
    const installers = names.map((name) => `${name}:installer`)
    const download = new DownloadInstallerTask({ names: installers, repository: FORGE_MAVEN, listed }, folder, options)
    // `runInstaller` is a plain function, so it needs this routine as its `this` to run subtasks.
    return runInstaller.call(this, download, folder, names[0]!, mcversion, options)
  })
}

/** Like `installForgeTask`, for NeoForge. */
export function installNeoForgedTask(minecraft: string, version: string, location: MinecraftLocation, options: InstallerOptions) {
  return task('installForge', async function () {
    const folder = MinecraftFolder.from(location)
    const name = getNeoForgedName(minecraft, version)
    const repository = joinUrl(NEOFORGED_MAVEN, 'releases/')
    // Mirrors have Forge and NeoForge in one repository. Officially, each has its own.
    const mavenHost = options.mavenHost?.map((host) => (host === FORGE_MAVEN ? repository : host))
    // Only the download gets the replaced hosts. `runInstaller` below still gets the caller's own
    // list.
    const download = new DownloadInstallerTask({ names: [`${name}:installer`], repository }, folder, { ...options, mavenHost })
    return runInstaller.call(this, download, folder, name, minecraft, options)
  })
}

/**
 * Installs a loader with the installer that its makers publish.
 * @param name Maven coordinate of the loader
 */
async function runInstaller(
  this: TaskRoutine,
  download: DownloadInstallerTask,
  folder: MinecraftFolder,
  name: string,
  minecraft: string,
  options: InstallerOptions,
): Promise<string> {
  // Must finish first: the next line opens the file that it saves.
  await this.yield(download)
  const installed = await withInstaller(download.options.destination, async (installer) => {
    // Without a side, the client is installed.
    if (installer.entries['version.json']) return unpackInstaller(installer, folder, name, minecraft, options.side ?? 'client')
    if (options.side === 'server') throw noServer(name)
    return installFromVersionInfo(installer, folder, minecraft)
  })
  // A string is the id of a version that is already complete. Otherwise it is a profile, whose
  // processors must still run.
  if (typeof installed === 'string') return installed
  await this.concat(installByProfileTask(installed, folder, options))
  return installed.version
}

/**
 * Only creates the error, so that the `throw` stays visible to the callers.
 */
const noServer = (name: string) => new AnyError('NoServerError', `There is no installer for servers with ${name}`)
