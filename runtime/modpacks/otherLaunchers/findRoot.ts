import { dirname, join } from 'node:path'
import { exists } from '../../files/presence.ts'

/**
 * Users pick a launcher's folder, the one with its games, or a game. They also pick one around it: the archive of a whole game
 * often has the launcher's folder inside.
 * @param content what the launcher's folder holds
 * @param names what that folder may be called
 */
export async function findRoot(path: string, content: string, names: string[] = []): Promise<string> {
  for (const folder of [path, dirname(path), dirname(dirname(path)), ...names.map((name) => join(path, name))]) {
    if (await exists(join(folder, content))) return folder
  }
  return path
}
