import { chmod, lstat, readdir, rmdir, unlink } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import pLimit from 'p-limit'
import { handleOnlyNotFound, isSystemError } from './presence.ts'
import { runWithLimit } from './runWithLimit.ts'

/** Pause before the next attempt, in ms. Virus scanners lock files for a moment, and a program that is quitting may still write one. */
const PAUSE = 100
const ATTEMPTS = 3

/** Limits how many files the whole process deletes at once, so that other file operations are not delayed. */
const limit = pLimit(2)

/**
 * Deletes a folder with its content, or a file, if it exists. Never deletes the target of a link, as Node's own function does if
 * the system refuses to delete the link.
 */
export async function removeFolder(path: string): Promise<void> {
  // With a separator at its end, the path of a link would be that of the link's target.
  const place = resolve(path)
  for (let attempt = 1; ; attempt++) {
    try {
      return await remove(place)
    } catch (error) {
      if (attempt === ATTEMPTS || !mayPass(error)) throw error
    }
    await delay(PAUSE)
  }
}

async function remove(path: string): Promise<void> {
  const folders: string[] = []
  const stats = await lstat(path).catch(handleOnlyNotFound)
  if (!stats) return
  await runWithLimit([{ path, isFolder: stats.isDirectory() }], async ({ path, isFolder }) => {
    if (!isFolder) return limit(() => unlink(path)).catch(handleOnlyNotFound)
    folders.push(path)
    const entries = (await readdir(path, { withFileTypes: true }).catch(handleOnlyNotFound)) ?? []
    return entries.map((entry) => ({ path: join(path, entry.name), isFolder: entry.isDirectory() }))
  })
  for (const folder of folders.reverse()) {
    await rmdir(folder)
      .catch((error) => removeProtected(folder, error))
      .catch(handleOnlyNotFound)
  }
}

/** Windows marks folders with their own icon as read-only, and then refuses to delete them. */
async function removeProtected(path: string, error: unknown): Promise<void> {
  if (process.platform !== 'win32' || !isSystemError(error, 'EPERM', 'EACCES')) throw error
  await chmod(path, 0o700)
  await rmdir(path)
}

function mayPass(error: unknown): boolean {
  return isSystemError(error, 'EBUSY', 'ENOTEMPTY') || (process.platform === 'win32' && isSystemError(error, 'EPERM', 'EACCES'))
}
