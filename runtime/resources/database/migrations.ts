import { Migrator, sql, type Kysely, type Migration, type MigrationProvider } from 'kysely'
import { AnyError } from '#shared/exceptions/AnyError'
import type { Logger } from '../../core/logs/Logger.ts'
import { metadataKinds } from '../metadataKinds.ts'

type Database = Kysely<any>

/** Changes to the tables since older versions of the launcher. Each runs once; the database stores which have run. */
const ResourceMigrateProvider: MigrationProvider = {
  async getMigrations(): Promise<Record<string, Migration>> {
    return {
      '1': { up: createTables },
      '2': { up: addMmcModpack },
      '2.1': { up: dropOldTimes },
      '2.2': { up: addNeoforge },
    }
  },
}

/** Updates the database of any older version of the launcher. Resolves with whether that succeeded. */
export async function migrate(db: Database, logger: Logger): Promise<boolean> {
  try {
    const migrator = new Migrator({ db, provider: ResourceMigrateProvider, disableTransactions: true })
    const { error, results = [] } = await migrator.migrateToLatest()
    for (const { status, migrationName } of results) {
      if (status === 'Error') {
        logger.error(new AnyError('ResourceDatabaseMigration', `Failed to migrate database: ${migrationName}`, { cause: error }))
      }
    }
    if (error) return false
    await fixSnapshotTable(db)
    await addSize(db)
    await fixResourceTable(db)
    return true
  } catch (cause) {
    logger.error(new AnyError('ResourceDatabaseMigration', 'Failed to migrate database', { cause }))
    return false
  }
}

async function createTables(db: Database) {
  let resources = db.schema
    .createTable('resources')
    .addColumn('sha1', 'char(40)', (column) => column.primaryKey())
    .addColumn('sha256', 'char(64)', (column) => column.unique())
    .addColumn('name', 'varchar', (column) => column.notNull())
  for (const column of metadataKinds) resources = resources.addColumn(column, 'json')
  await resources.execute()

  for (const [table, column] of [
    ['tags', 'tag'],
    ['uris', 'uri'],
    ['icons', 'icon'],
  ]) {
    await db.schema
      .createTable(table)
      .addColumn('sha1', 'char(40)', (column) => column.notNull())
      .addColumn(column, 'varchar', (column) => column.notNull())
      .addUniqueConstraint('sha1_uri_unique', ['sha1', column])
      .execute()
  }
  await createSnapshotTable(db, 'snapshots')
  await createSnapshotIndexes(db)
}

function createSnapshotTable(db: Database, name: string) {
  return db.schema
    .createTable(name)
    .addColumn('domainedPath', 'varchar', (column) => column.primaryKey())
    .addColumn('ino', 'integer', (column) => column.notNull())
    .addColumn('mtime', 'integer', (column) => column.notNull())
    .addColumn('fileType', 'varchar', (column) => column.notNull())
    .addColumn('sha1', 'char(40)', (column) => column.notNull())
    .execute()
}

async function createSnapshotIndexes(db: Database) {
  for (const column of ['ino', 'sha1']) {
    await db.schema.createIndex(`snapshots_${column}_index`).on('snapshots').column(column).execute()
  }
}

async function addMmcModpack(db: Database) {
  await addMetadataColumn(db, 'mmc-modpack')
}

async function addMetadataColumn(db: Database, column: string) {
  if (!(await hasColumn(db, 'resources', column))) await db.schema.alterTable('resources').addColumn(column, 'json').execute()
}

async function dropOldTimes(db: Database) {
  for (const column of ['ctime', 'size']) {
    if (!(await hasColumn(db, 'snapshots', column))) continue
    // If this fails, `fixSnapshotTable` creates the table anew.
    await db.schema
      .alterTable('snapshots')
      .dropColumn(column)
      .execute()
      .catch(() => {})
  }
}

async function addNeoforge(db: Database) {
  await db
    .updateTable('icons')
    .set({ icon: sql`replace(icon, 'image://', 'http://launcher/image/')` })
    .where('icon', 'like', 'image:%')
    .execute()
  await addMetadataColumn(db, 'neoforge')
}

async function fixSnapshotTable(db: Database) {
  if (!(await hasColumn(db, 'snapshots', 'ctime'))) return
  await dropOldTimes(db)
  if (!(await hasColumn(db, 'snapshots', 'ctime'))) return

  const columns = ['domainedPath', 'ino', 'mtime', 'fileType', 'sha1']
  await db.schema.dropTable('snapshots_temp').ifExists().execute()
  await createSnapshotTable(db, 'snapshots_temp')
  await db
    .insertInto('snapshots_temp')
    .columns(columns)
    .expression((query) => query.selectFrom('snapshots').select(columns))
    .execute()
  await db.schema.dropTable('snapshots').execute()
  await db.schema.alterTable('snapshots_temp').renameTo('snapshots').execute()
  await createSnapshotIndexes(db)
}

/** Adds a column. Not in the list of migrations, as older versions of the launcher refuse a database with unknown ones. */
async function addSize(db: Database) {
  if (!(await hasColumn(db, 'snapshots', 'size'))) await db.schema.alterTable('snapshots').addColumn('size', 'integer').execute()
}

async function fixResourceTable(db: Database) {
  if (!(await hasColumn(db, 'resources', 'neoforge'))) await addNeoforge(db)
  for (const column of metadataKinds) await addMetadataColumn(db, column)
}

async function hasColumn(db: Database, table: string, column: string): Promise<boolean> {
  const { rows } = await sql<{ name: string }>`pragma table_info(${sql.table(table)})`.execute(db)
  return rows.some((row) => row.name === column)
}
