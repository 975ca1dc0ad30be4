/*
 * Runs `useSharedState` and `useService` against a real service and state manager in one process,
 * joined by a test connection instead of a window. `start` builds both ends and returns the page's
 * handle beside the service. The tests then hold back, fail or release requests through gates, or
 * change the list, and let messages pass with `settle` before they look at the page's copy.
 */
import { computed, effectScope, nextTick, ref, watch } from 'vue'
import { expect, test, vi } from 'vitest'
import { createServiceChannels } from '#bridge/client/createServiceChannels'
import type { LauncherApp } from '#runtime/core/LauncherApp'
import { AbstractService } from '#runtime/core/services/AbstractService'
import { ExposeServiceKey } from '#runtime/core/services/ExposeServiceKey'
import { pluginServicesHandler } from '#runtime/core/services/pluginServicesHandler'
import { ServiceStateManager } from '#runtime/core/state/ServiceStateManager'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { JavaState } from '#shared/state/JavaState'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { createTestApp } from '#tests/support/createTestApp'
import { useService } from './useService.ts'
import { useSharedState } from './useSharedState.ts'

vi.spyOn(console, 'log').mockReturnValue()
/**
 * The code under test names `window` and `document` as globals, so both stubs are event targets on
 * which its focus listeners can register. `start` fills in `serviceChannels`.
 */
const window = Object.assign(new EventTarget(), { serviceChannels: undefined as unknown })
vi.stubGlobal('window', window)
vi.stubGlobal('document', new EventTarget())

class JavaLists extends AbstractService {
  /** Signals that delay `watch`, by the name of the list that it returns. */
  readonly gates = new Map<string, PromiseSignal<void>>()
  /**
   * The list is registered with this mock itself, so a `mockReturnValue` set afterwards still
   * affects its next refresh.
   */
  readonly scan = vi.fn(async () => {})

  constructor(
    app: LauncherApp,
    readonly states: ServiceStateManager,
  ) {
    super(app)
  }

  /**
   * The gate is awaited before anything is registered, so a rejected one leaves no list behind and
   * a later call can succeed. A name without a gate passes straight on.
   */
  async watch(name: string) {
    await this.gates.get(name)?.promise
    return this.states.registerOrGet(name, async ({ defineAsyncOperation }) => {
      const list = new JavaState()
      list.all = [{ path: name } as JavaRecord]
      return [list, () => {}, defineAsyncOperation(this.scan)]
    })
  }
}
ExposeServiceKey('JavaLists')(JavaLists)

/**
 * A call and its answer take several turns of the event loop, so one `await` would not be enough.
 */
const settle = async () => {
  for (let turn = 0; turn < 12; turn++) await new Promise((resolve) => setImmediate(resolve))
}

/**
 * The channels have to be in place before `useService` opens one. Each call makes a new service,
 * so gates and counted scans do not carry over from one test to the next.
 */
async function start(name: string) {
  const { app, openWindow } = createTestApp()
  pluginServicesHandler([JavaLists])(app, undefined as never)
  const service = new JavaLists(app, await app.registry.getOrCreate(ServiceStateManager))
  app.registry.register(JavaLists, service)
  window.serviceChannels = createServiceChannels(openWindow().connection)

  const selected = ref(name)
  const { watch: open } = useService<any, any>('JavaLists')
  // The scope stands in for a component's setup. An empty `selected` yields a falsy result, hence
  // no state, and reading it before any `await` makes a new selection start another run.
  const handle = effectScope().run(() => useSharedState<JavaState>(async () => selected.value && open(selected.value), JavaState))!
  const paths = computed(() => handle.state.value?.all.map(({ path }) => path))
  return { service, selected, handle, paths }
}

