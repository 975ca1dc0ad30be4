import { lstat, readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'

/**
 * The user whose folder it is, when this program runs as root and the folder, or the nearest one above it, is not root's.
 * Whatever root writes there, that user could no longer use.
 */
export async function findOwnerBesideRoot(folder: string, user = process.getuid?.()): Promise<number | undefined> {
  if (user !== 0) return undefined
  const stats = await lstat(folder).catch(() => undefined)
  if (stats) return stats.uid || undefined
  const above = dirname(folder)
  return above === folder ? undefined : findOwnerBesideRoot(above, user)
}

/**
 * What belongs to another user in a folder of this user's, or the folder above it. One start as root is enough for that.
 * Of a folder that belongs to somebody else, only its own path is given.
 */
export async function findForeignFiles(folder: string, user = process.getuid?.()): Promise<string[]> {
  // Who is root can write everywhere, and Windows has no such owners.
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
