import { chmod, lstat, readdir, rmdir, unlink } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import pLimit from 'p-limit'
import { handleOnlyNotFound, isSystemError } from './presence.ts'
import { workOff } from './workOff.ts'

/** In milliseconds. Virus scanners hold a file for a moment, and a program that ends may still write one. */
const PAUSE = 100
const ATTEMPTS = 3

/** How many files are deleted at once in the whole program. All else that needs the disk gets its turn between them. */
const limit = pLimit(2)

/**
 * Deletes a folder with all it holds, or whatever else has this path; nothing need be there. Of a link only the link goes, also
 * when the system refuses that: Node's own way then empties the folder behind it.
 */
export async function removeFolder(path: string): Promise<void> {
  // With a separator at its end, the path of a link is that of what it leads to.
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
  await workOff([{ path, isFolder: stats.isDirectory() }], async ({ path, isFolder }) => {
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

/** Windows marks each folder that has an icon of its own as read-only, and then refuses to delete it. */
async function removeProtected(path: string, error: unknown): Promise<void> {
  if (process.platform !== 'win32' || !isSystemError(error, 'EPERM', 'EACCES')) throw error
  await chmod(path, 0o700)
  await rmdir(path)
}

function mayPass(error: unknown): boolean {
  return isSystemError(error, 'EBUSY', 'ENOTEMPTY') || (process.platform === 'win32' && isSystemError(error, 'EPERM', 'EACCES'))
}
