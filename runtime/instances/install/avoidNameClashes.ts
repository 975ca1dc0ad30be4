import { join } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { compareProjects } from '#shared/instances/modIdentity'
import { getFile } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import { withProject } from './findProjects.ts'

/**
 * Renames files from a market if another project has a file of this name in the game or in the list. Many authors call a pack
 * "1.20.zip", and a second one must not replace the first.
 * @param removed present files that are removed, so that their names are free
 */
export async function avoidNameClashes(
  instancePath: string,
  files: InstanceFile[],
  removed: InstanceFile[],
  resources: ResourceManager,
): Promise<InstanceFile[]> {
  const free = new Set(removed.map(({ path }) => path))
  /** The new files, by their paths in small letters, since some disks ignore the case. */
  const named = new Map<string, InstanceFile>()
  async function findOwner(path: string): Promise<InstanceFile | undefined> {
    const coming = named.get(path.toLowerCase())
    if (coming || free.has(path)) return coming
    const present = await getFile(join(instancePath, path))
    if (!present) return undefined
    const sha1 = present.isDirectory ? '' : (await resources.getSnapshot(present)).sha1
    return withProject({ path, hashes: { sha1 } }, await resources.getMetadataByHash(sha1))
  }
  /** Some authors publish the same file in two projects. */
  const isSameFile = (one: InstanceFile, other: InstanceFile) => !!one.hashes.sha1 && one.hashes.sha1 === other.hashes.sha1

  const result: InstanceFile[] = []
  for (const file of files) {
    for (let number = 0; ; number++) {
      const path = number ? file.path.replace(/(\.[^./]+)?(\.disabled)?$/, ` (${number})$&`) : file.path
      const owner = await findOwner(path)
      // A present file that no market knows may be of this project, and is replaced, unless the new file already had to get another name.
      const isTaken = owner && !isSameFile(owner, file) && (number ? !compareProjects(owner, file) : compareProjects(owner, file) === false)
      if (isTaken) continue
      result.push({ ...file, path })
      named.set(path.toLowerCase(), file)
      break
    }
  }
  return result
}
