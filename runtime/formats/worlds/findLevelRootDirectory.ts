import type { FileSystem } from '../fileSystem/FileSystem.ts'

/**
 * Finds the folder of a world, at or below a path: some archives contain the folder, and others only its content.
 * @returns its path, which is empty for the root; undefined if there is no world
 */
export async function findLevelRootDirectory(fs: FileSystem, searchPath = ''): Promise<string | undefined> {
  if (searchPath && !(await fs.isDirectory(searchPath))) return undefined
  if (await fs.existsFile(fs.join(searchPath, 'level.dat'))) return searchPath
  for (const name of await fs.listFiles(searchPath)) {
    const found = await findLevelRootDirectory(fs, fs.join(searchPath, name))
    if (found !== undefined) return found
  }
  return undefined
}
