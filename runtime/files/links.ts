import { constants } from 'node:fs'
import { link, readFile, readlink, stat, symlink, unlink, writeFile } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import { copyFile } from './copyFile.ts'
import { getPathBeside } from './halves.ts'
import { isSameFile, isSameInode } from './isSameFile.ts'
import { isSamePath } from './isSamePath.ts'
import { makeFolder } from './makeFolder.ts'
import { EEXIST_ERROR, EPERM_ERROR, exists, handleOnlyNotFound, isSystemError } from './presence.ts'
import { removeFolder } from './removeFolder.ts'
import { rename } from './rename.js'
import { replaceContent } from './replaceContent.ts'

const LINK_TIMEOUT = 1500

/** Makes `dest` lead to the folder `src`. Answers whether that took a symbolic link (true) or a junction (false). */
export async function linkDirectory(src: string, dest: string): Promise<boolean> {
  try {
    await symlink(src, dest, 'dir')
    return true
  } catch (error) {
    // Windows lets only some users make symbolic links; everyone may make junctions.
    if (process.platform !== 'win32' || !isSystemError(error, EPERM_ERROR, 'EISDIR')) throw error
  }
  try {
    await symlink(src, dest, 'junction')
    return false
  } catch (error) {
    throw Object.assign(error as Error, { junction: true, srcExists: await exists(src), destExists: await exists(dest) })
  }
}

/** Whether a link failed because its disk cannot have any, as those of most memory sticks. */
export function isWithoutLinks(error: unknown): boolean {
  return isSystemError(error, EPERM_ERROR, 'ENOSYS', 'ENOTSUP', 'EISDIR', 'EINVAL')
}

/** Where a symbolic link or a junction leads to; nothing when the path is none. */
export async function getLinkTarget(path: string): Promise<string | undefined> {
  const target = await readlink(path).catch(() => undefined)
  return target === undefined ? undefined : resolve(dirname(path), target)
}

/** Whether a path is a symbolic link or a junction that leads to `folder`. */
export async function isLinkTo(path: string, folder: string): Promise<boolean> {
  const target = await getLinkTarget(path)
  return !!target && isSamePath(target, folder)
}

/** Makes `to` the same file as `from`, or a copy where links are not possible. A target with other content is refused. */
export async function linkOrCopyFile(from: string, to: string): Promise<string> {
  try {
    await link(from, to).catch(async (error) => {
      if (isSystemError(error, EEXIST_ERROR)) throw error
      if (await exists(to)) return copyFile(from, to, constants.COPYFILE_EXCL)
      // Half a copy would stay for good.
      return replaceBy(to, (beside) => copyFile(from, beside))
    })
  } catch (error) {
    if (!isSystemError(error, EEXIST_ERROR) || !(await isSameFile(from, to))) throw error
  }
  return to
}

/** A hard link, or a "TimeoutError" when the drive does not answer in time; the link may then still appear later. */
async function linkWithTimeout(from: string, to: string, timeout = LINK_TIMEOUT): Promise<void> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new InternalError('TimeoutError', `Timeout to link "${from}" to "${to}"`)), timeout)
  })
  await Promise.race([link(from, to), late]).finally(() => clearTimeout(timer))
}

/** A hard link, or a copy when the disk makes none or is too slow. Fails when anything is there already. */
export async function linkWithTimeoutOrCopy(from: string, to: string, timeout = LINK_TIMEOUT): Promise<void> {
  try {
    await linkWithTimeout(from, to, timeout)
  } catch (error) {
    if (isSystemError(error, EEXIST_ERROR)) throw error
    // Never written in place: a link that completes late would carry the copy into the source file.
    await replaceBy(to, (beside) => copyFile(from, beside))
  }
}

/** Whether both paths exist and are one file. */
export async function isHardLinked(root: string, file: string): Promise<boolean> {
  const [rootStats, fileStats] = await lookUp(root, file)
  return !!rootStats && !!fileStats && isSameInode(rootStats, fileStats)
}

/**
 * Makes a shared file and an instance's file one file. The shared content wins; only when there is none yet,
 * the instance's file becomes the shared one. Fails where the disk makes no links, or the shared file lies on another one: a
 * copy would share nothing.
 */
export async function hardLinkFiles(root: string, file: string): Promise<void> {
  await makeOneFile(root, file).catch((cause) => {
    if (isSystemError(cause, 'EXDEV')) throw new AnyError('OtherDiskError', `${root} is on another disk, so ${file} is not shared`, { cause })
    if (!isWithoutLinks(cause)) throw cause
    throw new AnyError('LinksUnsupportedError', `The disk cannot have links, so ${file} is not shared`, { cause })
  })
}

async function makeOneFile(root: string, file: string): Promise<void> {
  const [rootStats, fileStats] = await lookUp(root, file)
  if (fileStats && !rootStats) return link(file, root)
  if (!rootStats) {
    await makeFolder(dirname(root))
    await writeFile(root, '', { flag: 'a' })
  }
  if (!fileStats) {
    await link(root, file).catch(async (error) => {
      // Left alone, the empty file would later win over that of a game.
      if (!rootStats) await unlink(root)
      throw error
    })
  } else if (!isSameInode(rootStats!, fileStats)) {
    // It was made for an instance that had none yet, and has nothing to share.
    if (rootStats!.size === 0n) await replaceContent(root, await readFile(file))
    await replaceBy(file, (beside) => link(root, beside))
  }
}

/**
 * Makes both one file again after a program has put a new one in the place of the instance's: that is the latest.
 * @param combine gives what it becomes for all
 */
export async function restoreHardLink(root: string, file: string, combine = async (latest: Buffer) => latest): Promise<void> {
  if (await isHardLinked(root, file)) return
  const latest = await readFile(file).catch(handleOnlyNotFound)
  if (latest) await replaceContent(root, await combine(latest))
  await hardLinkFiles(root, file)
}

/** Gives the instance a file of its own, with the content it shared so far. */
export async function unHardLinkFiles(root: string, file: string): Promise<void> {
  if (await isHardLinked(root, file)) await replaceBy(file, (beside) => copyFile(root, beside))
}

function lookUp(...paths: string[]) {
  return Promise.all(paths.map((path) => stat(path, { bigint: true }).catch(handleOnlyNotFound)))
}

/** Makes the new file or folder beside the old one and moves it over, so that a failure half-way costs nothing. */
export async function replaceBy(target: string, make: (beside: string) => Promise<unknown>): Promise<void> {
  const beside = getPathBeside(target)
  try {
    await make(beside)
    await rename(beside, target)
  } finally {
    // It is still there after a failure, and where both are links to one file: systems then move nothing, and call that done.
    await removeFolder(beside)
  }
}
