/*
 * Opens a real database in a temporary folder, brings its tables up to date, and joins it with the
 * real functions for hashing and parsing. Parsed images go to a storage next to the database, so
 * passing the same `data` folder again continues with the same index.
 */
import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { ImageStorage } from '#runtime/core/media/ImageStorage'
import { createDatabase, createFileDialect } from '#runtime/resources/database/createDatabase'
import { migrate } from '#runtime/resources/database/migrations'
import type { ResourceTables } from '#runtime/resources/database/ResourceDatabase'
import { hashAndFiletypeResource, hashResource } from '#runtime/resources/hashResource'
import { parseResource } from '#runtime/resources/parsers/parseResource'
import type { ResourceParseRequest } from '#runtime/resources/parsers/ResourceTypeParser'
import type { ResourceContext } from '#runtime/resources/ResourceContext'
import { createTestFolder } from './folders.ts'

/**
 * Creates the launcher's index of mods, packs and worlds for tests. It parses files in this thread, and its functions are mocks,
 * so that tests can count their calls.
 */
export async function createResourceContext(root = createTestFolder(), data = createTestFolder()) {
  const logger = { log: vi.fn(), warn: vi.fn(), error: vi.fn() }
  const db = createDatabase<ResourceTables>(await createFileDialect(join(data, 'resources.sqlite')), logger)
  await migrate(db, logger)
  // `onTestFinished` works only while a test is running, so the context must be created inside a
  // test and not in a hook for the whole file.
  onTestFinished(() => db.destroy())
  const images = new ImageStorage(join(data, 'images'))
  return {
    db,
    // Returns before the write has finished. A failed write reaches `logger.error` instead of the
    // caller, so tests have to look there for it.
    writeSoon: (write) => void write(db).catch(logger.error),
    hash: vi.fn(async (path: string) => hashResource(path)),
    hashAndFileType: vi.fn(hashAndFiletypeResource),
    parse: vi.fn((request: ResourceParseRequest) => parseResource(request, images)),
    logger,
    root,
    eventBus: new EventEmitter(),
    contentsReadAgain: new Set<string>(),
  } satisfies ResourceContext
}
