/*
 * Runs the resource database against real files in a test folder: older tables are taken over,
 * damaged files are set aside, and values, transactions and gathered writes behave as their
 * callers expect. `start` puts a file in place if a test needs one, opens it through
 * `openResourceDatabase`, and returns the means to query it, quit and list the folder. The mocked
 * `databaseReadySet` and logger show what was reported along the way. A test has to quit before it
 * looks at what closing leaves behind or starts again in the same folder.
 */
import { existsSync, statSync } from 'node:fs'
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { DatabaseSync } from '@photostructure/sqlite'
import { expect, onTestFinished, test, vi } from 'vitest'
import { canMoveOpenFiles } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kFlights } from '../../core/registry/flights.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { gatherWrites } from './gatherWrites.ts'
import { openResourceDatabase } from './openResourceDatabase.ts'

/**
 * `prepare` gets the path before the database is opened, so it can put an old or damaged file
 * there. Passing the folder of an earlier start acts like a restart of the launcher with the same
 * files.
 */
async function start(prepare: (path: string) => unknown = () => {}, appDataPath = createTestFolder()) {
  await prepare(join(appDataPath, 'resources.sqlite'))
  const { app, disposers, logger } = createTestApp()
  Object.assign(app, { appDataPath })
  const databaseReadySet = vi.fn()
  // Without flags, `loadDatabaseConfig` opens the file in this thread, so the tests go through
  // `SqliteFile` and start no worker.
  app.registry.register(kSettings, { databaseReadySet } as any).register(kFlights, {})
  const db = await openResourceDatabase(app, logger)
  const quit = () => Promise.all(disposers.map((dispose) => dispose()))
  // Closes the database even if an expectation fails before the test quits by itself.
  onTestFinished(() => void quit())
  return { appDataPath, db, databaseReadySet, logger, quit, listFiles: () => readdir(appDataPath) }
}

/**
 * Only migration "1" is noted here, so the later ones are still due. `ctime` and `size` exist and
 * must go, while `mmc-modpack` and `neoforge` are missing. The name "[1]" is text that would also
 * parse as JSON.
 */
const oldTables = `
  create table snapshots (domainedPath varchar primary key, ino integer not null, ctime integer not null, mtime integer not null,
    size integer not null, fileType varchar not null, sha1 char(40) not null);
  create index snapshots_ino_index on snapshots (ino);
  create index snapshots_sha1_index on snapshots (sha1);
  create table resources (sha1 char(40) primary key, sha256 char(64) unique, name varchar not null, forge json, fabric json,
    liteloader json, quilt json, resourcepack json, "curseforge-modpack" json, "mcbbs-modpack" json, "modrinth-modpack" json,
    modpack json, save json, shaderpack json, instance json, github json, curseforge json, modrinth json, gitlab json);
  create table tags (sha1 char(40) not null, tag varchar not null);
  create table uris (sha1 char(40) not null, uri varchar not null, constraint sha1_uri_unique unique (sha1, uri));
  create table icons (sha1 char(40) not null, icon varchar not null, constraint sha1_uri_unique unique (sha1, icon));
  create table kysely_migration (name varchar(255) not null primary key, timestamp varchar(255) not null);
  create table kysely_migration_lock (id varchar(255) not null primary key, is_locked integer default 0 not null);
  insert into kysely_migration_lock values ('migration_lock', 0);
  insert into kysely_migration values ('1', '2023-01-01');
  insert into snapshots values ('mods/a.jar', 7, 1, 2.5, 3, 'zip', 'aa');
  insert into resources (sha1, name, fabric) values ('aa', '[1]', '{"id":"a"}');
  insert into icons values ('aa', 'image://0123'), ('aa', 'https://host/image://x.png');`

// The index in the second case makes SQLite refuse to drop `ctime`, so `fixSnapshotTable` has to
// copy the rows into a new table. In the third, the migrator skips all steps as done, and the
// checks of the actual columns after it must make up for them.
test.each([
  ['the first form', ''],
  ['a column that cannot be dropped', 'create index times on snapshots (ctime);'],
  ['steps that were noted but not taken', "insert into kysely_migration values ('2', '2024'), ('2.1', '2025'), ('2.2', '2026');"],
])('an older database is taken over: %s', async (_form, changes) => {
  const { db, databaseReadySet, listFiles } = await start((path) => {
    const old = new DatabaseSync(path)
    old.exec(oldTables + changes)
    old.close()
  })
  expect(databaseReadySet).toHaveBeenCalledExactlyOnceWith(true)
  // The stored size of 3 is lost: the old column is dropped, and `addSize` adds an empty one.
  expect(await db.selectFrom('snapshots').selectAll().execute()).toEqual([
    { domainedPath: 'mods/a.jar', ino: 7, mtime: 2.5, size: null, fileType: 'zip', sha1: 'aa' },
  ])
  const rows = await db.selectFrom('resources').select(['name', 'fabric', 'neoforge']).execute()
  expect(rows).toEqual([{ name: '[1]', fabric: { id: 'a' }, neoforge: null }])
  const icons = await db.selectFrom('icons').select('icon').orderBy('rowid').execute()
  expect(icons.map(({ icon }) => icon)).toEqual(['http://launcher/image/0123', 'https://host/image://x.png'])
  // A backup would mean that the migration failed and the rows came from a new database.
  expect((await listFiles()).filter((name) => name.endsWith('.bk'))).toEqual([])
})

