import { realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import type { DesktopHost } from '#host/DesktopHost'
import { copyPassively } from '../../files/copyPassively.ts'
import { linkOrCopyDirectory } from '../../files/linkOrCopyDirectory.ts'
import { isInside } from '../../files/resolveInside.ts'

export interface Places {
  /** Data folder of the games, which also contains the instances. */
  games: string
  host: Pick<DesktopHost, 'findUserFolder'>
}

/**
 * Adds an unpacked pack to an instance, as a link unless its folder may soon be deleted: with another instance, or when the user
 * or the system cleans up.
 */
export async function installFolder(source: string, dest: string, places: Places): Promise<void> {
  const isShortLived = isInside(places.games, source) || (await isSoonCleared(source, places))
  await (isShortLived ? copyPassively(source, dest) : linkOrCopyDirectory(source, dest))
}

/** Whether a folder is among downloads or temporary files, where programs unpack what is dragged out of an archive. */
async function isSoonCleared(source: string, { games, host }: Places): Promise<boolean> {
  const paths = [source, games, tmpdir(), await host.findUserFolder('downloads')]
  const [place, home, ...cleared] = await Promise.all(paths.map((path) => realpath(path).catch(() => path)))
  return cleared.some((folder) => isInside(folder, place!) && !isInside(folder, home!))
}
