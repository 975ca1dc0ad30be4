import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { DatabaseSync } from '@photostructure/sqlite'
import { Agent } from 'undici'
import { expect, test, vi } from 'vitest'
import { createResourceContext } from '#tests/support/createResourceContext'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import type { DownloadTask } from '../../network/download/DownloadTask.ts'
import { kResourceContext } from '../ResourceContext.ts'
import { ModMetadataService } from './ModMetadataService.ts'

const addresses = vi.hoisted(() => ({ storage: '' }))
vi.mock('../../network/services.ts', async (load) => ({
  ...(await load<object>()),
  get FILE_STORAGE() {
    return addresses.storage
  },
}))

async function start(appDataPath = createTestFolder()) {
  const { app } = createTestApp()
  const send = vi.fn()
  Object.assign(app, { appDataPath, fetch: send })
  const context = await createResourceContext()
  app.registry.register(kResourceContext, context)
  const submit = vi.fn(async (_task: DownloadTask) => {})
  return { service: new ModMetadataService(app, submit as never, { dispatcher: new Agent() }), path: join(appDataPath, 'db.sqlite'), send, submit, context }
}

function createKnownMods(path: string) {
  const database = new DatabaseSync(path)
  database.exec(`
    create table file (sha1, name, domain); create table forge_mod (sha1, id, version); create table fabric_mod (sha1, id, version);
    create table modrinth_version (sha1, project, version); create table curseforge_file (sha1, project, file);
    create table project_mapping (curseforge_project, modrinth_project);
    insert into file values ('a', 'a.jar', 'mods'), ('b', 'b.jar', 'mods'); insert into fabric_mod values ('a', 'x', '1'), ('a', 'y', '2');
    insert into modrinth_version values ('a', 'p', 'v'); insert into curseforge_file values ('a', 1, 2);
    insert into project_mapping values (1, 'p'), (3, 'q')`)
  database.close()
}

test('files that are known get the names that the markets have for them', async () => {
  const { service, path, send, context } = await start()
  await expect(service.getMetadataFromSha1('a')).rejects.toMatchObject({ name: 'ModDatabaseMissingError' })
  createKnownMods(path)
  expect(await service.getMetadataFromSha1s(['a', 'b', 'c'])).toEqual([
    { sha1: 'a', name: 'a.jar', domain: 'mods', fabric: { id: 'x', version: '1' }, modrinth: { id: 'p', version: 'v' }, curseforge: { id: 1, file: 2 } },
    { sha1: 'b', name: 'b.jar', domain: 'mods' },
  ])
  expect(await service.lookupMapping({ curseforge: [1, 2], modrinth: ['q'] })).toEqual({ curseforge: { 1: 'p' }, modrinth: { q: 3 } })
  expect([await service.lookupModrinthId(3), await service.lookupCurseforgeId('p'), await service.lookupModrinthId(9)]).toEqual(['q', 1, undefined])

  const told = vi.fn()
  context.eventBus.on('resourceUpdate', told)
  const resources = [
    { hash: 'a', metadata: { curseforge: { projectId: 7, fileId: 8 } } },
    { hash: 'b', metadata: {} },
  ] as never
  const modrinth = { projectId: 'p', versionId: 'v' }
  expect(await service.decorateResources(resources)).toMatchObject([{ metadata: { curseforge: { projectId: 7 }, modrinth } }, {}])
  await service.decorateResources(resources)
  expect(told).toHaveBeenCalledExactlyOnceWith([{ hash: 'a', metadata: { modrinth } }])
  expect(send).not.toHaveBeenCalled()
})

test('the database is downloaded when another one is published', async () => {
  addresses.storage = 'https://files'
  const { service, path, send, submit } = await start()
  createKnownMods(path)
  send.mockResolvedValueOnce(new Response('Not found', { status: 404 })).mockResolvedValueOnce(new Response('<html>'))
  for (const _page of [404, 200]) await expect(service.lookupModrinthId(1)).rejects.toMatchObject({ name: 'ModDatabaseDigestError' })

  const hash = createHash('sha1')
    .update(await readFile(path))
    .digest('hex')
  send.mockResolvedValueOnce(new Response('0'.repeat(40)))
  expect(await Promise.all([service.lookupModrinthId(1), service.lookupModrinthId(3)])).toEqual(['p', 'q'])
  const options = { url: 'https://files/releases/db.sqlite', destination: path, validator: { checksum: { algorithm: 'sha1', hash: '0'.repeat(40) } } }
  expect(submit.mock.calls).toEqual([[expect.objectContaining({ options: expect.objectContaining(options) })]])

  const next = await start(join(path, '..'))
  next.send.mockResolvedValueOnce(new Response(`${hash}\n`))
  expect(await next.service.lookupModrinthId(1)).toBe('p')
  expect(next.submit).not.toHaveBeenCalled()
})
