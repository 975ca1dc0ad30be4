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
import { workOff } from './workOff.ts'

/** The copies of files that have several names, such as options that games share: the other names are to lead to the same copy. */
type Copies = Map<string, Promise<string>>

/**
 * Moves a file or folder to where nothing is yet. On another disk it becomes a copy, and the source stays as it is.
 * @param copies what was copied before of the same folder
 * @returns a function that undoes it
 */
export async function move(from: string, to: string, copies: Copies = new Map()): Promise<() => Promise<void>> {
  try {
    await rename(from, to)
    return () => rename(to, from)
  } catch (error) {
    if (!isSystemError(error, 'EXDEV')) throw error
  }
  // Under its own name it is whole, even after a crash.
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
    // A disk that refuses this as well is no news.
    await removeFolder(unfinished).catch(() => {})
    throw error
  }
  return () => removeFolder(to)
}

/** Copies a file or a folder with all it holds. After a failure nothing is being copied any more. */
async function copy(source: string, destination: string, copies: Copies): Promise<void> {
  const stop = new AbortController()
  await workOff([[source, destination]], async ([from, to]) => {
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

/** Disks that Windows knows too cannot have all names, and Linux then calls the new file missing. */
function explainRefusal(cause: unknown, from: string, to: string): unknown {
  if (!isSystemError(cause, ENOENT_ERROR, 'EINVAL') || isNameForWindows(basename(to))) return cause
  return new AnyError('NameRefusedError', `The new disk cannot keep the name of ${from}`, { cause }, { file: from })
}

/** To some disks "Island" and "island" are one: the worlds of two games would get into each other. */
async function copyNew(from: string, to: string): Promise<void> {
  await copyFile(from, to, constants.COPYFILE_EXCL).catch((cause) => {
    if (!isSystemError(cause, EEXIST_ERROR)) throw cause
    throw new AnyError('NameTakenError', `To the new disk, ${from} is the same as another file`, { cause }, { file: from })
  })
}

/** Every game has links to these, and can do without. A copy for each would fill the disk. */
const SHARED_BY_ALL = ['libraries', 'versions']

/** Where the disk cannot have links, the game gets the worlds and packs themselves that they lead to. */
async function copyTarget(target: string, link: string, to: string, signal: AbortSignal): Promise<void> {
  // A copy of a folder into itself would never end.
  if (SHARED_BY_ALL.includes(basename(link)) || [link, to].some((path) => isInside(target, path))) return
  await copyPassively(target, to, () => {
    signal.throwIfAborted()
    return true
  })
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
  if (oldRoot) return getMovedPath(target, oldRoot, newRoot)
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
