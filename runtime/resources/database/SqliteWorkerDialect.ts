import { Mutex } from 'async-mutex'
import { CompiledQuery, SqliteDialect, type DatabaseConnection, type Driver, type QueryResult } from 'kysely'

/** A statement as it crosses to the thread: without the tree that it was made from. */
export type Statement = Pick<CompiledQuery, 'sql' | 'parameters'>

/** The thread that has the database open. */
export interface DatabaseWorker {
  /** Fails when the file could not be opened. */
  init(): Promise<void>
  executeQuery(statement: Statement): Promise<QueryResult<any>>
  /** Gives the rows of a select statement one by one. */
  streamQuery(statement: Statement): AsyncIterableIterator<QueryResult<any>>
  destroy(): Promise<void>
}

/** The usual dialect, with the statements run on another thread. */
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
