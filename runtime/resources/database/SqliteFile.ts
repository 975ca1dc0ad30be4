import type { SqliteDatabase, SqliteStatement } from 'kysely'
import { Exception } from '#shared/exceptions/Exception'

type DatabaseSync = import('@photostructure/sqlite').DatabaseSyncInstance
type OpenDatabase = () => DatabaseSync

const SQLITE_BUSY = 5
export const SQLITE_NOMEM = 7
export const SQLITE_CORRUPT = 11
export const SQLITE_CANTOPEN = 14
export const SQLITE_NOTADB = 26

/** SQLite's error codes by message: errors that occur while rows are read only have a message. */
const codesByMessage = new Map([
  ['database is locked', SQLITE_BUSY],
  ['out of memory', SQLITE_NOMEM],
  ['database disk image is malformed', SQLITE_CORRUPT],
  ['unable to open database file', SQLITE_CANTOPEN],
  ['file is not a database', SQLITE_NOTADB],
])

/** Maximum number of SQL statements that are kept prepared. Lists of different lengths need different ones, which would add up. */
const MAX_STATEMENTS = 100

export type SqliteError = Error & { code: 'ERR_SQLITE_ERROR'; errcode?: number }

const isSqliteError = (error: unknown): error is SqliteError => (error as SqliteError).code === 'ERR_SQLITE_ERROR'

export function hasSqliteCode({ errcode = 0, message }: SqliteError, ...codes: number[]): boolean {
  // The higher bits of SQLite's error code contain details.
  return codes.includes(errcode & 0xff || (codesByMessage.get(message) ?? 0))
}

/** A database file with the interface that Kysely expects. Is opened again if it has become inaccessible. */
export class SqliteFile implements SqliteDatabase {
  #handle: DatabaseSync
  #isClosed = false
  /** Prepared statements by their SQL. Preparing one takes longer than running it. */
  readonly #statements = new Map<string, SqliteStatement>()

  constructor(
    private readonly open: OpenDatabase,
    /** Called for each failed SQL statement, before its caller gets the error. */
    private readonly onError: (error: SqliteError) => void = () => {},
  ) {
    this.#handle = open()
  }

  close() {
    if (this.#isClosed) return
    this.#isClosed = true
    this.#emptyLog()
    this.#handle.close()
  }

  /** Copies the write-ahead log into the database. SQLite would do so on closing, but prepared statements keep its connection open. */
  #emptyLog() {
    try {
      this.#handle.exec('pragma wal_checkpoint(truncate)')
    } catch {
      // Copying the log fails if the database is damaged. Its content will be read again from the folders.
    }
  }

  prepare(sql: string): SqliteStatement {
    const known = this.#statements.get(sql)
    if (known) return known
    const prepare = () => {
      const statement = this.#run(() => this.#handle.prepare(sql))
      // Inode numbers can exceed the safe integers. Without this option, reading such a row throws.
      statement.setReadBigInts(true)
      return statement
    }
    const statement = prepare()
    const prepared: SqliteStatement = {
      reader: statement.columns().length > 0,
      all: (parameters) => this.#run(() => statement.all(...parameters).map(withoutBigInts)),
      run: (parameters) => this.#run(() => statement.run(...parameters)),
      *iterate(parameters) {
        // Uses an SQL statement of its own, since another caller may run the cached one during the iteration.
        for (const row of prepare().iterate(...parameters)) yield withoutBigInts(row)
      },
    }
    if (this.#statements.size === MAX_STATEMENTS) this.#statements.clear()
    this.#statements.set(sql, prepared)
    return prepared
  }

  #run<Result>(work: () => Result): Result {
    try {
      return work()
    } catch (error) {
      if (this.#isClosed) throw new Exception({ type: 'sqlite3Exception' }, (error as Error).message, { cause: error })
      if (isSqliteError(error)) {
        if (hasSqliteCode(error, SQLITE_BUSY, SQLITE_CANTOPEN)) this.#openAgain()
        this.onError(error)
      }
      throw error
    }
  }

  /** Opens the database again. The failed statement is not repeated, but the following ones may succeed. */
  #openAgain() {
    try {
      const handle = this.open()
      this.#handle.close()
      this.#handle = handle
      this.#statements.clear()
    } catch {
      // The next failed statement tries again to open the file.
    }
  }
}

function withoutBigInts(row: Record<string, unknown>) {
  const plain: Record<string, unknown> = {}
  for (const name in row) plain[name] = typeof row[name] === 'bigint' ? Number(row[name]) : row[name]
  return plain
}
