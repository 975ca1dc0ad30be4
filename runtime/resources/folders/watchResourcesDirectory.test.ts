import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createFabricMod } from '#tests/support/createArchive'
import { createResourceContext } from '#tests/support/createResourceContext'
import { ResourceManager } from '../ResourceManager.ts'

async function watchMods(context: Awaited<ReturnType<typeof createResourceContext>>, domain: 'mods' | 'resourcepacks' = 'mods') {
  const folder = join(context.root, domain)
  await mkdir(folder, { recursive: true })
  const watcher = new ResourceManager(context).watch(folder, domain, (job) => job())
  onTestFinished(() => watcher.dispose())
  await watcher.ready
  const show = () => Object.fromEntries(watcher.state.files.map(({ fileName, metadata }) => [fileName, (metadata.fabric as any)?.id]).sort())
  return { folder, watcher, show }
}

test('what happens in a folder shows, and is read only once', async () => {
  const context = await createResourceContext()
  const { folder, watcher, show } = await watchMods(context)
  expect(watcher.state.files).toEqual([])

  for (const id of ['a', 'b', 'c']) await writeFile(join(folder, `${id}.jar`), await createFabricMod(id))
  await writeFile(join(folder, 'notes.txt'), '')
  await expect.poll(show).toEqual({ 'a.jar': 'a', 'b.jar': 'b', 'c.jar': 'c' })

  await rename(join(folder, 'a.jar'), join(folder, 'a.jar.disabled'))
  await writeFile(join(folder, '.d.jar'), await createFabricMod('d'))
  await rename(join(folder, '.d.jar'), join(folder, 'b.jar'))
  await rm(join(folder, 'c.jar'))
  await expect.poll(show).toEqual({ 'a.jar.disabled': 'a', 'b.jar': 'd' })
  expect(context.hashAndFileType).toHaveBeenCalledTimes(4)

  await watcher.dispose()
  const next = await watchMods(context)
  expect(next.show()).toEqual({ 'a.jar.disabled': 'a', 'b.jar': 'd' })
  expect(context.hashAndFileType).toHaveBeenCalledTimes(4)
  expect(context.logger.error).not.toHaveBeenCalled()
})
