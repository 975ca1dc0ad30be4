import { createApp, effectScope, nextTick, shallowRef } from 'vue'
import { expect, test } from 'vitest'
import { Settings } from '#shared/state/Settings'
import { useSettings } from './useSettings.ts'
import { kSettings } from './useSettingsState.ts'

type View = ReturnType<typeof useSettings>

test.each<[string, string, (view: View) => unknown, Partial<Settings>]>([
  ['nothing', 'http://proxy:80', () => {}, { httpProxy: 'http://proxy:80', maxSockets: 16 }],
  ['nothing of a proxy that the fields cannot show', 'proxy.example', () => {}, { httpProxy: 'proxy.example' }],
  ['the port', 'http://proxy:80', (view) => (view.proxy.port = '8080'), { httpProxy: 'http://proxy:8080' }],
  ['the proxy away', 'http://proxy:80', (view) => (view.proxy.host = view.proxy.port = ''), { httpProxy: '' }],
  ['the host to a whole address', '', (view) => (view.proxy.host = 'http://proxy.example:3128/'), { httpProxy: 'http://proxy.example:3128' }],
  ['the port of a proxy with a password', 'http://me:pw@proxy:80', (view) => (view.proxy.port = '81'), { httpProxy: 'http://me:pw@proxy:81' }],
  ['the host to an address with any password', '', (view) => (view.proxy.host = 'me:a/b?c#d@e@proxy:81'), { httpProxy: 'http://me:a%2Fb%3Fc%23d@e@proxy:81' }],
  ['the port to none', 'http://proxy:80', (view) => (view.proxy.port = 'abc'), { httpProxy: 'http://proxy:80' }],
  ['the host to none', 'http://proxy:80', (view) => (view.proxy.host = 'http://http://proxy'), { httpProxy: 'http://proxy:80' }],
  ['the number of connections', '', (view) => (view.maxSockets.value = '8'), { maxSockets: 8 }],
  ['a number away', '', (view) => (view.maxSockets.value = ''), { maxSockets: 16 }],
])('leaving the page after the user changed %s writes just that', async (_, httpProxy, edit, expected) => {
  const settings = Object.assign(new Settings(), { httpProxy, maxSockets: 16 })
  const state = shallowRef<Settings>()
  const app = createApp({}).provide(kSettings, { state } as never)
  const page = effectScope()
  const view = page.run(() => app.runWithContext(useSettings))!
  state.value = settings
  await nextTick()
  edit(view)
  page.stop()
  expect(settings).toMatchObject(expected)
})
