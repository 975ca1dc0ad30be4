// @vitest-environment happy-dom
import { createApp, nextTick, ref, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { kInstanceFiles } from '../../instance/useInstanceFiles.ts'
import { kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { kInstance } from '../../shell/models/useInstance.ts'
import { kNotificationQueue, type Notification } from '../../shell/notifications/useNotifier.ts'
import { useMissingFilesNotice } from './useMissingFilesNotice.ts'

const project = { links: { websiteUrl: 'https://www.curseforge.com/minecraft/mc-mods/lamp' } }
// Joins the key and its values, so the expected texts show which values a message got.
vi.mock('vue-i18n', () => ({ useI18n: () => ({ t: (key: string, values = {}) => [key, ...Object.values(values)].join(' ') }) }))
vi.mock('../../shell/services/useService.ts', () => ({ useService: () => ({}) }))
// Every cached request resolves with the same project; the rest of the module stays real.
vi.mock('../../shell/cache/fetchCache.ts', async (load) => ({ ...(await load<object>()), getCached: async () => project }))

test('a file of a modpack that CurseForge keeps from other programs leads to its page, and no other does', async () => {
  const unresolvedFiles = shallowRef<object[]>([])
  const queue: Notification[] = []
  const app = createApp({})
  app.provide(kInstance, { name: ref('Sky') } as never)
  app.provide(kInstanceFiles, { unresolvedFiles, instanceInstallStatus: ref({ instance: '/sky' }) } as never)
  app.provide(kFetchCacheConfig, {} as never)
  app.provide(kNotificationQueue, queue)
  // The notice injects what it needs, so it has to run in the context of an app, after everything
  // is provided.
  app.runWithContext(useMissingFilesNotice)

  // Without a `curseforge` reference there is no page to open, so ignoring is the only operation.
  const gone = { path: 'mods/gone.jar', hashes: {} }
  unresolvedFiles.value = [gone]
  await nextTick()
  expect(queue.at(-1)).toMatchObject({ body: 'mods/gone.jar', operations: [{ text: 'instanceInstallSkip.ignore' }] })

  // Assigns a new array, because a `shallowRef` does not notice changes within the old one.
  unresolvedFiles.value = [gone, { path: 'mods/lamp.jar', hashes: {}, curseforge: { projectId: 1, fileId: 2 } }]
  await nextTick()
  // Both files are listed, but only `lamp.jar` is named as one to add by hand.
  expect(queue.at(-1)!.body).toBe('mods/gone.jar\nmods/lamp.jar\ninstanceInstallSkip.byHand lamp.jar homeTabs.mods')
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  // The project arrives asynchronously, so the button is pressed again until the address is that
  // of the file's page.
  await vi.waitFor(() => {
    queue.at(-1)!.operations![0]!.handler()
    expect(open).toHaveBeenLastCalledWith(`${project.links.websiteUrl}/files/2`, 'browser')
  })
})
