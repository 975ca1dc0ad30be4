import { join } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { compareProjects } from '#shared/instances/modIdentity'
import { getFile } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import { withProject } from './findProjects.ts'

/**
 * Gives files from a market free names where their own belong to other projects, in the game or in the list: many authors
 * call a pack "1.20.zip", and who takes a second one wants to keep the first.
 * @param removed makes room for them
 */
export async function avoidNameClashes(
  instancePath: string,
  files: InstanceFile[],
  removed: InstanceFile[],
  resources: ResourceManager,
): Promise<InstanceFile[]> {
  const free = new Set(removed.map(({ path }) => path))
  /** By their paths in small letters, which some disks cannot tell from others. */
  const named = new Map<string, InstanceFile>()
  async function findOwner(path: string): Promise<InstanceFile | undefined> {
    const coming = named.get(path.toLowerCase())
    if (coming || free.has(path)) return coming
    const present = await getFile(join(instancePath, path))
    if (!present) return undefined
    const sha1 = present.isDirectory ? '' : (await resources.getSnapshot(present)).sha1
    return withProject({ path, hashes: { sha1 } }, await resources.getMetadataByHash(sha1))
  }
  /** Some authors publish one file in two projects. */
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
