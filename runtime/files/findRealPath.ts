import { realpath } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'

/** Returns the path of a file or folder without links. It need not exist yet. */
export async function findRealPath(path: string): Promise<string> {
  const parent = dirname(path)
  return realpath(path).catch(async () => (parent === path ? path : join(await findRealPath(parent), basename(path))))
}
