import { unlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import { kFlights } from '../../core/registry/flights.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { exists, handleOnlyNotFound } from '../../files/presence.ts'
import { rename } from '../../files/rename.js'
import { createDatabase } from './createDatabase.ts'
import { loadDatabaseConfig } from './loadDatabaseConfig.ts'
import { migrate } from './migrations.ts'
import type { ResourceDatabase, ResourceTables } from './ResourceDatabase.ts'
import { hasSqliteCode, SQLITE_CANTOPEN, SQLITE_CORRUPT, SQLITE_NOMEM, SQLITE_NOTADB, type SqliteError } from './SqliteFile.ts'

const MAX_ATTEMPTS = 3

/** Opens the resource index. A damaged one is renamed and replaced: everything in it can be read again from the folders. */
export async function openResourceDatabase(app: LauncherApp, logger: Logger): Promise<ResourceDatabase> {
  const [settings, flights] = await Promise.all([app.registry.get(kSettings), app.registry.get(kFlights)])
  const path = join(app.appDataPath, 'resources.sqlite')
  const damageMark = `${path}.damaged`
  let isBroken = false
  if (await exists(damageMark)) {
    await setAside(path).catch(logger.warn)
    await unlink(damageMark)
  }

  function onError(error: SqliteError) {
    isBroken ||= hasSqliteCode(error, SQLITE_CORRUPT, SQLITE_NOTADB)
    const isUnusable = hasSqliteCode(error, SQLITE_NOMEM, SQLITE_CANTOPEN) || error.message.startsWith('no such table')
    if (isBroken || isUnusable) settings.databaseReadySet(false)
    Object.assign(error, { source: 'ResourceDatabase' })
  }

  for (let attempt = 1; ; attempt++) {
    isBroken = false
    const db = createDatabase<ResourceTables>(await loadDatabaseConfig(app, path, flights, onError), logger)
    const isReady = await migrate(db, logger)
    if (isReady || attempt === MAX_ATTEMPTS) {
      settings.databaseReadySet(isReady)
      app.registryDisposer(async () => {
        await db.destroy()
        // Only some statements may meet the damage. The file is replaced at the next start, since Windows cannot rename a file
        // that is open.
        if (isBroken) await writeFile(damageMark, '')
      })
      return db
    }
    await db.destroy().catch(logger.warn)
    await setAside(path).catch(logger.warn)
  }
}

/** Renames the database with its write-ahead log, which would damage a new database of the same name. */
async function setAside(path: string) {
  const damaged = `${path}.${Date.now()}.bk`
  for (const suffix of ['', '-wal', '-shm']) await rename(path + suffix, damaged + suffix).catch(handleOnlyNotFound)
}
