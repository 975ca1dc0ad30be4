import { lstat, readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/**
 * When the launcher runs as root: the id of the user that owns the folder or, if it is missing, the nearest existing one above,
 * unless that is root. This user could not use files that root creates there.
 */
export async function findOwnerBesideRoot(folder: string, user = process.getuid?.()): Promise<number | undefined> {
  if (user !== 0) return undefined
  const stats = await lstat(folder).catch(() => undefined)
  if (stats) return stats.uid || undefined
  const above = dirname(folder)
  return above === folder ? undefined : findOwnerBesideRoot(above, user)
}

/**
 * Files in a folder, or the folder above it, that belong to another user, for example after one start as root. For a folder of
 * another user, only its own path is listed.
 */
export async function findForeignFiles(folder: string, user = process.getuid?.()): Promise<string[]> {
  // Root can write everywhere, and Windows has no such owners.
  if (!user) return []
  const isForeign = async (path: string) => (await lstat(path)).uid !== user
  async function search(path: string): Promise<string[]> {
    if (await isForeign(path)) return [path]
    const entries = await readdir(path, { withFileTypes: true })
    const found = entries.map(async (entry) => {
      const inside = join(path, entry.name)
      if (entry.isDirectory()) return search(inside)
      return (await isForeign(inside)) ? [inside] : []
    })
    return (await Promise.all(found)).flat()
  }
  const above = dirname(folder)
  return (await isForeign(above)) ? [above] : search(folder)
}
