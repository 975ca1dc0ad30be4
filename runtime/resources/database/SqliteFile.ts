import type { SqliteDatabase, SqliteStatement } from 'kysely'
import { Exception } from '#shared/exceptions/Exception'

type DatabaseSync = import('@photostructure/sqlite').DatabaseSyncInstance
type OpenDatabase = () => DatabaseSync

// The codes by which SQLite tells why a statement failed.
const SQLITE_BUSY = 5
export const SQLITE_NOMEM = 7
export const SQLITE_CORRUPT = 11
export const SQLITE_CANTOPEN = 14
export const SQLITE_NOTADB = 26

/** What the codes mean. Errors met while rows are read only carry these texts. */
const codesByMessage = new Map([
  ['database is locked', SQLITE_BUSY],
  ['out of memory', SQLITE_NOMEM],
  ['database disk image is malformed', SQLITE_CORRUPT],
  ['unable to open database file', SQLITE_CANTOPEN],
  ['file is not a database', SQLITE_NOTADB],
])

/** Those with lists of many lengths would add up. */
const MAX_STATEMENTS = 100

export type SqliteError = Error & { code: 'ERR_SQLITE_ERROR'; errcode?: number }

const isSqliteError = (error: unknown): error is SqliteError => (error as SqliteError).code === 'ERR_SQLITE_ERROR'

/** Whether a statement failed for one of these reasons. */
export function hasSqliteCode({ errcode = 0, message }: SqliteError, ...codes: number[]): boolean {
  // Its higher bits tell the reason more exactly.
  return codes.includes(errcode & 0xff || (codesByMessage.get(message) ?? 0))
}

/** A database file in the form that the query builder expects. It is opened again when the system took it away. */
export class SqliteFile implements SqliteDatabase {
  #handle: DatabaseSync
  #isClosed = false
  /** To prepare one takes longer than to run it, and most are run for each file. */
  readonly #statements = new Map<string, SqliteStatement>()

  constructor(
    private readonly open: OpenDatabase,
    /** Hears of the failures of statements, before whoever ran the statement. */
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

  /** SQLite would do it at the end, but its connection stays open for as long as there are statements, and nobody can end those. */
  #emptyLog() {
    try {
      this.#handle.exec('pragma wal_checkpoint(truncate)')
    } catch {
      // A damaged file is read anew from the folders.
    }
  }

  prepare(sql: string): SqliteStatement {
    const known = this.#statements.get(sql)
    if (known) return known
    const prepare = () => {
      const statement = this.#run(() => this.#handle.prepare(sql))
      // Inode numbers can be larger than a number can tell exactly. Without this, their rows could not be read at all.
      statement.setReadBigInts(true)
      return statement
    }
    const statement = prepare()
    const prepared: SqliteStatement = {
      reader: statement.columns().length > 0,
      all: (parameters) => this.#run(() => statement.all(...parameters).map(withoutBigInts)),
      run: (parameters) => this.#run(() => statement.run(...parameters)),
      *iterate(parameters) {
        // One of its own, since others may run the same statement meanwhile.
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

  /** The statement that failed is lost; those after it may work. */
  #openAgain() {
    try {
      const handle = this.open()
      this.#handle.close()
      this.#handle = handle
      this.#statements.clear()
    } catch {
      // The next statement tries it again.
    }
  }
}

function withoutBigInts(row: Record<string, unknown>) {
  const plain: Record<string, unknown> = {}
  for (const name in row) plain[name] = typeof row[name] === 'bigint' ? Number(row[name]) : row[name]
  return plain
}
