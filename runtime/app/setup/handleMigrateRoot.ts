import { readdir, stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { MigrationProgress } from '#shared/setup/gameDataFolder'
import { getSerializedError } from '../../core/errors/getSerializedError.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { move } from '../../files/move.ts'
import { handleOnlyNotFound, isTaken, readdirIfPresent } from '../../files/presence.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { rename } from '../../files/rename.js'
import type { LauncherAppController } from '../../windows/LauncherAppController.ts'
import { markMovedGames } from './knownGames.ts'
import { forgetMove, readMove, writeMove, writeRoot } from './rootFile.ts'

/** Names of the files and folders that move with the game data. Everything else can be created again, or is not the launcher's. */
const migrationCandidates = [
  'assets',
  'instances',
  'jre',
  'libraries',
  'labymod-neo',
  'modpacks',
  'mods',
  'resourcepacks',
  'saves',
  'servers.dat',
  'shaderpacks',
  'versions',
  'authlib-injection.json',
  'ely-authlib.json',
  'launcher_profiles.json',
  'options.txt',
]

/** A finished part of the game data's move, and the function that undoes it. */
interface Step {
  from: string
  to: string
  undo: () => Promise<void>
}

/** Returns the entries of a folder that would move with the game data. */
export async function findMigrationCandidates(folder: string): Promise<string[]> {
  return (await readdirIfPresent(folder)).filter((name) => migrationCandidates.includes(name))
}

/**
 * Moves the game data for "--migrate <folder>" on the command line, or finishes an interrupted move. A failure undoes the move.
 * @returns the folder to use from now on
 */
export async function handleMigrateRoot(source: string, logger: Logger, app: LauncherApp, controller: LauncherAppController): Promise<string> {
  const begun = await readMove(app)
  const option = process.argv.indexOf('--migrate')
  const argument = begun ?? (option < 0 ? undefined : process.argv[option + 1])
  if (!argument) return source

  const destination = resolve(argument)
  // The move was finished, but the file `root-moving` was not deleted yet.
  if (isSamePath(destination, source)) {
    await forgetMove(app)
    return source
  }
  logger.log(`Try to use rename to migrate the files: ${source} -> ${destination}`)
  const windowOpened = controller.startMigrate().catch((error) => logger.warn('Fail to open the migration window', error))
  const succeeded = await migrate(source, destination, !!begun, logger, app)
  // Wait until the window with the progress is open: if it opened later, it would not be closed.
  await windowOpened
  await controller.endMigrate(succeeded ? { from: source, to: destination } : undefined)
  return succeeded ? destination : source
}

async function migrate(source: string, destination: string, isBegun: boolean, logger: Logger, app: LauncherApp): Promise<boolean> {
  const current: MigrationProgress = { from: source, to: destination, progress: 0, total: migrationCandidates.length }
  app.controller.handle('migration-get-progress', () => ({ ...current }))
  const send = (event: string, payload: object) => app.controller.broadcast('migration-event', { event, payload })

  const copies = new Map<string, Promise<string>>()
  const done: Step[] = []
  try {
    if (!isBegun) await makeFolder(destination)
    const [names, moved] = [await findMigrationCandidates(source), await findMigrationCandidates(destination)]
    if (!isBegun) {
      if (moved[0]) throw new AnyError('MigrationConflictError', `${join(destination, moved[0])} already exists`)
      await writeMove(app, destination)
    } else if ((await readdir(destination)).length === 0) {
      // The disk may be missing, with an empty folder at its mount point.
      throw new AnyError('MigrationLostError', `${destination} does not hold what was moved there`, {}, { folder: destination })
    }
    const [oldPlace, newPlace] = await Promise.all([source, destination].map((folder) => stat(folder).catch(handleOnlyNotFound)))
    // Whether an entry in the new folder is a copy, as after a move between disks. Within one disk, entries are renamed, so one
    // in both folders was created again since.
    const isCopy = (name: string) => names.includes(name) && oldPlace?.dev !== newPlace?.dev
    for (const name of moved) {
      const [from, to] = [join(source, name), join(destination, name)]
      done.push({ from, to, undo: isCopy(name) ? () => removeFolder(to) : () => rename(to, from) })
    }
    current.total = new Set([...names, ...moved]).size
    current.progress = moved.length

    for (const name of names.filter((name) => !moved.includes(name))) {
      const from = join(source, name)
      const to = join(destination, name)
      Object.assign(current, { from, to })
      logger.log(`Move ${from} -> ${to}`)
      send('progress', { ...current })
      done.push({ from, to, undo: await move(from, to, copies) })
      current.progress++
      send('progress', { ...current })
    }
    done.push({ from: source, to: destination, undo: await markMovedGames(app, source, destination) })
    await writeRoot(app, destination)
  } catch (error) {
    logger.warn(`Fail to move ${current.from} -> ${current.to}, rollback`, error)
    current.error = await getSerializedError(error)
    send('error', { ...current })
    const lacking = await findLacking(done)
    for (const step of lacking) await undo(step, logger)
    // The old folder stays in use, so the next start must not continue the move with outdated copies. If an entry could not be
    // moved back, however, the next start has to move the rest after it.
    if ((await findLacking(lacking)).length === 0) await forgetMove(app)
    for (const step of done.filter((each) => !lacking.includes(each))) await undo(step, logger)
    return false
  }
  await forgetMove(app)
  return true
}

/** Steps whose entries are missing in the old folder, as after a move within one disk. */
async function findLacking(steps: Step[]): Promise<Step[]> {
  const areThere = await Promise.all(steps.map(({ from }) => isTaken(from)))
  return steps.filter((_, index) => !areThere[index])
}

async function undo({ from, to, undo }: Step, logger: Logger) {
  logger.log(`Rollback ${to} -> ${from}`)
  await undo().catch((failure) => logger.warn(`Fail to rollback ${to} -> ${from}`, failure))
}
