import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Dialect } from 'kysely'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { Flights } from '../../core/registry/flights.ts'
import { createLazyWorker } from '../../core/workers/createLazyWorker.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { createFileDialect } from './createDatabase.ts'
import type { SqliteError } from './SqliteFile.ts'
import { SqliteWorkerDialect, type DatabaseWorker } from './SqliteWorkerDialect.ts'

/** Opens the resource index in this thread, or in a thread of its own if that feature is switched on. */
export async function loadDatabaseConfig(app: LauncherApp, path: string, flights: Flights, onError: (error: SqliteError) => void): Promise<Dialect> {
  // Some SQLite programs lock a file with a folder beside it, which remains if they are killed.
  await removeFolder(`${path}.lock`).catch(() => {})
  if (!flights.enableResourceDatabaseWorker) return createFileDialect(path, onError)

  const [worker, dispose] = createLazyWorker<DatabaseWorker>(
    (options) => new Worker(join(import.meta.dirname, 'workers/databaseWorker.js'), options),
    { methods: ['init', 'executeQuery', 'streamQuery', 'destroy'], asyncGenerators: ['streamQuery'] },
    app.getLogger('ResourceDbWorker'),
    { name: 'ResourceDBWorker', workerData: { fileName: path } },
  )
  return new SqliteWorkerDialect({ ...worker, destroy: () => worker.destroy().finally(dispose) })
}
