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
 * Why a folder that held the games cannot be used now.
 * @param isAsked whether the user says that the games are back. A folder with games then counts without its id too: the user may
 *   have restored it from a copy
 */
export async function findProblem(app: LauncherApp, folder: string, isAsked = false): Promise<DirectoryProblem | undefined> {
  try {
    // Where a disk is not mounted, there may be an empty folder in its place.
    if ((await readdir(folder)).length === 0) return 'missing'
    if ((await hasLostId(app, folder)) && !(isAsked && (await holdsGames(folder)))) return 'missing'
    await makeFolder(join(folder, 'temp'))
    // Systems mount a disk for reading only when something is wrong with it, and no game could save its worlds there.
    await tryWriting(folder)
  } catch (error) {
    const { code = '' } = error as NodeJS.ErrnoException
    // Who makes room on a full disk needs the launcher for that, and is told by it.
    return FULL.includes(code) ? undefined : (PROBLEMS[code] ?? 'bad')
  }
}

/** Folders alone tell nothing: a game that runs on when its disk goes away makes its own anew. */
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
 * Waits until the folder is there, or the user has chosen another. Its disk may be unplugged, or not mounted yet. Until
 * then no part of the launcher is told of a folder, so none can take the games for lost, or make new ones elsewhere.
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
    // Any other folder would soon look like one with games, and nothing would lead back to the right one.
    if (problem && !(problem === 'exists' && (await holdsGames(chosen)))) return problem
    await writeRoot(app, chosen).catch(app.logger.error)
    settings.invalidGameDataPathSet(undefined)
    found.resolve(chosen)
  })
  await look()
  return found
}
