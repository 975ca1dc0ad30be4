import { readFile, stat } from 'node:fs/promises'
import { parseJson } from './parseJson.ts'

/** Maximum size of a JSON file, in bytes. Modpacks can contain larger ones, which would fill the memory. */
const MAX_SIZE = 64 * 1024 * 1024

/** Returns the content of a JSON file; undefined if it is missing or damaged. Only for data that the launcher can get again. */
export async function tryReadJson(path: string, maxSize = MAX_SIZE): Promise<any> {
  try {
    if ((await stat(path)).size > maxSize) return undefined
    return parseJson(await readFile(path, 'utf8'))
  } catch {
    return undefined
  }
}
