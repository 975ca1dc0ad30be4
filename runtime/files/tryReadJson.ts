import { readFile } from 'node:fs/promises'

/** What a JSON file holds, or nothing when it is missing or damaged: for what can be found out again. */
export async function tryReadJson(path: string): Promise<any> {
  try {
    return JSON.parse(await readFile(path, 'utf8'))
  } catch {
    return undefined
  }
}
