import { stat } from 'node:fs/promises'
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { AssetIssue, LibraryIssue, VersionIssue } from '#shared/services/DiagnoseService'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { getGameJar } from '../versions/getGameJar.ts'
import type { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { diagnoseFile, type DiagnoseOptions } from './diagnoseFile.ts'

/** Assets by the path that the game uses, with the size in bytes, as in the field `objects` of an asset index. */
type AssetObjects = Record<string, { hash: string; size: number }>

/**
 * Checks the files of assets.
 * @param options.strict whether to compare digests even if a file has the right size
 */
export async function diagnoseAssets(
  objects: AssetObjects,
  folder: MinecraftFolder,
  options: DiagnoseOptions & { strict?: boolean } = {},
): Promise<AssetIssue[]> {
  return checkAll(Object.entries(objects), async ([name, { hash, size }]) => {
    const file = folder.getAsset(hash)
    if (!options.strict) {
      const actualSize = await stat(file).then(
        (stats) => stats.size,
        () => -1,
      )
      if (options.signal?.aborted || actualSize === size) return undefined
    }
    const hint = 'Problem on asset! Please consider to use Installer.installAssets to fix.'
    const issue = await diagnoseFile({ file, expectedChecksum: hash, role: 'asset', hint }, options)
    return issue && { ...issue, asset: { name, hash, size } }
  })
}

/** Checks a version's log configuration. For some versions, it closes a hole through which chat messages could run code. */
export async function diagnoseLogConfig({ logging }: ResolvedVersion, folder: MinecraftFolder, options?: DiagnoseOptions): Promise<AssetIssue[]> {
  return checkAll(logging?.client ? [logging.client.file] : [], async ({ id, sha1, size }) => {
    const hint = 'Problem on log configuration! Please consider to use Installer.installAssets to fix.'
    const issue = await diagnoseFile({ file: folder.getLogConfig(id), expectedChecksum: sha1, role: 'asset', hint }, options)
    return issue && { ...issue, asset: { name: id, hash: sha1, size } }
  })
}

export async function diagnoseLibraries(version: ResolvedVersion, folder: MinecraftFolder, options?: DiagnoseOptions): Promise<LibraryIssue[]> {
  return checkAll(version.libraries, async (library) => {
    const { path, sha1 } = library.download
    if (!path) throw new TypeError(`Cannot diagnose library without path! ${JSON.stringify(library)}`)
    const hint = 'Problem on library! Please consider to use Installer.installLibraries to fix.'
    const issue = await diagnoseFile({ file: folder.getLibraryByPath(path), expectedChecksum: sha1, role: 'library', hint }, options)
    return issue && { ...issue, library }
  })
}

/**
 * Checks a version's asset index.
 * @param useHash whether the index is stored under its digest instead of its id
 */
export async function diagnoseAssetIndex(
  { assetIndex, assets, minecraftVersion }: ResolvedVersion,
  folder: MinecraftFolder,
  useHash = false,
  options?: DiagnoseOptions,
): Promise<VersionIssue | undefined> {
  // A version without an asset index needs no assets.
  if (!assetIndex && !assets) return undefined
  const expectedChecksum = assetIndex?.sha1 ?? ''
  const file = folder.getAssetsIndex((useHash && expectedChecksum) || assets)
  const hint = 'Problem on assets index file! Please consider to use Installer.installAssets to fix.'
  const issue = await diagnoseFile({ file, expectedChecksum, role: 'assetIndex', hint }, options)
  return issue && { ...issue, version: minecraftVersion }
}

export async function diagnoseJar(
  version: ResolvedVersion,
  folder: MinecraftFolder,
  { side = 'client', ...options }: DiagnoseOptions & { side?: LaunchSide } = {},
): Promise<VersionIssue | undefined> {
  const { minecraftVersion, downloads } = version
  const file = getGameJar(folder, version, side)
  const hint = 'Problem on Minecraft jar! Please consider to use Installer.instalVersion to fix.'
  const issue = await diagnoseFile({ file, expectedChecksum: downloads[side]?.sha1 ?? '', role: 'minecraftJar', hint }, options)
  return issue && { ...issue, version: minecraftVersion }
}

async function checkAll<Item, Issue>(items: Item[], check: (item: Item) => Promise<Issue | undefined>): Promise<Issue[]> {
  const issues = await Promise.all(items.map(check))
  return issues.filter((issue) => issue !== undefined) as Issue[]
}
