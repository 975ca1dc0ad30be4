import { readFile, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { copyPassively } from '../../files/copyPassively.ts'
import { linkOrCopyFile, replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { resolveInside } from '../../files/resolveInside.ts'
import { getAssetIndex } from '../versions/getAssetIndex.ts'
import type { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import type { LaunchOption } from './LaunchOption.ts'

/** Links all assets under their own names, for versions before 1.7. Later versions find them by digest. */
export async function linkAssets(folder: MinecraftFolder, version: ResolvedVersion, { gamePath }: Pick<LaunchOption, 'gamePath'>): Promise<void> {
  const { assets } = version
  if (assets !== 'legacy' && !assets.startsWith('pre-')) return

  const index = JSON.parse(await readFile(getAssetIndex(folder, version), 'utf-8'))
  async function putInto(root: string, put: (source: string, target: string) => Promise<void>) {
    const files = Object.entries<{ hash: string }>(index.objects).map(([name, { hash }]) => ({
      source: folder.getAsset(hash),
      target: resolveInside(root, name),
    }))
    for (const parent of new Set(files.map(({ target }) => dirname(target)))) await makeFolder(parent)
    for (const { source, target } of files) await put(source, target)
  }
  await putInto(join(folder.assets, 'virtual', assets), linkAsset)
  // Versions before 1.6 play sounds from the instance's folder. Existing files are kept, as users replace sounds with their own.
  if (index.map_to_resources) await putInto(join(gamePath, 'resources'), copyPassively)
}

async function linkAsset(source: string, target: string) {
  const [asset, linked] = await Promise.all([source, target].map((path) => stat(path).catch(handleOnlyNotFound)))
  // An older file may be a damaged asset that was repaired since. A newer one is the user's own.
  if (!asset || (linked && linked.mtimeMs >= asset.mtimeMs)) return
  await replaceBy(target, (beside) => linkOrCopyFile(source, beside))
}
