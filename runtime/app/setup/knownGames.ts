import { randomUUID } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { guardFolder } from '../../files/makeFolder.ts'
import { exists, handleOnlyNotFound } from '../../files/presence.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'

// Where a disk is not mounted, its place may hold a few files that came there by mistake. So the folder with the games is
// known by a random id, which lies in it and among the launcher's own files.

const getIdFile = (folder: string) => join(folder, 'games-id')
const getKnownFile = (app: LauncherApp) => join(app.appDataPath, 'known-games.json')

const readId = (folder: string) => readFile(getIdFile(folder), 'utf8').catch(handleOnlyNotFound)

/** Whether a folder that held the games is another one now. */
export async function isOtherFolder(app: LauncherApp, folder: string): Promise<boolean> {
  const known = await tryReadJson(getKnownFile(app))
  return known?.folder === folder && known.id !== (await readId(folder))
}

/** Remembers the folder with the games, and lets nothing be made in its place when its disk goes away. */
export async function rememberGames(app: LauncherApp, folder: string): Promise<void> {
  let id = await readId(folder)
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
