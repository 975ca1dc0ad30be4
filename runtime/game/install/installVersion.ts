import type { MinecraftVersionEntry } from '#shared/services/InstallService'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { getDownloadBaseOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { JsonValidator } from '../../network/download/validators.ts'
import { getGameJar } from '../versions/getGameJar.ts'
import { MinecraftFolder, type MinecraftLocation } from '../versions/MinecraftFolder.ts'
import { Version } from '../versions/Version.ts'
import type { InstallerOptions } from './InstallerOptions.ts'

/** Fetches the file that describes a version. */
export class InstallJsonTask extends DownloadTask {
  constructor(version: MinecraftVersionEntry, folder: MinecraftFolder, options: InstallerOptions = {}) {
    // The game's makers publish each of these files under an address that holds its digest.
    const hash = /\/([\da-f]{40})\//i.exec(version.url)?.[1]
    super({
      ...getDownloadBaseOptions(options),
      url: options.json?.(version) ?? version.url,
      destination: folder.getVersionJson(version.id),
      validator: hash ? { algorithm: 'sha1', hash } : new JsonValidator(),
    })
    this.setName('json', { id: version.id })
  }
}

/** Fetches the game itself. */
export class InstallJarTask extends DownloadTask {
  constructor(version: ResolvedVersion, options: InstallerOptions = {}) {
    const { side = 'client', client } = options
    const download = version.downloads[side]
    if (!download) throw new Error(`Cannot find downloadable jar in ${side}`)
    super({
      ...getDownloadBaseOptions(options),
      url: (side === 'client' && client?.(version)) || download.url,
      destination: getGameJar(new MinecraftFolder(version.minecraftDirectory), version, side),
      validator: { algorithm: 'sha1', hash: download.sha1 },
      expectedTotal: download.size,
    })
    this.setName('jar', { id: version.id })
  }
}

/** Installs a version of the game, without its libraries and assets. */
export function installVersionTask(entry: MinecraftVersionEntry, location: MinecraftLocation, options: InstallerOptions = {}) {
  return task(
    'version',
    async function () {
      const folder = MinecraftFolder.from(location)
      await this.yield(new InstallJsonTask(entry, folder, options))
      const version = await Version.parse(folder, entry.id)
      const { side = 'client' } = options
      if (version.downloads[side]) await this.yield(new InstallJarTask(version, options))
      if (side === 'server') await writeServerProfile(version, folder)
      return version
    },
    { id: entry.id },
  )
}

/** Describes the plain server in the way in which mod loaders describe theirs. */
async function writeServerProfile({ id, time, releaseTime }: ResolvedVersion, folder: MinecraftFolder) {
  const profile = {
    id,
    type: 'release',
    time,
    releaseTime,
    jar: `net/minecraft/server/${id}/server-${id}-bundled.jar`,
    arguments: { game: [], jvm: [] },
    mainClass: '',
    minimumLauncherVersion: 13,
    libraries: [],
  }
  await replaceFile(folder.getVersionServerJson(id), JSON.stringify(profile, null, 2))
}
