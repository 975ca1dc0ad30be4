import { readFile, stat } from 'node:fs/promises'
import { parseJson } from './parseJson.ts'

/** Of a larger one, which a modpack can bring, what it holds would fill the memory. */
const MAX_SIZE = 64 * 1024 * 1024

/** What a JSON file holds, or nothing when it is missing or damaged: for what can be found out again. */
export async function tryReadJson(path: string, maxSize = MAX_SIZE): Promise<any> {
  try {
    if ((await stat(path)).size > maxSize) return undefined
    return parseJson(await readFile(path, 'utf8'))
  } catch {
    return undefined
  }
}
