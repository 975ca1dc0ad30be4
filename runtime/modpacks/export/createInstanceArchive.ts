/*
 * Collects the files of an instance, and on request those of the game, in a `ZipTask` laid out
 * like a game folder. The task is returned without being started, so that is up to the caller.
 */
import { readFile } from 'node:fs/promises'
import type { ExportInstanceOptions } from '#shared/services/InstanceIOService'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { ZipTask } from '../../core/tasks/ZipTask.ts'
import { exists } from '../../files/presence.ts'
import { resolveInside } from '../../files/resolveInside.ts'
import { getAssetIndex } from '../../game/versions/getAssetIndex.ts'
import type { MinecraftFolder } from '../../game/versions/MinecraftFolder.ts'
import { addGameFile } from './addGameFile.ts'

/** Exports an instance as an archive. By default, it also contains the game's files that the instance needs on another machine. */
export async function createInstanceArchive(
  folder: MinecraftFolder,
  version: ResolvedVersion,
  { src, destinationPath, includeAssets = true, includeLibraries = true, includeVersionJar = true, files }: ExportInstanceOptions,
): Promise<ZipTask> {
  const task = new ZipTask(destinationPath)
  if (includeAssets) {
    const index = getAssetIndex(folder, version)
    // Without a readable asset index the export fails here, unless `includeAssets` is off.
    const { objects }: { objects: Record<string, { hash: string }> } = JSON.parse(await readFile(index, 'utf8'))
    task.addFile(index, `assets/indexes/${version.assets}.json`)
    // Several asset names may have the same content, and so the same file.
    for (const hash of new Set(Object.values(objects).map((object) => object.hash))) {
      // Objects are stored in folders named after the first two characters of their hash: `ab12…`
      // goes to `assets/objects/ab/ab12…`.
      task.addFile(folder.getAsset(hash), `assets/objects/${hash.slice(0, 2)}/${hash}`)
    }
  }
  for (const id of version.inheritances) {
    const jar = folder.getVersionJar(id)
    // A version in the chain may have no jar of its own, so a missing one is skipped. Its JSON is
    // added in any case.
    if (includeVersionJar && (await exists(jar))) task.addFile(jar, `versions/${id}/${id}.jar`)
    task.addFile(folder.getVersionJson(id), `versions/${id}/${id}.json`)
  }
  if (includeLibraries) {
    // Libraries that share a path are added once.
    for (const path of new Set(version.libraries.map(({ download }) => download.path))) {
      task.addFile(folder.getLibraryByPath(path), `libraries/${path}`)
    }
  }
  for (const path of files) await addGameFile(task, resolveInside(src, path), path)
  return task
}
