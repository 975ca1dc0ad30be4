import { Mutex } from 'async-mutex'
import { CompiledQuery, SqliteDialect, type DatabaseConnection, type Driver, type QueryResult } from 'kysely'

/** The part of a database query that is sent to the database's thread. */
export type Statement = Pick<CompiledQuery, 'sql' | 'parameters'>

export interface DatabaseWorker {
  /** Opens the database file. Rejects if that fails. */
  init(): Promise<void>
  executeQuery(statement: Statement): Promise<QueryResult<any>>
  /** Returns the rows of a select statement one by one. */
  streamQuery(statement: Statement): AsyncIterableIterator<QueryResult<any>>
  destroy(): Promise<void>
}

/** Lets Kysely, the query builder, use SQLite in another thread. */
export class SqliteWorkerDialect extends SqliteDialect {
  constructor(private readonly worker: DatabaseWorker) {
    super({ database: () => Promise.reject(new Error('The database is open on another thread')) })
  }

  override createDriver(): Driver {
    return new SqliteWorkerDriver(this.worker)
  }
}

class SqliteWorkerDriver implements Driver {
  readonly #lock = new Mutex()
  readonly #connection: DatabaseConnection

  constructor(private readonly worker: DatabaseWorker) {
    this.#connection = {
      executeQuery: ({ sql, parameters }) => worker.executeQuery({ sql, parameters }),
      streamQuery: ({ sql, parameters }) => worker.streamQuery({ sql, parameters }),
    }
  }

  init() {
    return this.worker.init()
  }

  async acquireConnection() {
    await this.#lock.acquire()
    return this.#connection
  }

  async releaseConnection() {
    this.#lock.release()
  }

  async beginTransaction(connection: DatabaseConnection) {
    await connection.executeQuery(CompiledQuery.raw('begin'))
  }

  async commitTransaction(connection: DatabaseConnection) {
    await connection.executeQuery(CompiledQuery.raw('commit'))
  }

  async rollbackTransaction(connection: DatabaseConnection) {
    await connection.executeQuery(CompiledQuery.raw('rollback'))
  }

  destroy() {
    return this.worker.destroy()
  }
}
