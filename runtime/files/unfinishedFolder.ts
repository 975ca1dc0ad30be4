import { basename, dirname, join } from 'node:path'
import { exists } from './presence.ts'
import { removeFolder } from './removeFolder.ts'
import { rename } from './rename.js'

/** In milliseconds. Virus scanners look at every file of a new folder, and nobody loses by waiting for them. */
const PATIENCE = 15_000

/** Where a folder is made that takes more than one step: a name that begins with a dot is that of nothing finished. */
export const getUnfinishedPath = (folder: string) => join(dirname(folder), `.${basename(folder)}`)

/** Gives what was made there the folder's own name. What has that name goes as a whole, or stays as it is. */
export async function finishFolder(folder: string): Promise<void> {
  const unfinished = getUnfinishedPath(folder)
  const old = `${unfinished}-old`
  const remove = () => removeFolder(old)
  await remove()
  const hasOld = await exists(folder)
  if (hasOld) await rename(folder, old)
  try {
    await rename(unfinished, folder, PATIENCE)
  } catch (error) {
    if (hasOld) await rename(old, folder)
    throw error
  }
  // Whoever has a file of it open keeps it, and the next time it goes.
  await remove().catch(() => {})
}
