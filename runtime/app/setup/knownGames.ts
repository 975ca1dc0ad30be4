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

// Where a disk is not mounted, its place may hold a few files that came there by mistake. So the folder with the games is
// known by a random id, which lies in it and among the launcher's own files. Below the id stands where the folder has been,
// the latest place last: links, shortcuts and whatever else was stored then must still find the games.

/** How soon a disk is missed, in milliseconds. */
const INTERVAL = 3000

const getMarkFile = (folder: string) => join(folder, GAMES_ID)
const getKnownFile = (app: LauncherApp) => join(app.appDataPath, 'known-games.json')

async function readMark(app: LauncherApp, folder: string): Promise<{ id?: string; places: string[] }> {
  const [id, ...places] = ((await readFile(getMarkFile(folder), 'utf8').catch(handleOnlyNotFound)) ?? '').split('\n')
  if (!id) return { places }
  if (places.length > 0) return { id, places }
  // Earlier versions wrote no places, and remembered the last one themselves.
  const known = await tryReadJson(getKnownFile(app))
  return { id, places: known?.id === id ? [known.folder] : [] }
}

/** Whether the folder that held the games has no id now. Any id will do: nothing writes one where a disk is not mounted. */
export async function hasLostId(app: LauncherApp, folder: string): Promise<boolean> {
  const known = await tryReadJson(getKnownFile(app))
  return known?.folder === folder && !(await readMark(app, folder)).id
}

/** Lets the games be known in another folder, to which they move. Answers with a function that undoes it. */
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
 * Leads what was stored about the games to where they are now: they may have moved, also by hand or from another machine.
 * @returns where they were before, if that was elsewhere
 */
export async function leadPathsHere(app: LauncherApp, folder: string): Promise<string | undefined> {
  const { places } = await readMark(app, folder)
  setGameFolders(folder, places)
  const before = places.at(-1)
  if (before && isSamePath(before, folder)) return undefined
  await repointLinks(folder, before, folder)
  return before
}

/** Remembers the folder with the games, and lets nothing be made in its place when its disk goes away. */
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

/** Players pull and plug in disks while nobody makes a folder there, and every game would seem to lack its version. */
async function lookAgainAndAgain(look: () => Promise<unknown>, signal: AbortSignal) {
  // One look after the other: a network drive may not answer for a while.
  while (!signal.aborted) {
    await sleep(INTERVAL, undefined, { ref: false })
    await look()
  }
}