test.each([
  // SQLite itself deletes the write-ahead log of a file that is no database, so only one file is left to be renamed.
  ['is found to be none', [], 1],
  ['was found damaged before', ['.damaged'], 3],
])('a database that %s is set aside, and nothing that belongs to it stays', async (_what, marks, count) => {
  const { db, databaseReadySet, listFiles } = await start(async (path) => {
    // The mark counts by its existence, not its content. With it, all three files are renamed
    // before SQLite can touch them.
    for (const suffix of ['', '-wal', '-shm', ...marks]) await writeFile(path + suffix, 'no database'.repeat(100))
    await mkdir(`${path}.lock`)
  })
  expect(databaseReadySet).toHaveBeenCalledExactlyOnceWith(true)
  expect(await db.selectFrom('resources').selectAll().execute()).toEqual([])
  // The suffix follows the ending, as in ".bk-wal", so `endsWith` would miss the files beside the
  // database.
  const damaged = (await listFiles()).filter((name) => name.includes('.bk'))
  expect(damaged).toHaveLength(count)
  expect(await listFiles()).not.toContain('resources.sqlite.lock')
})

test.runIf(canMoveOpenFiles)('damage that only some statements meet is set aside at the next start', async () => {
  const { appDataPath, db, databaseReadySet, quit, listFiles } = await start(async (path) => {
    const old = new DatabaseSync(path)
    // The 9999 rows make `uris` fill the end of the file. Overwriting the second half then spares
    // the table definitions and small tables at the start, so the migration succeeds and the
    // damage shows when `uris` is read.
    old.exec(`${oldTables}
      with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < 9999)
      insert into uris select 'aa', n from numbers`)
    old.close()
    const bytes = await readFile(path)
    await writeFile(path, bytes.fill(7, bytes.length / 2))
  })
  expect(databaseReadySet).toHaveBeenLastCalledWith(true)
  await expect(db.selectFrom('uris').selectAll().execute()).rejects.toThrow('malformed')
  expect(databaseReadySet).toHaveBeenLastCalledWith(false)
  // Quitting writes the damage mark, which the next start needs in order to replace the file.
  await quit()
  // The first round sets the file aside and removes the mark. The second proves that the new
  // database is kept, as there is still one backup.
  for (const _start of [1, 2]) {
    const next = await start(undefined, appDataPath)
    expect(await next.db.selectFrom('uris').selectAll().execute()).toEqual([])
    await next.quit()
    expect((await listFiles()).filter((name) => /^resources\.sqlite\.\d+\.bk$/.test(name))).toHaveLength(1)
  }
})

test('at the end, all lies in the file and nothing in its log', async () => {
  const { appDataPath, db, quit } = await start()
  await db.insertInto('uris').values({ sha1: 'a', uri: 'b' }).execute()
  await quit()
  const log = join(appDataPath, 'resources.sqlite-wal')
  expect(existsSync(log) && statSync(log).size).toBeFalsy()
})

// 2 ** 60 is beyond the safe integers but is a power of two, so converting it from a bigint loses
// nothing. The time keeps its fraction although its column is declared as integer, and "[1]" and
// "{}" must stay strings.
test('values come back as they were, however large they are', async () => {
  const { db } = await start()
  const snapshot = { domainedPath: '[1]', ino: 2 ** 60, mtime: 1700000000000.25, size: 2 ** 40, fileType: '{}', sha1: 'a' }
  await db.insertInto('snapshots').values(snapshot).execute()
  expect(
    await db
      .selectFrom('snapshots')
      .selectAll()
      .where('ino', '=', 2 ** 60)
      .execute(),
  ).toEqual([snapshot])
})

test('transactions of several callers do not mix', async () => {
  const { db, logger, quit } = await start()
  // The second insert of the same pair violates the unique constraint, so the first one has to be
  // rolled back too. All callers share one connection: if their statements mixed, that rollback
  // could take the rows of others with it.
  const add = (uri: string, isFailing = false) =>
    db.transaction().execute(async (transaction) => {
      await transaction.insertInto('uris').values({ sha1: 'a', uri }).execute()
      if (isFailing) await transaction.insertInto('uris').values({ sha1: 'a', uri }).execute()
    })
  await Promise.allSettled([add('1'), add('2', true), add('3')])
  expect((await db.selectFrom('uris').select('uri').execute()).map(({ uri }) => uri)).toEqual(['1', '3'])
  expect(logger.warn).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^insert into "uris".*\n\[a, 2\]$/), expect.any(String))
  // Comes after the check of the log, since this failure is logged as well. Closing the file
  // during a transaction must give its next statement the launcher's own exception instead of a
  // bare SQLite error.
  const late = db.transaction().execute(async (transaction) => {
    await quit()
    await transaction.selectFrom('uris').selectAll().execute()
  })
  await expect(late).rejects.toMatchObject({ exception: { type: 'sqlite3Exception' } })
})

test('what is found in files is stored together, and what cannot be stored costs itself alone', async () => {
  const { db, logger } = await start()
  const begin = vi.spyOn(db, 'transaction')
  const writeSoon = gatherWrites(db, logger)
  // The second "2" violates the unique constraint. SQLite undoes just that statement and
  // `gatherWrites` catches its error, so the transaction goes on and "3" is stored.
  for (const uri of ['1', '2', '2', '3']) writeSoon((transaction) => transaction.insertInto('uris').values({ sha1: 'a', uri }).execute())
  // Polls because the writes wait 100 ms for others before they run.
  await expect.poll(() => db.selectFrom('uris').select('uri').execute()).toEqual([{ uri: '1' }, { uri: '2' }, { uri: '3' }])
  expect(begin).toHaveBeenCalledOnce()
  expect(logger.error).toHaveBeenCalledOnce()
})
