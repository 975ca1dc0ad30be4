import { realpath } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import type { DesktopHost } from '#host/DesktopHost'
import { copyPassively } from '../../files/copyPassively.ts'
import { linkOrCopyDirectory } from '../../files/linkOrCopyDirectory.ts'
import { isInside } from '../../files/resolveInside.ts'

export interface Places {
  /** The folder with all games. */
  games: string
  host: Pick<DesktopHost, 'findUserFolder'>
}

/**
 * Makes an unpacked pack part of a game. It stays where it is, and is linked, unless it may well go before the game does: with
 * another game that is deleted, or from a folder that somebody clears.
 */
export async function installFolder(source: string, dest: string, places: Places): Promise<void> {
  const isShortLived = isInside(places.games, source) || (await isSoonCleared(source, places))
  await (isShortLived ? copyPassively(source, dest) : linkOrCopyDirectory(source, dest))
}

/** Programs unpack there what is dragged out of an archive, and players clear their downloads. */
async function isSoonCleared(source: string, { games, host }: Places): Promise<boolean> {
  const paths = [source, games, tmpdir(), await host.findUserFolder('downloads')]
  const [place, home, ...cleared] = await Promise.all(paths.map((path) => realpath(path).catch(() => path)))
  return cleared.some((folder) => isInside(folder, place!) && !isInside(folder, home!))
}
