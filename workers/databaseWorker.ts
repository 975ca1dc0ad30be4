/*
 * Runs the statements of a SQLite database in a worker thread. The file starts to open as soon as
 * the worker loads, and all methods share that one promise, so a statement that arrives early
 * waits for it.
 */
import { workerData } from 'node:worker_threads'
import type { QueryResult } from 'kysely'
import { serveWorker } from '#runtime/core/workers/serveWorker'
import { loadSqlite } from '#runtime/resources/database/loadSqlite'
import { SqliteFile } from '#runtime/resources/database/SqliteFile'
import type { DatabaseWorker, Statement } from '#runtime/resources/database/SqliteWorkerDialect'

const opening = loadSqlite().then((open) => new SqliteFile(() => open(workerData.fileName, workerData.options)))
// Avoids an unhandled rejection. Each method awaits `opening`, and reports its error.
opening.catch(() => {})

async function prepare({ sql }: Statement) {
  return (await opening).prepare(sql)
}

serveWorker({
  async init() {
    await opening
  },
  async executeQuery(statement): Promise<QueryResult<unknown>> {
    const prepared = await prepare(statement)
    // A statement without rows, such as an update, goes on to `run` and reports its changes
    // instead.
    if (prepared.reader) return { rows: prepared.all(statement.parameters) }
    const { changes, lastInsertRowid } = prepared.run(statement.parameters)
    return { rows: [], numAffectedRows: BigInt(changes), insertId: BigInt(lastInsertRowid) }
  },
  async *streamQuery(statement) {
    const prepared = await prepare(statement)
    if (!prepared.reader) throw new Error('Sqlite driver only supports streaming of select queries')
    // Each row goes out as a result of its own, so the rows are not collected in an array here.
    for (const row of prepared.iterate(statement.parameters)) yield { rows: [row] }
  },
  async destroy() {
    ;(await opening).close()
  },
} satisfies { [Method in keyof DatabaseWorker]: (statement: Statement) => unknown })
