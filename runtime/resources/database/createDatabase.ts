import { Kysely, SqliteDialect, type Dialect } from 'kysely'
import type { Logger } from '../../core/logs/Logger.ts'
import { JSONPlugin } from './JSONPlugin.ts'
import { loadSqlite } from './loadSqlite.ts'
import { SqliteFile, type SqliteError } from './SqliteFile.ts'

/** Connects Kysely to a database file, which is opened in this thread. */
export async function createFileDialect(path: string, onError: (error: SqliteError) => void = () => {}, readOnly = false): Promise<Dialect> {
  const open = await loadSqlite()
  return new SqliteDialect({ database: async () => new SqliteFile(() => open(path, { readOnly }), onError) })
}

/** Creates a query builder for a database. Its first statement opens the file. */
export function createDatabase<Tables>(dialect: Dialect, logger: Logger): Kysely<Tables> {
  return new Kysely<Tables>({
    dialect,
    plugins: [new JSONPlugin()],
    log(event) {
      if (event.level !== 'error') return
      const { sql, parameters } = event.query
      logger.warn(`${sql}\n[${parameters.join(', ')}]`, (event.error as Error).message)
    },
  })
}
