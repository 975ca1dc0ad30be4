import { basename, dirname, join } from 'node:path'
import { exists } from './presence.ts'
import { removeFolder } from './removeFolder.ts'
import { rename } from './rename.js'

/** How long to wait for locked files, in ms. Virus scanners check every file of a new folder. */
const PATIENCE = 15_000

/** Path at which a folder is created in several steps. */
export const getUnfinishedPath = (folder: string) => join(dirname(folder), `.${basename(folder)}`)

/** Moves the unfinished folder to its own name. An existing folder is replaced as a whole, or stays if there is an error. */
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
  // A program may have a file in it open. The next call deletes the folder.
  await remove().catch(() => {})
}