test("a page's change shows once the main process has made it, down to the members of its records", async () => {
  const { handle, paths } = await start('a')
  expect(handle.isValidating.value).toBe(true)
  await settle()
  const versions: string[] = []
  watch(
    () => handle.state.value!.all[0].version,
    (version) => versions.push(version),
  )

  // The call on the copy only sends the mutation, so `version` is still undefined on the next
  // line. Once it comes back, the known path 'a' is updated in place and the unknown 'b' is
  // appended.
  handle.state.value!.javaUpdate({ path: 'a', version: '17' } as JavaRecord)
  expect(handle.state.value!.all[0].version).toBe(undefined)
  handle.state.value!.javaUpdate({ path: 'b' } as JavaRecord)
  await settle()
  expect([versions, paths.value, handle.isValidating.value]).toEqual([['17'], ['a', 'b'], false])
})

test('what an older run brings, good or bad, never reaches the page', async () => {
  const { service, selected, handle, paths } = await start('')
  await settle()
  expect([handle.state.value, handle.error.value, handle.isValidating.value]).toEqual([undefined, undefined, false])

  // Settling after each selection lets that request reach its gate before the next selection makes
  // it outdated. In the end all three are waiting, and only 'new' counts.
  for (const name of ['slow', 'broken', 'new']) {
    service.gates.set(name, createPromiseSignal())
    selected.value = name
    await settle()
  }
  service.gates.get('broken')!.reject(new Error('gone'))
  service.gates.get('slow')!.resolve()
  await settle()
  // Both older runs are over, yet validation still shows as running: an aborted run must not touch
  // the flag, since it now belongs to 'new'.
  expect([handle.state.value, handle.error.value, handle.isValidating.value]).toEqual([undefined, undefined, true])

  service.gates.get('new')!.resolve()
  await settle()
  expect([paths.value, handle.isValidating.value]).toEqual([['new'], false])
})

test('a window that gets the focus looks again, at a list or for one that had failed, but never twice at once', async () => {
  const { service, handle, paths } = await start('a')
  // The request sent by `start` has not reached the service yet, so this gate still holds it.
  service.gates.set('a', createPromiseSignal())
  await settle()
  service.gates.get('a')!.reject(new Error('gone'))
  await settle()
  expect(handle.error.value).toMatchObject({ message: 'gone', serviceName: 'JavaLists' })

  service.gates.clear()
  // After a failure there is no state to refresh, so the focus requests it again.
  window.dispatchEvent(new Event('focus'))
  await settle()
  expect([paths.value, handle.error.value]).toEqual([['a'], undefined])

  const scan = createPromiseSignal()
  service.scan.mockReturnValue(scan.promise)
  // Now there is a state, so the focus runs `scan`, and the pending promise keeps it running. The
  // second focus finds validation under way and returns, which leaves one call.
  window.dispatchEvent(new Event('focus'))
  await settle()
  expect(handle.isValidating.value).toBe(true)
  window.dispatchEvent(new Event('focus'))
  await settle()
  expect(service.scan).toHaveBeenCalledTimes(1)
  scan.resolve()
  await settle()
  await nextTick()
  expect(handle.isValidating.value).toBe(false)
})

test('what a page follows in a folder ends with the folder, and what is there afterwards takes its place', async () => {
  const { service, selected, handle, paths } = await start('list:///a')
  await settle()
  const first = handle.state.value!
  // The extra record marks this copy. A newly registered list has one record, so when 'b' is gone
  // the page follows a new list, not the old one.
  first.javaUpdate({ path: 'b' } as JavaRecord)
  await settle()
  expect(paths.value).toEqual(['list:///a', 'b'])

  await service.states.runUnwatched('/a', async () => {})
  await settle()
  expect(paths.value).toEqual(['list:///a'])

  const ask = vi.spyOn(service.states, 'registerOrGet')
  // The selection is cleared while the folder's lists are being ended. The old run is then
  // aborted, so its end must not lead to another request, and the spy sees no calls.
  await service.states.runUnwatched('/a', async () => void (selected.value = ''))
  await settle()
  expect([handle.state.value, ask.mock.calls]).toEqual([undefined, []])
})
