import { randomUUID } from 'node:crypto'
import { readFile, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { guardFolder } from '../../files/makeFolder.ts'
import { repointLinks } from '../../files/move.ts'
import { setGameFolders } from '../../files/movedGames.ts'
import { exists, handleOnlyNotFound } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { GAMES_ID } from '../../files/validateDirectory.ts'

// The game data folder is recognised by a random id, stored in the folder and among the launcher's own files: at the mount point
// of a missing disk, there may be another folder. The file in the folder also lists its former paths, the latest one last, so
// that stored links and shortcuts still work.

/** Interval for checking whether the disk with the games is there, in ms. */
const INTERVAL = 3000

const getMarkFile = (folder: string) => join(folder, GAMES_ID)
const getKnownFile = (app: LauncherApp) => join(app.appDataPath, 'known-games.json')

async function readMark(app: LauncherApp, folder: string): Promise<{ id?: string; places: string[] }> {
  const [id, ...places] = ((await readFile(getMarkFile(folder), 'utf8').catch(handleOnlyNotFound)) ?? '').split('\n')
  if (!id) return { places }
  if (places.length > 0) return { id, places }
  // Earlier versions of the launcher stored only the latest path, in their own file.
  const known = await tryReadJson(getKnownFile(app))
  return { id, places: known?.id === id ? [known.folder] : [] }
}

/** Whether the game data folder no longer contains a file with an id, as at the empty mount point of a missing disk. */
export async function hasLostId(app: LauncherApp, folder: string): Promise<boolean> {
  const known = await tryReadJson(getKnownFile(app))
  return known?.folder === folder && !(await readMark(app, folder)).id
}

/** Writes the id of the game data folder into the folder to which the games move. Returns a function that undoes this. */
export async function markMovedGames(app: LauncherApp, from: string, to: string): Promise<() => Promise<void>> {
  await writeMark(app, from, to)
  return () => unlink(getMarkFile(to)).catch(handleOnlyNotFound)
}

async function writeMark(app: LauncherApp, from: string, to: string): Promise<string> {
  const { id = randomUUID(), places } = await readMark(app, from)
  const others = places.filter((place) => !isSamePath(place, from))
  await replaceFile(getMarkFile(to), [id, ...others, from].join('\n'))
  return id
}

/**
 * Updates stored paths and links after the game data folder has moved, also by hand or from another machine.
 * @returns the former path, if it was another one
 */
export async function updateStoredPaths(app: LauncherApp, folder: string): Promise<string | undefined> {
  const { places } = await readMark(app, folder)
  setGameFolders(folder, places)
  const before = places.at(-1)
  if (before && isSamePath(before, folder)) return undefined
  await repointLinks(folder, before, folder)
  return before
}

/** Stores path and id of the game data folder, and watches its disk. While that is missing, no files can be created at its mount point. */
export async function rememberGames(app: LauncherApp, folder: string): Promise<void> {
  const { id, places } = await readMark(app, folder)
  const known = JSON.stringify({ folder, id: id && places.at(-1) === folder ? id : await writeMark(app, folder, folder) })
  if ((await readFile(getKnownFile(app), 'utf8').catch(handleOnlyNotFound)) !== known) await replaceFile(getKnownFile(app), known)

  const settings = await app.registry.get(kSettings)
  let wasThere = true
  const look = async () => {
    const isThere = await exists(getMarkFile(folder))
    if (isThere !== wasThere) settings.invalidGameDataPathSet(isThere ? undefined : 'missing')
    return (wasThere = isThere)
  }
  guardFolder(folder, look)
  const end = new AbortController()
  app.registryDisposer(() => end.abort())
  void lookAgainAndAgain(look, end.signal)
}

/** Checks regularly whether the disk is there, as users unplug disks while the launcher is running. */
async function lookAgainAndAgain(look: () => Promise<unknown>, signal: AbortSignal) {
  // Waits for each check to end, as a network drive may not answer for a while.
  while (!signal.aborted) {
    await sleep(INTERVAL, undefined, { ref: false })
    await look()
  }
}
