/*
 * Runs the service on real SQLite files, while a fake `fetch` serves their packed copies and
 * digests from a map, with status 404 for whatever the map lacks. Before each test the map is
 * filled anew with an English and a German database. The names found show which database was
 * opened, and the recorded calls show what was downloaded.
 */
import { createHash } from 'node:crypto'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { DatabaseSync } from '@photostructure/sqlite'
import { beforeEach, expect, test, vi } from 'vitest'
import { canMoveOpenFiles } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kGFW } from '../../network/GFW.ts'
import { ProjectMappingService } from './ProjectMappingService.ts'

/**
 * The mock below is moved above the imports, so the object that it reads has to be hoisted too.
 */
const addresses = vi.hoisted(() => ({ FILE_STORAGE: 'https://files.example', FILE_STORAGE_MIRRORS: ['https://mirror.example'] }))
vi.mock('../../network/services.ts', async (load) => {
  const { FILE_STORAGE: _, FILE_STORAGE_MIRRORS: __, ...others } = await load<Record<string, unknown>>()
  return {
    ...others,
    // A getter, as the tests change the address after the service's module has been loaded.
    get FILE_STORAGE() {
      return addresses.FILE_STORAGE
    },
    FILE_STORAGE_MIRRORS: addresses.FILE_STORAGE_MIRRORS,
  }
})

const folder = createTestFolder()
function createDatabase(name: string): Buffer {
  const file = join(folder, `${name}.sqlite`)
  const rows = `('${name} lamp', 'A light', 'AABB', '12'), ('Torch', 'Burns 100%', '', '13')`
  const database = new DatabaseSync(file)
  database.exec(`create table project (name, description, modrinthId text, curseforgeId text); insert into project values ${rows}`)
  database.close()
  return readFileSync(file)
}
const german = createDatabase('Deutsche')
const english = createDatabase('English')

let files: Map<string, Buffer | string>
/**
 * The digest is that of the unpacked database, as the updater checks it after unpacking.
 */
const offer = (address: string, content: Buffer) =>
  files.set(`${address}.gz`, gzipSync(content)).set(`${address}.sha256`, createHash('sha256').update(content).digest('hex'))
const send = vi.fn(async (url: string) => new Response(files.get(url) as never, { status: files.has(url) ? 200 : 404 }))

beforeEach(() => {
  files = new Map()
  offer('https://files.example/project-mapping/en.sqlite', english)
  offer('https://files.example/project-mapping/de-de.sqlite', german)
  addresses.FILE_STORAGE = 'https://files.example'
  send.mockClear()
})

function start(locale: string, inside = false, appDataPath = createTestFolder()) {
  const { app } = createTestApp()
  Object.assign(app, { appDataPath, fetch: send })
  app.registry.register(kGFW, { inside } as never)
  const settings = { locale }
  return { service: new ProjectMappingService(app, settings as never), settings, appDataPath }
}

test('projects are found by their names in the language of the moment, which is fetched once', async () => {
  const { service, settings, appDataPath } = start('de-DE')
  const found = { name: 'Deutsche lamp', description: 'A light', modrinthId: 'AABB', curseforgeId: '12' }
  expect(await Promise.all([service.lookupByKeyword('LAMP'), service.lookupBatch(['AABB'], [13])])).toMatchObject([[found], [found, { name: 'Torch' }]])
  expect([await service.lookupByModrinth('AABB'), await service.lookupByCurseforge(12), await service.lookupByModrinth('?')]).toEqual([found, found, undefined])
  // One digest and one packed file: the two lookups started together share a single update, and a
  // successful check is not repeated for the same language.
  expect(send).toHaveBeenCalledTimes(2)

  // There is no database for this language, so the English one is used.
  settings.locale = 'tlh'
  expect(await service.lookupByKeyword('lamp')).toMatchObject([{ name: 'English lamp' }])
  // A second service on the same folder finds the German file there. Its checksum equals the
  // served digest, so only the digest is fetched.
  const next = start('de-DE', false, appDataPath)
  send.mockClear()
  expect(await next.service.lookupBatch([], [12])).toHaveLength(1)
  expect(send.mock.calls).toEqual([['https://files.example/project-mapping/de-de.sqlite.sha256']])
})

test('mirrors within China go first, and what is damaged there counts for nothing', async () => {
  // This unpacks without an error but has another digest, so the updater goes on to the main
  // storage.
  files.set('https://mirror.example/Services/TARQ/project-mapping/de-de.sqlite.gz', gzipSync('not it'))
  const { service } = start('de-DE', true)
  expect(await service.lookupByKeyword('lamp')).toMatchObject([{ name: 'Deutsche lamp' }])
  expect(send.mock.calls.map(([url]) => new URL(url).host)).toEqual(['files.example', 'mirror.example', 'files.example'])
})

test.each([
  ['without a network', () => send.mockRejectedValueOnce(new Error('offline'))],
  ['while the download answers with an error', () => files.delete('https://files.example/project-mapping/en.sqlite.gz')],
])('%s the file that is there serves, and a newer one is asked for later', async (_when, disturb) => {
  const { service, appDataPath } = start('')
  disturb()
  // With no file to open, nothing is remembered, so the next lookup tries the update again at
  // once.
  expect(await service.lookupByKeyword('lamp')).toEqual([])
  const file = join(appDataPath, 'project-mapping-en.sqlite')
  // German content under the English name shows that the local file was opened, not a download.
  writeFileSync(file, german)
  disturb()
  expect(await service.lookupByKeyword('lamp')).toMatchObject([{ name: 'Deutsche lamp' }])
  offer('https://files.example/project-mapping/en.sqlite', english)
  // Six minutes exceed the retry delay of five, so the update is tried again.
  vi.useFakeTimers({ now: Date.now() + 6 * 60_000, toFake: ['Date'] })
  // Where an open file cannot be replaced, the update fails again and the German database stays in
  // use.
  expect(await service.lookupByKeyword('lamp')).toMatchObject([{ name: canMoveOpenFiles ? 'English lamp' : 'Deutsche lamp' }])
  vi.useRealTimers()
})

test('without an address nobody is asked', async () => {
  addresses.FILE_STORAGE = ''
  expect(await start('de').service.lookupBatch(['AABB'], [12])).toEqual([])
  expect(send).not.toHaveBeenCalled()
})
