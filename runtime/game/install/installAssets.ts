/*
 * Downloads a version's asset index, its log configuration and the asset files themselves. The
 * asset list exists only inside the index, so `installAssetsTask` first completes the index
 * download, then reads the index from disk and turns its objects into one multiple download.
 * `installResolvedAssetsTask` starts at that last step, with a list that its caller already has.
 * Both paths end in `InstallAssetTask`, which derives each file's URL, destination and check from
 * its SHA-1.
 */
import { readFile } from 'node:fs/promises'
import type { Asset } from '#shared/services/DiagnoseService'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { linkOrCopyFile } from '../../files/links.ts'
import { DownloadMultipleTask } from '../../network/download/DownloadMultipleTask.ts'
import { getDownloadBaseOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { JsonValidator } from '../../network/download/validators.ts'
import { GAME_ASSETS } from '../../network/services.ts'
import { getAssetIndex } from '../versions/getAssetIndex.ts'
import { MinecraftFolder, type MinecraftLocation } from '../versions/MinecraftFolder.ts'
import type { InstallerOptions } from './InstallerOptions.ts'

class InstallAssetIndexTask extends DownloadTask {
  constructor(version: ResolvedVersion, options: InstallerOptions) {
    // `version.assetIndex` must be present here. `installAssetsTask` creates this task only after
    // testing for it.
    const { url, sha1, size } = version.assetIndex!
    super({
      ...getDownloadBaseOptions(options),
      url: options.assetsIndexUrl?.(version) ?? url,
      destination: getAssetIndex(new MinecraftFolder(version.minecraftDirectory), version),
      validator: sha1 ? { algorithm: 'sha1', hash: sha1 } : new JsonValidator(),
      expectedTotal: size,
    })
    this.setName('assetIndex', { id: version.assetIndex!.id })
  }
}

/** Downloads assets that are missing or damaged. */
class InstallAssetTask extends DownloadMultipleTask {
  constructor(assets: Asset[], folder: MinecraftFolder, options: InstallerOptions) {
    // The default host applies only when `assetsHost` is undefined, so a given list replaces it
    // entirely. The first two digits of a hash name its folder on the host: "ab12..." is requested
    // as `<host>/ab/ab12...`.
    const { assetsHost = [GAME_ASSETS] } = options
    super(
      assets.map(({ hash, size }) => ({
        ...getDownloadBaseOptions(options),
        url: assetsHost.map((host) => `${host}/${hash.slice(0, 2)}/${hash}`),
        destination: folder.getAsset(hash),
        validator: { algorithm: 'sha1', hash },
        expectedTotal: size,
      })),
    )
    this.setName('asset', { count: assets.length })
  }
}

/** Downloads a version's assets and its log configuration. */
export function installAssetsTask(version: ResolvedVersion, options: InstallerOptions) {
  return task('assets', async function () {
    const folder = new MinecraftFolder(version.minecraftDirectory)
    const { assetIndex, assets, logging } = version

    // A version without an index can still have a log configuration, so the list may hold zero,
    // one or two downloads.
    const steps: DownloadTask[] = assetIndex ? [new InstallAssetIndexTask(version, options)] : []
    const configuration = logging?.client?.file
    if (configuration) {
      const { id, sha1, size } = configuration
      const url = options.logConfig?.(configuration) ?? configuration.url
      const validator = { algorithm: 'sha1', hash: sha1 }
      const download = { ...getDownloadBaseOptions(options), url, destination: folder.getLogConfig(id), validator, expectedTotal: size }
      steps.push(new DownloadTask(download).setName('asset', { count: 1 }))
    }
    // The index must be complete before it is read below. The log configuration is independent of
    // it and simply shares the wait.
    await this.all(steps)
    // A version that has only an `assets` id continues without an index download. The read below
    // then needs an index that is already on disk, and fails if there is none.
    if (!assetIndex && !assets) return version

    const index = getAssetIndex(folder, version)
    // Old versions of the game, and other launchers, look for the index by its id, not by its digest.
    if (assetIndex?.sha1) await linkOrCopyFile(index, folder.getAssetsIndex(assets)).catch(() => {})
    const { objects }: { objects: Record<string, Omit<Asset, 'name'>> } = JSON.parse(await readFile(index, 'utf8'))
    // The index is keyed by asset name, so the name moves from the key into each record.
    const list = Object.entries(objects).map(([name, { hash, size }]) => ({ name, hash, size }))
    await this.yield(new InstallAssetTask(list, folder, options))
    return version
  })
}

export function installResolvedAssetsTask(assets: Asset[], folder: MinecraftLocation, options: InstallerOptions) {
  return task('assets', async function () {
    await this.yield(new InstallAssetTask(assets, MinecraftFolder.from(folder), options))
  })
}
