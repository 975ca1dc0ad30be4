import { copyFile, lstat, readdir, readlink, rm, symlink, unlink, utimes } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import pLimit from 'p-limit'
import { linkDirectory, replaceBy } from './links.ts'
import { makeFolder } from './makeFolder.ts'
import { exists, isDirectory, isSystemError } from './presence.ts'
import { rename } from './rename.js'
import { isInside } from './resolveInside.ts'

/**
 * Moves a file or folder to where nothing is yet. On another disk it becomes a copy, and the source stays as it is.
 * @returns a function that undoes it
 */
export async function move(from: string, to: string): Promise<() => Promise<void>> {
  try {
    await rename(from, to)
    return () => rename(to, from)
  } catch (error) {
    if (!isSystemError(error, 'EXDEV')) throw error
  }
  // Under its own name it is whole, even after a crash.
  const unfinished = join(dirname(to), `.moving-${basename(to)}`)
  await remove(unfinished)
  try {
    await copy(from, unfinished)
    await rename(unfinished, to)
  } catch (error) {
    await remove(unfinished)
    throw error
  }
  return () => remove(to)
}

export const remove = (path: string) => rm(path, { recursive: true, force: true })

/** How many files are copied at once: enough to keep a disk busy. */
const limit = pLimit(8)

/** Copies a file or a folder with all it holds. After a failure nothing is being copied any more. */
async function copy(from: string, to: string, stop = new AbortController()): Promise<void> {
  try {
    const stats = await lstat(from)
    if (stats.isSymbolicLink()) {
      await createLink(await readlink(from), to)
    } else if (stats.isDirectory()) {
      await makeFolder(to)
      const names = await readdir(from)
      await Promise.allSettled(names.map((name) => copy(join(from, name), join(to, name), stop)))
      stop.signal.throwIfAborted()
    } else if (stats.isFile()) {
      await limit(async () => {
        stop.signal.throwIfAborted()
        await copyFile(from, to)
        await utimes(to, stats.atime, stats.mtime)
      })
    }
  } catch (error) {
    stop.abort(error)
    throw error
  }
}

/** Where the launcher's own links lead. Any other that is dead is the player's, and its disk may only be away. */
const LINKED_FOLDERS = ['instances', 'resourcepacks', 'saves', 'shaderpacks']

/**
 * Makes the links in a moved folder that lead into `oldRoot` lead to the same place in `newRoot`.
 * @param oldRoot nothing when it is not known: then links that lead nowhere are led to what `newRoot` has of their path
 */
export async function repointLinks(folder: string, oldRoot: string | undefined, newRoot: string): Promise<void> {
  // A folder that cannot be read must not keep the links of all others dead.
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) {
      await repointLinks(path, oldRoot, newRoot)
    } else if (entry.isSymbolicLink()) {
      const target = await findNewTarget(path, oldRoot, newRoot)
      if (!target) continue
      await replaceBy(path, async (beside) => {
        await createLink(target, beside)
        // Windows moves nothing onto a link to a folder.
        await unlink(path)
      })
    }
  }
}

async function findNewTarget(link: string, oldRoot: string | undefined, newRoot: string): Promise<string | undefined> {
  const target = await readlink(link)
  if (!isAbsolute(target)) return undefined
  if (oldRoot) return isInside(oldRoot, target) ? join(newRoot, relative(oldRoot, target)) : undefined
  if (await exists(link)) return undefined
  const names = resolve(target).split(sep)
  // The longest end first: the world of one game may have the name of one that all share.
  for (const [start, name] of names.entries()) {
    const place = join(newRoot, ...names.slice(start))
    if (LINKED_FOLDERS.includes(name) && (await exists(place))) return place
  }
}

async function createLink(target: string, path: string): Promise<void> {
  const leadsToFolder = await isDirectory(resolve(dirname(path), target))
  await (leadsToFolder ? linkDirectory(target, path) : symlink(target, path))
}
