import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { guardFolder } from '../../files/makeFolder.ts'
import { repointLinks } from '../../files/move.ts'
import { exists, handleOnlyNotFound } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'

// Where a disk is not mounted, its place may hold a few files that came there by mistake. So the folder with the games is
// known by a random id, which lies in it and among the launcher's own files.

const getIdFile = (folder: string) => join(folder, 'games-id')
const getKnownFile = (app: LauncherApp) => join(app.appDataPath, 'known-games.json')

const readId = (folder: string) => readFile(getIdFile(folder), 'utf8').catch(handleOnlyNotFound)

/** Whether the folder that held the games has no id now. Any id will do: nothing writes one where a disk is not mounted. */
export async function hasLostId(app: LauncherApp, folder: string): Promise<boolean> {
  const known = await tryReadJson(getKnownFile(app))
  return known?.folder === folder && !(await readId(folder))
}

/** The id of a folder, if it is the one that held the games at the last start, and where it lay then. */
async function recognize(app: LauncherApp, folder: string): Promise<{ id: string; folder: string } | undefined> {
  const [known, id] = await Promise.all([tryReadJson(getKnownFile(app)), readId(folder)])
  return id && known?.id === id ? known : undefined
}

/** Games that were moved by hand, or come from another machine, have links to where their shared worlds lay before. */
export async function leadLinksHere(app: LauncherApp, folder: string): Promise<void> {
  const before = (await recognize(app, folder))?.folder
  if (!before || !isSamePath(before, folder)) await repointLinks(join(folder, 'instances'), before, folder)
}

/** Remembers the folder with the games, and lets nothing be made in its place when its disk goes away. */
export async function rememberGames(app: LauncherApp, folder: string): Promise<void> {
  let id = (await recognize(app, folder))?.id
  // Also in the place of another launcher's, or a second copy from there would pass for this one, and keep its dead links.
  if (!id) await replaceFile(getIdFile(folder), (id = randomUUID()))
  const known = JSON.stringify({ folder, id })
  if ((await readFile(getKnownFile(app), 'utf8').catch(handleOnlyNotFound)) !== known) await replaceFile(getKnownFile(app), known)

  const settings = await app.registry.get(kSettings)
  let wasThere = true
  guardFolder(folder, async () => {
    const isThere = await exists(getIdFile(folder))
    if (isThere !== wasThere) settings.invalidGameDataPathSet(isThere ? undefined : 'missing')
    return (wasThere = isThere)
  })
}
