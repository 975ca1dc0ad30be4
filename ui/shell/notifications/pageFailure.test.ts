import { createApp } from 'vue'
import { expect, test, vi } from 'vitest'
import { pageFailure, reportFailures } from './pageFailure.ts'

test('a page is loaded anew once after broken code, then shows the error; other failures go to their handlers', async () => {
  const storage = new Map<string, string>()
  const reload = vi.fn()
  vi.stubGlobal('sessionStorage', { getItem: (key: string) => storage.get(key), setItem: (key: string, value: string) => storage.set(key, value) })
  vi.stubGlobal('location', { reload })
  vi.spyOn(console, 'error').mockReturnValue()
  const unhandled: unknown[] = []
  const listeners = process.rawListeners('unhandledRejection')
  process.removeAllListeners('unhandledRejection').on('unhandledRejection', (reason) => unhandled.push(reason))

  const app = createApp({})
  reportFailures(app)
  const fail = (error: unknown) => app.config.errorHandler!(error, null, '')
  const offline = new TypeError('Failed to fetch')
  const refusal = { name: 'LaunchException', exception: {} }
  fail(offline)
  fail(refusal)
  await new Promise((resolve) => setImmediate(resolve))
  process.removeAllListeners('unhandledRejection')
  for (const listener of listeners) process.on('unhandledRejection', listener as () => void)
  expect([unhandled, reload.mock.calls.length]).toEqual([[offline, refusal], 0])

  const broken = new TypeError("Cannot read properties of undefined (reading 'name')")
  fail(broken)
  await vi.waitFor(() => expect([reload.mock.calls.length, pageFailure.value]).toEqual([1, undefined]))
  fail(broken)
  expect([reload.mock.calls.length, pageFailure.value]).toEqual([1, broken])
})
