import { join } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { getFile } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import { isOtherProject, isSameProject, withProject } from './findProjects.ts'

/**
 * Gives files from a market free names where their own belong to other projects, in the game or in the list: many authors
 * call a pack "1.20.zip", and who takes a second one wants to keep the first.
 * @param removed makes room for them
 */
export async function nameApart(instancePath: string, files: InstanceFile[], removed: InstanceFile[], resources: ResourceManager): Promise<InstanceFile[]> {
  const free = new Set(removed.map(({ path }) => path))
  /** By their paths in small letters, which some disks cannot tell from others. */
  const named = new Map<string, InstanceFile>()
  async function findOwner(path: string): Promise<InstanceFile | undefined> {
    const coming = named.get(path.toLowerCase())
    if (coming || free.has(path)) return coming
    const present = await getFile(join(instancePath, path))
    if (!present) return undefined
    const known = present.isDirectory ? undefined : await resources.getMetadataByHash((await resources.getSnapshot(present)).sha1)
    return withProject({ path, hashes: {} }, known)
  }

  const result: InstanceFile[] = []
  for (const file of files) {
    let { path } = file
    let owner = await findOwner(path)
    // What nobody knows may be this very project, and is replaced. Under another name it surely is not.
    for (let number = 1; owner && (number === 1 ? isOtherProject(owner, file) : !isSameProject(owner, file)); number++) {
      path = file.path.replace(/(\.[^./]+)?(\.disabled)?$/, ` (${number})$&`)
      owner = await findOwner(path)
    }
    result.push({ ...file, path })
    named.set(path.toLowerCase(), file)
  }
  return result
}
