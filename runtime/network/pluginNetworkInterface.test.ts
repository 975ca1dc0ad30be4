import { EventEmitter } from 'node:events'
import { request } from 'undici'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { Settings } from '#shared/state/Settings'
import { createTestApp } from '#tests/support/createTestApp'
import { World } from '#tests/world/World'
import { kSettings } from '../core/registry/keys.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { kDownloadOptions, kNetworkInterface } from './keys.ts'
import { pluginNetworkInterface } from './pluginNetworkInterface.ts'

let world: World
beforeAll(async () => {
  world = await World.start()
  world.offer('http://files.test/', 'through the proxy')
})
afterAll(() => world.close())
afterEach(() => vi.restoreAllMocks())

test('downloads follow the settings of the network while the program runs', async () => {
  const { app, logger, disposers } = createTestApp()
  const settings = new ServiceStateManager(app).registerStatic(new Settings(), 'settings')
  app.registry.register(kSettings, settings)
  const system = { address: world.proxy, exceptions: ['*.school.test'] }
  const host = Object.assign(new EventEmitter(), { getProxy: async () => ({ ...system }) })
  await pluginNetworkInterface(Object.assign(app, { userAgent: 'launcher', host: host as never }))
  const { dispatcher, rangePolicy } = await app.registry.get(kDownloadOptions)
  const network = await app.registry.get(kNetworkInterface)

  const parts = [8, 40, 0].map((limit) => {
    settings.maxSocketsSet(limit)
    return rangePolicy!.getConcurrency()
  })
  expect(parts).toEqual([4, 10, 16])

  const get = async (url = 'http://files.test') => {
    await network.destroyPool(url)
    return request(url, { dispatcher }).then(
      ({ body }) => body.text(),
      (error) => error.code,
    )
  }
  expect(await get()).toBe('through the proxy')
  expect(network.getDownloadAgentStatus()).toMatchObject({ 'http://files.test': { connected: 1, running: 0 } })
  settings.maxSocketsSet(1)
  world.disturb(/slow/, { delay: Infinity })
  request('http://files.test/slow', { dispatcher }).catch(() => {})
  expect(await (await app.fetch('http://files.test/', { signal: AbortSignal.timeout(5000) })).text()).toBe('through the proxy')
  for (const host of ['files.school.test', '127.0.0.1:1']) expect(await get(`http://${host}`)).toMatch(/ENOTFOUND|EAI_AGAIN|ECONNREFUSED/)

  settings.httpProxyEnabledSet(true)
  expect(await get()).toBe('through the proxy')
  settings.httpProxySet('me:secret@proxy:80')
  expect(await get()).toBe('through the proxy')
  expect(logger.warn).toHaveBeenCalledWith("Fail to set url as it's not a valid url ***@proxy:80")
  settings.httpProxySet('http://127.0.0.1:1')
  expect(await get()).toBe('UND_ERR_PRX_CONN')
  settings.httpProxyEnabledSet(false)
  expect(await get()).toBe('through the proxy')

  system.address = ''
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 60_000)
  await network.destroyPool('http://files.test')
  await expect(app.fetch('http://files.test')).rejects.toMatchObject({ exception: { code: 'NAME_NOT_RESOLVED' } })
  for (const dispose of disposers) await dispose()
})
