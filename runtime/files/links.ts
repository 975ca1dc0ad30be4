import { constants } from 'node:fs'
import { link, readFile, readlink, stat, symlink, unlink, writeFile } from 'node:fs/promises'
import { dirname, resolve } from 'node:path'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import { copyFile } from './copyFile.ts'
import { getTemporaryPath } from './temporaryFiles.ts'
import { isSameFile, isSameInode } from './isSameFile.ts'
import { isSamePath } from './isSamePath.ts'
import { makeFolder } from './makeFolder.ts'
import { EEXIST_ERROR, EPERM_ERROR, exists, handleOnlyNotFound, isSystemError } from './presence.ts'
import { removeFolder } from './removeFolder.ts'
import { rename } from './rename.js'
import { replaceContent } from './replaceContent.ts'

const LINK_TIMEOUT = 1500

/** Links to a folder. Returns true for a symbolic link, and false for a junction. */
export async function linkDirectory(src: string, dest: string): Promise<boolean> {
  try {
    await symlink(src, dest, 'dir')
    return true
  } catch (error) {
    // On Windows, only some users may create symbolic links, but all may create junctions.
    if (process.platform !== 'win32' || !isSystemError(error, EPERM_ERROR, 'EISDIR')) throw error
  }
  try {
    await symlink(src, dest, 'junction')
    return false
  } catch (error) {
    throw Object.assign(error as Error, { junction: true, srcExists: await exists(src), destExists: await exists(dest) })
  }
}

/** Whether a link could not be created because the disk supports none, like most memory sticks. */
export function isWithoutLinks(error: unknown): boolean {
  return isSystemError(error, EPERM_ERROR, 'ENOSYS', 'ENOTSUP', 'EISDIR', 'EINVAL')
}

/** Path to which a symbolic link or junction leads; undefined for anything else. */
export async function getLinkTarget(path: string): Promise<string | undefined> {
  const target = await readlink(path).catch(() => undefined)
  return target === undefined ? undefined : resolve(dirname(path), target)
}

/** Whether a path is a symbolic link or a junction to `folder`. */
export async function isLinkTo(path: string, folder: string): Promise<boolean> {
  const target = await getLinkTarget(path)
  return !!target && isSamePath(target, folder)
}

/** Creates a hard link `to` to the file `from`, or a copy if links are not possible. Rejects if `to` exists with other content. */
export async function linkOrCopyFile(from: string, to: string): Promise<string> {
  try {
    await link(from, to).catch(async (error) => {
      if (isSystemError(error, EEXIST_ERROR)) throw error
      if (await exists(to)) return copyFile(from, to, constants.COPYFILE_EXCL)
      // The copy has another name first, because an incomplete one would never be replaced.
      return replaceBy(to, (beside) => copyFile(from, beside))
    })
  } catch (error) {
    if (!isSystemError(error, EEXIST_ERROR) || !(await isSameFile(from, to))) throw error
  }
  return to
}

/** Creates a hard link. Rejects with a "TimeoutError" if the drive is too slow; the link may then still appear later. */
async function linkWithTimeout(from: string, to: string, timeout = LINK_TIMEOUT): Promise<void> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new InternalError('TimeoutError', `Timeout to link "${from}" to "${to}"`)), timeout)
  })
  await Promise.race([link(from, to), late]).finally(() => clearTimeout(timer))
}

/** Creates a hard link, or a copy if the disk supports no links or is too slow. Rejects if `to` exists. */
export async function linkWithTimeoutOrCopy(from: string, to: string, timeout = LINK_TIMEOUT): Promise<void> {
  try {
    await linkWithTimeout(from, to, timeout)
  } catch (error) {
    if (isSystemError(error, EEXIST_ERROR)) throw error
    // The copy has another name first: if the link were created late, writing to `to` would overwrite the source file.
    await replaceBy(to, (beside) => copyFile(from, beside))
  }
}

/** Whether both paths exist, and lead to the same file. */
export async function isHardLinked(root: string, file: string): Promise<boolean> {
  const [rootStats, fileStats] = await lookUp(root, file)
  return !!rootStats && !!fileStats && isSameInode(rootStats, fileStats)
}

/**
 * Makes a shared file and an instance's file the same file. The shared content is kept, unless there is none yet. Rejects if the
 * disk supports no links, or the shared file is on another disk: a copy would not be shared.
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
      // Deletes the shared file if it was only created for this link.
      if (!rootStats) await unlink(root)
      throw error
    })
  } else if (!isSameInode(rootStats!, fileStats)) {
    // The shared file was created for an instance without such a file, so it has no content that must be kept.
    if (rootStats!.size === 0n) await replaceContent(root, await readFile(file))
    await replaceBy(file, (beside) => link(root, beside))
  }
}

/**
 * Makes a shared file and an instance's file the same again, after a program has replaced the instance's. The new content becomes
 * the shared one.
 * @param combine returns the content that all instances get
 */
export async function restoreHardLink(root: string, file: string, combine = async (latest: Buffer) => latest): Promise<void> {
  if (await isHardLinked(root, file)) return
  const latest = await readFile(file).catch(handleOnlyNotFound)
  if (latest) await replaceContent(root, await combine(latest))
  await hardLinkFiles(root, file)
}

/** Gives the instance its own copy of a file that it shares with others. */
export async function unHardLinkFiles(root: string, file: string): Promise<void> {
  if (await isHardLinked(root, file)) await replaceBy(file, (beside) => copyFile(root, beside))
}

function lookUp(...paths: string[]) {
  return Promise.all(paths.map((path) => stat(path, { bigint: true }).catch(handleOnlyNotFound)))
}

/** Creates a file or folder beside the old one, and then moves it to `target`. So the old one stays if there is an error. */
export async function replaceBy(target: string, make: (beside: string) => Promise<unknown>): Promise<void> {
  const beside = getTemporaryPath(target)
  try {
    await make(beside)
    await rename(beside, target)
  } finally {
    // The new file still exists after an error, or if it and `target` are links to one file: systems then move nothing, without an error.
    await removeFolder(beside)
  }
}
