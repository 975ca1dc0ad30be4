import { constants } from 'node:fs'
import { link, lstat, readdir, readlink, symlink, unlink, utimes } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, resolve, sep } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { isNameForWindows } from '#shared/util/fileNames'
import { copyFile } from './copyFile.ts'
import { copyPassively } from './copyPassively.ts'
import { isWithoutLinks, linkDirectory, replaceBy } from './links.ts'
import { makeFolder } from './makeFolder.ts'
import { getMovedPath } from './movedGames.ts'
import { EEXIST_ERROR, ENOENT_ERROR, exists, isDirectory, isSystemError } from './presence.ts'
import { removeFolder } from './removeFolder.ts'
import { rename } from './rename.js'
import { isInside } from './resolveInside.ts'
import { runWithLimit } from './runWithLimit.ts'

/** Copies of files with several names, such as options that games share, by their inode. The other names become links to the same copy. */
type Copies = Map<string, Promise<string>>

/**
 * Moves a file or folder to a path at which nothing exists. On another disk, it is copied, and the source stays.
 * @param copies files that were copied before from the same folder
 * @returns a function that undoes the move
 */
export async function move(from: string, to: string, copies: Copies = new Map()): Promise<() => Promise<void>> {
  try {
    await rename(from, to)
    return () => rename(to, from)
  } catch (error) {
    if (!isSystemError(error, 'EXDEV')) throw error
  }
  // The copy has another name first. So a folder with the final name is always complete, even after a crash.
  const unfinished = join(dirname(to), `.moving-${basename(to)}`)
  await removeFolder(unfinished)
  try {
    await copy(from, unfinished, copies)
    await rename(unfinished, to)
    for (const [file, copied] of copies)
      copies.set(
        file,
        copied.then((path) => getMovedPath(path, unfinished, to) ?? path),
      )
  } catch (error) {
    // If deleting the copy fails, too, only the first error matters.
    await removeFolder(unfinished).catch(() => {})
    throw error
  }
  return () => removeFolder(to)
}

/** Copies a file or folder. Rejects only after all copying has ended. */
async function copy(source: string, destination: string, copies: Copies): Promise<void> {
  const stop = new AbortController()
  await runWithLimit([[source, destination]], async ([from, to]) => {
    try {
      const stats = await lstat(from, { bigint: true })
      if (stats.isSymbolicLink()) {
        await copyLink(from, to, stop.signal)
      } else if (stats.isDirectory()) {
        await makeFolder(to)
        return (await readdir(from)).map((name) => [join(from, name), join(to, name)])
      } else if (stats.isFile()) {
        const file = `${stats.dev}:${stats.ino}`
        const earlier = copies.get(file)
        if (
          earlier &&
          (await link(await earlier, to).then(
            () => true,
            () => false,
          ))
        )
          return
        const copying = copyNew(from, to).then(() => to)
        if (stats.nlink > 1) copies.set(file, copying)
        await copying
        await utimes(to, stats.atime, stats.mtime)
      }
    } catch (cause) {
      stop.abort()
      throw explainRefusal(cause, from, to)
    }
  })
}

async function copyLink(from: string, to: string, signal: AbortSignal): Promise<void> {
  const target = await readlink(from)
  await createLink(target, to).catch((error) => {
    if (!isWithoutLinks(error)) throw error
    return copyTarget(resolve(dirname(from), target), from, to, signal)
  })
}

/** Explains why a file could not be created. Disks for Windows refuse some names, and Linux then reports the new file as missing. */
function explainRefusal(cause: unknown, from: string, to: string): unknown {
  if (!isSystemError(cause, ENOENT_ERROR, 'EINVAL') || isNameForWindows(basename(to))) return cause
  return new AnyError('NameRefusedError', `The new disk cannot keep the name of ${from}`, { cause }, { file: from })
}

/** Copies a file, but never over another. Some disks treat "Island" and "island" as the same name, and would mix two worlds. */
async function copyNew(from: string, to: string): Promise<void> {
  await copyFile(from, to, constants.COPYFILE_EXCL).catch((cause) => {
    if (!isSystemError(cause, EEXIST_ERROR)) throw cause
    throw new AnyError('NameTakenError', `To the new disk, ${from} is the same as another file`, { cause }, { file: from })
  })
}

/** Folders to which every game has links, but which it does not need. A copy for each game would fill the disk. */
const SHARED_BY_ALL = ['libraries', 'versions']

/** Copies the world or pack to which a link leads, because the new disk supports no links. */
async function copyTarget(target: string, link: string, to: string, signal: AbortSignal): Promise<void> {
  // Copying a folder into itself would never end.
  if (SHARED_BY_ALL.includes(basename(link)) || [link, to].some((path) => isInside(target, path))) return
  await copyPassively(target, to, () => {
    signal.throwIfAborted()
    return true
  })
}

/** Folders to which the launcher creates links. All other dead links belong to the user, and their disk may only be disconnected. */
const LINKED_FOLDERS = ['instances', 'resourcepacks', 'saves', 'shaderpacks']

/**
 * Repairs the links in a moved folder: those that lead into `oldRoot` then lead to the same place in `newRoot`.
 * @param oldRoot undefined if it is not known. Then only dead links are repaired, if `newRoot` has the end of their path
 */
export async function repointLinks(folder: string, oldRoot: string | undefined, newRoot: string): Promise<void> {
  // A folder that cannot be read must not stop the repair of links in the others.
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) {
      await repointLinks(path, oldRoot, newRoot)
    } else if (entry.isSymbolicLink()) {
      const target = await findNewTarget(path, oldRoot, newRoot)
      if (!target) continue
      await replaceBy(path, async (beside) => {
        await createLink(target, beside)
        // Windows cannot replace a link to a folder.
        await unlink(path)
      })
    }
  }
}

async function findNewTarget(link: string, oldRoot: string | undefined, newRoot: string): Promise<string | undefined> {
  const target = await readlink(link)
  if (!isAbsolute(target)) return undefined
  if (oldRoot) return getMovedPath(target, oldRoot, newRoot)
  if (await exists(link)) return undefined
  const names = resolve(target).split(sep)
  // The longest end of the link's old path is tried first, because a game's own world may have the same name as a shared one.
  for (const [start, name] of names.entries()) {
    const place = join(newRoot, ...names.slice(start))
    if (LINKED_FOLDERS.includes(name) && (await exists(place))) return place
  }
}

async function createLink(target: string, path: string): Promise<void> {
  const leadsToFolder = await isDirectory(resolve(dirname(path), target))
  await (leadsToFolder ? linkDirectory(target, path) : symlink(target, path))
}
