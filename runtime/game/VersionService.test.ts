/*
 * Runs VersionService on a temporary game folder whose version files the test writes itself. It
 * resolves a local version through two resolvers, then reads a server profile, and last asks for
 * versions that lack their client file. The last steps rely on the folder that the server step has
 * left behind.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { kGameDataPath } from '../registry/keys.ts'
import { VersionService } from './VersionService.ts'

test('versions are read for a launch, and every resolver sees them', async () => {
  const root = await mkdtemp(join(tmpdir(), 'version-service-'))
  onTestFinished(() => rm(root, { recursive: true }))
  const { app, logger } = createTestApp()
  app.registry.register(kGameDataPath, (...parts) => join(root, ...parts))
  const service = await app.registry.getOrCreate(VersionService)
  const write = async (id: string, file: string, content: object) => {
    await mkdir(join(root, 'versions', id), { recursive: true })
    await writeFile(join(root, 'versions', id, file), JSON.stringify(content))
  }

  await write('game', 'game.json', { id: 'game', mainClass: 'Main' })
  // The first resolver always fails. Its error must be logged once and must not keep the second
  // one from changing the main class.
  service.registerResolver(() => Promise.reject(new Error('no luck')))
  service.registerResolver((version) => void (version.mainClass = 'Other'))
  const version = await service.resolveLocalVersion('game')
  expect(version.mainClass).toBe('Other')
  expect(Object.isFrozen(version)).toBe(true)
  expect(logger.error).toHaveBeenCalledOnce()

  // No 1.20.1 exists on disk: a server profile is read without its parent, and "a:b:1" alone
  // yields the library's path.
  await write('loader', 'server.json', { id: 'loader', inheritsFrom: '1.20.1', libraries: [{ name: 'a:b:1' }] })
  expect(await service.resolveServerVersion('loader')).toMatchObject({
    minecraftVersion: '1.20.1',
    libraries: [{ path: 'a/b/1/b-1.jar' }],
    arguments: { jvm: [], game: [] },
  })
  // The folder of the version holds only server.json, so the error lists just that file.
  const missing = { name: 'MissingVersionJson', files: ['server.json'] }
  await expect(service.resolveLocalVersion('loader')).rejects.toMatchObject(missing)
  await expect(service.resolveLocalVersion('../loader')).rejects.toMatchObject({ name: 'MissingVersionJson', files: [] })
})
