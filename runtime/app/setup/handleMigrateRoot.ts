import { mkdir } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { MigrationProgress } from '#shared/setup/gameDataFolder'
import { getSerializedError } from '../../core/errors/getSerializedError.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import { readdirIfPresent } from '../../files/presence.ts'
import type { LauncherAppController } from '../../windows/LauncherAppController.ts'
import { move, repointLinks } from './move.ts'
import { writeRoot } from './rootFile.ts'

/** What a move of the game data takes along. The rest can be made again, or is not the launcher's. */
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
  'shaderpacks',
  'versions',
  'authlib-injection.json',
  'ely-authlib.json',
  'launcher_profiles.json',
  'options.txt',
]

/** The names in a folder that a move of the game data would take along. */
export async function findMigrationCandidates(folder: string): Promise<string[]> {
  return (await readdirIfPresent(folder)).filter((name) => migrationCandidates.includes(name))
}

/**
 * Moves the game data when this start was asked to by "--migrate <folder>". When an entry cannot be moved, those
 * before it go back, and the program goes on with the old folder.
 * @returns the folder to use
 */
export async function handleMigrateRoot(
  source: string,
  logger: Logger,
  app: LauncherApp,
  controller: LauncherAppController,
): Promise<string> {
  const option = process.argv.indexOf('--migrate')
  const argument = option < 0 ? undefined : process.argv[option + 1]
  if (!argument) return source

  const destination = resolve(argument)
  logger.log(`Try to use rename to migrate the files: ${source} -> ${destination}`)
  const windowOpened = controller.startMigrate().catch((error) => logger.warn('Fail to open the migration window', error))
  const succeeded = await migrate(source, destination, logger, app)
  // A window that opens after the end would never be closed.
  await windowOpened
  controller.endMigrate(succeeded ? { from: source, to: destination } : undefined)
  return succeeded ? destination : source
}

async function migrate(source: string, destination: string, logger: Logger, app: LauncherApp): Promise<boolean> {
  const current: MigrationProgress = { from: source, to: destination, progress: 0, total: migrationCandidates.length }
  app.controller.handle('migration-get-progress', () => ({ ...current }))
  const send = (event: string, payload: object) => app.controller.broadcast('migration-event', { event, payload })

  const done: { from: string; to: string; undo: () => Promise<void> }[] = []
  try {
    await mkdir(destination, { recursive: true })
    const names = await findMigrationCandidates(source)
    current.total = names.length
    const [occupied] = await findMigrationCandidates(destination)
    if (occupied) throw new AnyError('MigrationConflictError', `${join(destination, occupied)} already exists`)

    for (const name of names) {
      const from = join(source, name)
      const to = join(destination, name)
      Object.assign(current, { from, to })
      logger.log(`Move ${from} -> ${to}`)
      send('progress', { ...current })
      try {
        done.push({ from, to, undo: await move(from, to) })
      } catch (error) {
        logger.warn(`Fail to move ${from} -> ${to}`, error)
        send('error', { from, to, error: await getSerializedError(error) })
        throw error
      }
      current.progress++
      send('progress', { ...current })
    }
    await writeRoot(app, destination)
  } catch (error) {
    logger.warn('Fail to migrate, rollback', error)
    for (const { from, to, undo } of done) {
      logger.log(`Rollback ${to} -> ${from}`)
      await undo().catch((failure) => logger.warn(`Fail to rollback ${to} -> ${from}`, failure))
    }
    return false
  }
  await repointLinks(destination, source, destination).catch((error) => logger.warn('Fail to repair the links', error))
  return true
}
