import { basename, dirname, join } from 'node:path'
import { exists } from './presence.ts'
import { removeFolder } from './removeFolder.ts'
import { rename } from './rename.js'

/** How long to wait until the new folder can be renamed, in ms. Virus scanners check, and lock, every file in it. */
const PATIENCE = 15_000

/** Returns the path at which a folder is created before it gets its own name, so that it is never seen incomplete. */
export const getUnfinishedPath = (folder: string) => join(dirname(folder), `.${basename(folder)}`)

/** Moves a complete new folder to its own name. An existing folder is replaced as a whole, or stays if there is an error. */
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
  // A program may have a file in the old folder open. The next call deletes the folder.
  await remove().catch(() => {})
}
