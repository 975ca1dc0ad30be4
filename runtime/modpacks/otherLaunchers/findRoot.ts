import { dirname, join } from 'node:path'
import { exists } from '../../files/presence.ts'

/**
 * Finds another launcher's folder. The user may have chosen it, the folder of an instance, or one around it, as in an archive.
 * @param content name of a folder that the launcher's folder contains
 * @param names possible names of the launcher's folder
 */
export async function findRoot(path: string, content: string, names: string[] = []): Promise<string> {
  for (const folder of [path, dirname(path), dirname(dirname(path)), ...names.map((name) => join(path, name))]) {
    if (await exists(join(folder, content))) return folder
  }
  return path
}
