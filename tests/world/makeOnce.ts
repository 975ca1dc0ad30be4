import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, realpath, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { findProgram } from '../support/findProgram.ts'

const MADE = join(import.meta.dirname, '../../node_modules/.cache/tests')

/**
 * Returns a folder of test files that are created only once, as Java's tools need all cores for seconds. Tests must not change
 * the folder.
 * @param ingredients everything that determines the content, except for this machine's Java
 */
export async function makeOnce(name: string, ingredients: unknown, make: (folder: string) => Promise<unknown>): Promise<string> {
  const java = await realpath(findProgram('javac') ?? 'javac')
  const digest = createHash('sha1')
    .update(JSON.stringify([java, ingredients]))
    .digest('hex')
  const target = join(MADE, `${name}-${digest}`)
  if (existsSync(target)) return target
  await mkdir(MADE, { recursive: true })
  const folder = await mkdtemp(join(MADE, 'unfinished-'))
  try {
    await make(folder)
    await rename(folder, target)
  } catch (error) {
    await rm(folder, { recursive: true, force: true })
    // Another test created the folder at the same time.
    if (!existsSync(target)) throw error
  }
  return target
}
