import type { DatabaseSyncOptions } from '@photostructure/sqlite'

/** Loads the SQLite package or, on systems for which it has no binary, the module of newer versions of Node. */
export async function loadSqlite() {
  const { DatabaseSync } = await import('@photostructure/sqlite').catch(
    async (error) => (await import('node:sqlite' as string).catch(() => Promise.reject(error))) as typeof import('@photostructure/sqlite'),
  )
  return (path: string, options: DatabaseSyncOptions = {}) => {
    const database = new DatabaseSync(path, options)
    if (options.readOnly) return database
    try {
      // Changes of the database do not wait for the disk. Those that a system crash destroys are read again from the folders.
      database.exec('pragma journal_mode = wal; pragma synchronous = normal')
      // The write-ahead log is copied into the database when that is closed. Doing so earlier would block a statement, so the limit
      // is high: 10,000 pages, or 40 MB.
      database.exec('pragma wal_autocheckpoint = 10000')
    } catch (error) {
      // On Windows, an open file cannot be renamed, and `openResourceDatabase` may have to do that.
      database.close()
      throw error
    }
    return database
  }
}
