import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { DirectoryProblem } from '#shared/setup/gameDataFolder'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { exists } from '../../files/presence.ts'
import { tryWriting, validateDirectory } from '../../files/validateDirectory.ts'
import { hasLostId } from './knownGames.ts'
import { writeRoot } from './rootFile.ts'

/**
 * Returns why the game data folder cannot be used now.
 * @param isAsked whether the user says that the games are back. The folder then needs no id, as it may be restored from a backup
 */
export async function findProblem(app: LauncherApp, folder: string, isAsked = false): Promise<DirectoryProblem | undefined> {
  try {
    // If a disk is not mounted, there may be an empty folder at its mount point.
    if ((await readdir(folder)).length === 0) return 'missing'
    if ((await hasLostId(app, folder)) && !(isAsked && (await holdsGames(folder)))) return 'missing'
    await makeFolder(join(folder, 'temp'))
    // Systems mount a damaged disk as read-only. The games could not save their worlds there.
    await tryWriting(folder)
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException
    // A full disk is no reason to stop here: the user frees space from within the launcher, which shows a warning.
    return FULL.includes(code) ? undefined : (PROBLEMS[code] ?? 'bad')
  }
}

/** Whether a folder contains instances or versions. Empty folders do not count: a running game creates them again. */
async function holdsGames(folder: string): Promise<boolean> {
  const list = (name: string) => readdir(join(folder, name)).catch(() => [])
  const files = [
    ...(await list('instances')).map((name) => join(folder, 'instances', name, 'instance.json')),
    ...(await list('versions')).map((name) => join(folder, 'versions', name, `${name}.json`)),
  ]
  return (await Promise.all(files.map(exists))).includes(true)
}

const FULL = ['ENOSPC', 'EDQUOT']

const PROBLEMS: Record<string, DirectoryProblem> = {
  ENOENT: 'missing',
  ENOTDIR: 'nondictionary',
  EACCES: 'noperm',
  EPERM: 'noperm',
  EROFS: 'readonly',
}

/**
 * Waits until the game data folder is there, or the user has chosen another one. Until then, `kGameDataPath` is not registered:
 * services would treat the games as deleted.
 */
export async function waitForGames(app: LauncherApp, root: string): Promise<string> {
  const settings = await app.registry.get(kSettings)
  const found = createPromiseSignal<string>()
  async function look(isAsked = false) {
    const problem = await findProblem(app, root, isAsked)
    settings.invalidGameDataPathSet(problem)
    if (!problem) return found.resolve(root)
    app.logger.warn(`The games are not in ${root}: ${problem}`)
  }
  app.controller.handle('bootstrap', async (_request, chosen: string) => {
    if (!chosen) return look(true)
    const problem = await validateDirectory(app.platform, chosen)
    // Only a folder with games is accepted. Any other would soon look like one, and the right folder would be forgotten.
    if (problem && !(problem === 'exists' && (await holdsGames(chosen)))) return problem
    await writeRoot(app, chosen).catch(app.logger.error)
    settings.invalidGameDataPathSet(undefined)
    found.resolve(chosen)
  })
  await look()
  return found
}
