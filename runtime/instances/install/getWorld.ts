import { join, relative, sep } from 'node:path'
import { missing } from '../../files/presence.ts'
import { walkFolder } from '../../files/walkFolder.js'

/** The folder of the world that a file of an instance belongs to, if any. */
export const getWorld = (path: string): string | undefined => /^(saves\/[^/]+)\//.exec(path)?.[1]

/** The files of a world at any depth, by their paths in the instance. */
export async function listWorld(instancePath: string, world: string): Promise<string[]> {
  const path = join(instancePath, world)
  const files: string[] = []
  if (await missing(path)) return files
  for await (const entry of walkFolder(path)) {
    if (!entry.isDirectory()) files.push(relative(instancePath, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
  }
  return files
}
