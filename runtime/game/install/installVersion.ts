/*
 * Installs a game version's file and jar. The version file must be on disk first, because parsing
 * it reveals whether there is a jar for the wanted side, and with which URL, digest and size.
 * `installVersionTask` runs these steps in order and returns the parsed version, adding a separate
 * profile for servers. `InstallJsonTask` and `InstallJarTask` are also exported, for installations
 * that arrange the steps differently.
 */
import { readFile } from 'node:fs/promises'
import type { MinecraftVersionEntry } from '#shared/services/InstallService'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { getDownloadBaseOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { ValidationError, type DownloadValidator } from '../../network/download/validators.ts'
import { getGameJar } from '../versions/getGameJar.ts'
import { MinecraftFolder, type MinecraftLocation } from '../versions/MinecraftFolder.ts'
import { Version } from '../versions/Version.ts'
import type { InstallerOptions } from './InstallerOptions.ts'

/** Validates a version file for which there is no digest: it must have a main class. */
const versionValidator: DownloadValidator = {
  async validate(path) {
    // A file containing just `null` is valid JSON, and the empty object makes it fail the check
    // below instead of the destructuring. Malformed JSON already throws in `JSON.parse`.
    const { mainClass } = JSON.parse(await readFile(path, 'utf8')) ?? {}
    if (!mainClass) throw new ValidationError('BadVersionJson', `${path} does not describe a version`)
  },
}

export class InstallJsonTask extends DownloadTask {
  constructor(version: MinecraftVersionEntry, folder: MinecraftFolder, options: InstallerOptions) {
    // Official URLs of version files contain the file's SHA-1.
    const hash = /\/([\da-f]{40})\//i.exec(version.url)?.[1]
    // The digest is taken from `version.url` even when `options.json` supplies another address, so
    // a mirror must serve exactly the same bytes. In a URL like ".../<40 hex digits>/1.20.1.json",
    // the folder is the hash. Any other form of URL falls back to the check for a main class.
    super({
      ...getDownloadBaseOptions(options),
      url: options.json?.(version) ?? version.url,
      destination: folder.getVersionJson(version.id),
      validator: hash ? { algorithm: 'sha1', hash } : versionValidator,
    })
    this.setName('json', { id: version.id })
  }
}

export class InstallJarTask extends DownloadTask {
  constructor(version: ResolvedVersion, options: InstallerOptions) {
    const { side = 'client' } = options
    const download = version.downloads[side]
    // `installVersionTask` tests for the download beforehand and skips the jar. Other callers get
    // this error before any download is set up.
    if (!download) throw new Error(`There is no ${side} of ${version.id} to download`)
    // `side` is also the name of the option that can override the URL: `options.client` or
    // `options.server`. If that function is absent or returns nothing, the version's own URL is
    // used. The digest and size come from the version in either case.
    super({
      ...getDownloadBaseOptions(options),
      url: options[side]?.(version) ?? download.url,
      destination: getGameJar(new MinecraftFolder(version.minecraftDirectory), version, side),
      validator: { algorithm: 'sha1', hash: download.sha1 },
      expectedTotal: download.size,
    })
    this.setName('jar', { id: version.id })
  }
}

/** Installs a version file and its jar, without libraries and assets. */
export function installVersionTask(entry: MinecraftVersionEntry, location: MinecraftLocation, options: InstallerOptions) {
  return task(
    'version',
    async function () {
      const folder = MinecraftFolder.from(location)
      await this.yield(new InstallJsonTask(entry, folder, options))
      // Parsing reads the file that the previous step has just put in place, so these two lines
      // cannot be swapped.
      const version = await Version.parse(folder, entry.id)
      const { side = 'client' } = options
      // A version may offer no jar for this side. The installation then still succeeds, and a
      // server still gets its profile below.
      if (version.downloads[side]) await this.yield(new InstallJarTask(version, options))
      if (side === 'server') await writeServerProfile(version, folder)
      return version
    },
    { id: entry.id },
  )
}

/** Writes a server's version file for the game without a mod loader, in the form that mod loaders use. */
async function writeServerProfile({ id, time, releaseTime }: ResolvedVersion, folder: MinecraftFolder) {
  // Only the id and the two times come from the version. For id "1.20.1", `jar` becomes
  // "net/minecraft/server/1.20.1/server-1.20.1-bundled.jar". This path is only recorded here, as
  // the function neither creates nor checks that file.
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
