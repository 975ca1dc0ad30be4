import { copyFile, link, mkdir, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { replaceBy } from '../../files/links.ts'
import { EEXIST_ERROR, exists, isSystemError } from '../../files/presence.ts'
import { resolveInside } from '../../files/resolveInside.ts'
import type { MinecraftFolder } from '../versions/MinecraftFolder.ts'

/** Versions before 1.7 look for their sounds and texts under plain names, not by digest. */
export async function linkAssets(folder: MinecraftFolder, { assets }: ResolvedVersion): Promise<void> {
  if (assets !== 'legacy' && !assets.startsWith('pre-')) return

  const index = JSON.parse(await readFile(folder.getAssetsIndex(assets), 'utf-8'))
  const root = join(folder.assets, 'virtual', assets)
  const files = Object.entries<{ hash: string }>(index.objects).map(([name, { hash }]) => ({
    source: folder.getAsset(hash),
    target: resolveInside(root, name),
  }))
  for (const parent of new Set(files.map(({ target }) => dirname(target)))) await mkdir(parent, { recursive: true })
  for (const { source, target } of files) await linkAsset(source, target)
}

async function linkAsset(source: string, target: string) {
  try {
    await link(source, target)
  } catch (error) {
    if (isSystemError(error, EEXIST_ERROR) || (await exists(target))) return
    // Some file systems have no hard links.
    await replaceBy(target, (beside) => copyFile(source, beside))
  }
}
