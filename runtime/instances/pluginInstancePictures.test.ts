import { text } from 'node:stream/consumers'
import type { Readable } from 'node:stream'
import { expect, test } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { ImageStorage } from '../core/media/ImageStorage.ts'
import { LauncherProtocolHandler } from '../core/protocol/LauncherProtocolHandler.ts'
import { InstanceService } from './InstanceService.ts'
import { pluginInstancePictures } from './pluginInstancePictures.ts'

test('the picture of a game is there without a network, once it has been seen', async () => {
  const { app } = createTestApp()
  const protocol = new LauncherProtocolHandler()
  Object.assign(app, { protocol })
  const icon = 'https://market.test/100%25 new.svg'
  app.registry.register(InstanceService, { state: { instances: [{ icon }] } } as never).register(ImageStorage, new ImageStorage(createTestFolder()))
  await pluginInstancePictures(app)
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>'
  const show = async (page: string | undefined) => {
    app.fetch = (async () => (page ? new Response(page) : Promise.reject(new Error('There is no network')))) as unknown as typeof fetch
    const { status, body } = await protocol.handle({ url: icon })
    return [status, await text(body as Readable)]
  }
  await expect(show('<html>Sign in</html>')).rejects.toThrow('no picture')
  expect(await show(drawing)).toEqual([200, drawing])
  expect(await show(undefined)).toEqual([200, drawing])
  expect((await protocol.handle({ url: 'https://market.test/other.svg' })).status).toBe(404)
})
