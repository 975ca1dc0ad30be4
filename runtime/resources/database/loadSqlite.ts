import type { DatabaseSyncOptions } from '@photostructure/sqlite'

/**
 * Finds a program for SQLite. The package has one for every usual system; on others, newer versions of Node bring their own,
 * which is used in the same way.
 */
export async function loadSqlite() {
  const { DatabaseSync } = await import('@photostructure/sqlite').catch(
    async (error) => (await import('node:sqlite' as string).catch(() => Promise.reject(error))) as typeof import('@photostructure/sqlite'),
  )
  return (path: string, options: DatabaseSyncOptions = {}) => {
    const database = new DatabaseSync(path, options)
    if (options.readOnly) return database
    try {
      // Every change would otherwise wait for the disk. What a crash of the system takes away is found in the folders again.
      database.exec('pragma journal_mode = wal; pragma synchronous = normal')
      // What was written moves from the log to the file when the database is closed (`SqliteFile`). In between, whoever happens to write next
      // would have to wait for the disk; so only a very long log (of 40 MB) is not left for then.
      database.exec('pragma wal_autocheckpoint = 10000')
    } catch (error) {
      // Windows lets nobody set aside a file that is open.
      database.close()
      throw error
    }
    return database
  }
}
