/*
 * Checks shared states end to end: a real service and `ServiceStateManager` on the runtime side,
 * and page-side channels connected to them through simulated windows. A test calls `start`, opens
 * windows, requests a state by a service call and passes the copy to `replay`, which makes it
 * follow the pushed mutations. Mutations, pushes and releases cross asynchronously, so `settle`
 * has to run before the two sides are compared. Tests share no app or service, but the garbage
 * collector hook and the silenced console apply to the whole module.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, test, vi } from 'vitest'
import { createServiceChannels } from '#bridge/client/createServiceChannels'
import { createTemplate, type Instance } from '#shared/instances/Instance'
import { InstanceState } from '#shared/state/InstanceState'
import { ResourceState } from '#shared/state/ResourceState'
import { ServerInfoState } from '#shared/state/ServerInfoState'
import type { SharedState, StateClass } from '#shared/state/StateClass'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { createTestApp, type TestWindow } from '#tests/support/createTestApp'
import type { LauncherApp } from '../LauncherApp.ts'
import { Inject } from '../registry/Inject.ts'
import { LauncherAppKey } from '../registry/keys.ts'
import { AbstractService } from '../services/AbstractService.ts'
import { ExposeServiceKey } from '../services/ExposeServiceKey.ts'
import { pluginServicesHandler } from '../services/pluginServicesHandler.ts'
import { ServiceStateManager } from './ServiceStateManager.ts'

// The flag has to be set before the new context is created, because a context gets its `gc` global
// only at creation.
setFlagsFromString('--expose_gc')
const collectGarbage: () => void = runInNewContext('gc')
vi.spyOn(console, 'log').mockReturnValue()

/**
 * Has one method for each way in which a service can answer with a state: static, created on
 * request, delayed, of a type that pages don't know, and not registered at all.
 */
@ExposeServiceKey('StateService')
class StateService extends AbstractService {
  readonly instances: SharedState<InstanceState>
  readonly disposeMods = vi.fn()
  readonly scanMods = vi.fn(async () => {})
  /**
   * Holds back the answer of `watchSlowly` after its state exists, so that a test can make the
   * page leave in between. A resolved signal stays open, so a test needs a new one for each delay.
   */
  gate = createPromiseSignal()

  /**
   * Paths for which the factory throws. Clearing the set lets a later request for the same path
   * succeed.
   */
  readonly missing = new Set(['broken'])

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(ServiceStateManager) readonly states: ServiceStateManager,
  ) {
    super(app)
    this.instances = states.registerStatic(new InstanceState(), 'InstanceService')
  }

  async getInstances() {
    return this.instances
  }

  async watchMods(path: string) {
    return this.states.registerOrGet(`instance-mods://${path}`, async ({ defineAsyncOperation }) => {
      if (this.missing.has(path)) throw new Error('no such folder')
      return [new ResourceState(), this.disposeMods, defineAsyncOperation(this.scanMods)]
    })
  }

  async watchSlowly(path: string) {
    const state = await this.watchMods(path)
    await this.gate
    return state
  }

  async getServers() {
    return this.states.registerOrGet('servers', async () => [new ServerInfoState()])
  }

  /**
   * Passes `isStateObject` because it has `__state__`, but no container belongs to it, so
   * `serializeAndTrack` has to reject it.
   */
  async getUnregistered() {
    return { __state__: 'ResourceState', id: 'nobody' }
  }
}

async function start() {
  const { app, logger, openWindow } = createTestApp()
  pluginServicesHandler([StateService])(app, undefined as never)
  const service = await app.registry.getOrCreate(StateService)
  // The default value is evaluated per call, so `open()` gives a new window each time.
  const open = (window = openWindow()) => ({ window, service: createServiceChannels(window.connection).open<any, any>('StateService') })
  return { logger, service, open }
}

/** Applies all mutations to a page's copy of a state, as pages do. */
function replay<State extends object>(copy: SharedState<State>, type: StateClass<State>) {
  // Calls the method of the class itself with the copy as `this`, so that the mutation changes the
  // copy's own data. Names without such a method are skipped.
  copy.subscribeAll((name, payload) => (type.prototype as any)[name]?.call(copy, payload))
  return copy
}

/**
 * Cloning a spread copy removes the class, and `__state__` is blanked on both sides, so only the
 * data counts. `toStrictEqual` still tells a missing member from one that is undefined.
 */
const dataOf = (state: object) => structuredClone({ ...state, __state__: undefined })
/**
 * Gives messages and promise callbacks ten turns of the event loop, as an answer can take several
 * turns to cross and cause further messages.
 */
const settle = async () => {
  for (let turn = 0; turn < 10; turn++) await new Promise((resolve) => setImmediate(resolve))
}
const createInstance = (path: string): Instance => ({ ...createTemplate(), path, name: path })
const commitsTo = (window: TestWindow) => window.pushes.filter(([channel]) => channel === 'commit')

test('copies in all windows stay equal to the record, whoever changes it and whenever they ask for it', async () => {
  const { service, open } = await start()
  const clients = [open(), open()]
  const copies: SharedState<InstanceState>[] = []
  let seed = 7
  // A generator with a fixed seed, so that a failure isn't lost in random input: the first value
  // is 7 * 48271 = 337897. Products stay below 2^53 and are therefore exact.
  const random = (limit: number) => (seed = (seed * 48271) % 2147483647) % limit

  const edits: Partial<Instance>[] = [{ java: undefined }, { java: 'java17' }, { minMemory: 512 }, { minMemory: undefined }, { vmOptions: ['-Xms1G'] }]
  for (let step = 0; step < 600; step++) {
    // Index 0 is the runtime's state and higher ones are copies, so with 2 copies `random(3)`
    // picks among three writers.
    const writer = [service.instances, ...copies][random(copies.length + 1)]!
    const path = `/games/${random(9)}`
    // Of ten values, 0 to 2 add, 3 removes, 4 moves and 5 to 9 edit. Paths end in 0 to 8 but moves
    // go to 10 + step, so a move never hits an existing instance, and moved ones are not touched
    // again.
    const choice = random(10)
    if (choice < 3) writer.instanceAdd(createInstance(path))
    else if (choice === 3) writer.instanceRemove(path)
    else if (choice === 4) writer.instanceMove({ from: path, to: `/games/${10 + step}` })
    else writer.instanceEdit({ path, ...edits[random(edits.length)], runtime: { minecraft: `1.${random(20)}`, forge: `${random(9)}` } })
    // Requests the state amid the changes, for a window that may hold it already.
    if (step % 50 === 0) {
      void clients[random(2)]!.service.call('getInstances').then(async (copy) => {
        // Some pages start to listen only a while after they got the state.
        if (step % 100 === 0) await settle()
        copies.push(replay(copy, InstanceState))
      })
    }
    // Lets a turn pass after about a third of the steps only, so that several changes also fall
    // into the same turn.
    if (random(3) === 0) await new Promise((resolve) => setImmediate(resolve))
  }
  await settle()
  // One request for each of the steps 0, 50, ... 550. With two windows, several copies live in the
  // same page.
  expect(copies).toHaveLength(12)
  expect(service.instances.instances.length).toBeGreaterThan(2)
  for (const copy of copies) {
    expect(dataOf(copy)).toStrictEqual(dataOf(service.instances))
    // `toContain` compares by identity: the entries of `all` and of the list must be the same
    // object, or an edit would reach only one of them.
    expect(Object.values(copy.all)).toContain(copy.instances[0])
  }
  // Copies must not share objects from a mutation's payload, even within one window, or a change
  // to one copy would show in another.
  expect(new Set(copies.map(({ instances }) => instances.at(-1)!.runtime)).size).toBe(copies.length)
})

test('a state that is asked for again while the window lets go of it stays alive and up to date', async () => {
  const dropCopies: (() => void)[] = []
  // Stands in for garbage collection, so that the test decides in which turn a copy counts as
  // collected. It must be in place while the channels are opened.
  class ManualRegistry<Held> {
    constructor(private readonly collected: (held: Held) => void) {}
    register(_copy: object, held: Held) {
      dropCopies.push(() => this.collected(held))
    }
  }
  vi.stubGlobal('FinalizationRegistry', ManualRegistry)
  const { service, open } = await start()
  const { service: channel } = open()
  vi.unstubAllGlobals()
  for (let path = 0; path < 50; path++) service.instances.instanceAdd(createInstance(`${path}`))
  let edits = 0
  const edit = () => service.instances.instanceEdit({ path: `${edits % 50}`, name: `edit ${edits++}` })

  for (let round = 0; round < 64; round++) {
    let copy: SharedState<InstanceState> | undefined
    let isDropped = false
    // Covers all 64 pairs of turns from 0 to 7: round 19 drops in turn 3 and asks in turn 2.
    const [dropTurn, askTurn] = [round % 8, Math.floor(round / 8)]
    for (let turn = 0; turn < 16; turn++) {
      if (turn === dropTurn) {
        for (const drop of dropCopies.splice(0)) drop()
        // If this round's copy has already arrived, it is among those dropped. It may then miss
        // mutations, so the comparison is skipped.
        isDropped = !!copy
      }
      if (turn === askTurn) void channel.call('getInstances').then((received) => (copy = replay(received, InstanceState)))
      edit()
      await new Promise((resolve) => setImmediate(resolve))
      edit()
    }
    await settle()
    if (isDropped) continue
    expect(dataOf(copy!), `dropped in turn ${dropTurn}, asked for in turn ${askTurn}`).toStrictEqual(dataOf(service.instances))
  }
})

test('windows see mutations in the order in which they ran, also when one is the answer to another', async () => {
  const { service, open } = await start()
  const copy = replay(await open().service.call('getInstances'), InstanceState)
  // The edit runs while the addition is still being announced. Pushed in the wrong order, it would
  // reach the copy before the instance exists.
  service.instances.subscribe('instanceAdd', ({ path }) => service.instances.instanceEdit({ path, name: 'renamed' }))
  service.instances.instanceAdd(createInstance('/a'))
  await settle()
  expect(copy.instances).toMatchObject([{ path: '/a', name: 'renamed' }])
})

test('a member without a value crosses as one that is present', async () => {
  const { service, open } = await start()
  service.instances.instanceAdd({ ...createInstance('/a'), java: 'java17' })
  const copy = replay(await open().service.call('getInstances'), InstanceState)
  // If undefined members got lost on the way, as in JSON, this edit would carry only the path and
  // leave `java17` in place.
  copy.instanceEdit({ path: '/a', java: undefined })
  await settle()
  expect(copy.instances[0]).toHaveProperty('java', undefined)
  expect(service.instances.instances[0]!.java).toBeUndefined()
})

test('a state ends when the last window has let go of it: by closing, by starting a new page, or by dropping its copies', async () => {
  const { service, open } = await start()
  const get = () => service.states.get<ResourceState>('instance-mods:///a')
  const [first, second] = [open(), open()]
  const first1 = await first.service.call('watchMods', '/a')
  const first2 = await first.service.call('watchMods', '/a')
  await second.service.call('watchMods', '/a')
  await settle()
  get()!.filesUpdates([])
  // The window holds two copies, but a mutation is pushed to it once.
  expect(commitsTo(first.window)).toHaveLength(1)

  first.window.close()
  expect(get()).toBeDefined()
  second.window.emit('page-started')
  expect(get()).toBeUndefined()
  expect(service.disposeMods).toHaveBeenCalledTimes(1)
  // Keeps both copies reachable up to here, so that closing the window, not garbage collection, is
  // what released them.
  expect([first1, first2]).toHaveLength(2)

  const third = open()
  // The copies live only inside this function, so they can be collected once it has returned.
  await (async () => {
    const copies = [await third.service.call('watchMods', '/a'), await third.service.call('watchMods', '/a')]
    // The listener refers back to the copies. Such a cycle must not keep them alive.
    copies[0].subscribeAll(() => copies.length)
    await settle()
    collectGarbage()
    await settle()
    expect(get()).toBeDefined()
    expect(copies).toHaveLength(2)
  })()
  // The engine doesn't promise when it reports collected objects, so collection is repeated until
  // the state has ended.
  await vi.waitFor(async () => {
    collectGarbage()
    await settle()
    expect(get()).toBeUndefined()
  })
  expect(await third.service.call('watchMods', '/a')).toMatchObject({ id: 'instance-mods:///a', files: [] })
})

test('a state that was made for a page that is gone ends at once', async () => {
  const { service, open } = await start()
  for (const leave of [(window: TestWindow) => window.emit('page-started'), (window: TestWindow) => window.close()]) {
    const { window, service: pages } = open()
    service.gate = createPromiseSignal()
    void pages.call('watchSlowly', '/a')
    // The page may leave only once the state exists; otherwise the test wouldn't cover a state
    // left without a holder.
    await vi.waitFor(() => expect(service.states.get('instance-mods:///a')).toBeDefined())
    leave(window)
    service.gate.resolve()
    await settle()
    expect(service.states.get('instance-mods:///a')).toBeUndefined()
  }
  expect(service.disposeMods).toHaveBeenCalledTimes(2)
})

test('windows see how many operations of a state run, and can ask for a new look at what it stands for', async () => {
  const { service, open } = await start()
  const client = open()
  const copy: SharedState<ResourceState> = await client.service.call('watchMods', '/a')
  const counts: number[] = []
  copy.subscribe('state-validating' as never, (count: number) => counts.push(count))
  const ends: (() => void)[] = []
  service.scanMods.mockImplementation(() => new Promise<void>((resolve) => ends.push(resolve)))

  copy.revalidate()
  copy.revalidate()
  await settle()
  // The second request joins the scan that is already running.
  expect(ends).toHaveLength(1)
  const { doAsyncOperation } = (await import('./ServiceStateContainer.ts')).ServiceStateContainer.unwrap(service.states.get(copy.id)!)!
  const other = doAsyncOperation(new Promise<void>((resolve) => ends.push(resolve)))
  ends[0]!()
  await settle()
  ends[1]!()
  await other
  await settle()
  // The fall from 2 to 1 is not reported; the next count after 2 comes when nothing runs any more.
  expect(counts).toEqual([1, 2, 0])
})

test('what goes wrong with a state is told to whom it concerns', async () => {
  const { service, open, logger } = await start()
  const { window, service: channel } = open()
  const { invoke } = window.connection
  // The second call shows that a failed creation is reported again, and the success below that it
  // doesn't block the id.
  for (let call = 0; call < 2; call++) await expect(channel.call('watchMods', 'broken')).rejects.toMatchObject({ message: 'no such folder' })
  service.missing.clear()
  expect(await channel.call('watchMods', 'broken')).toMatchObject({ files: [] })
  await expect(channel.call('getUnregistered')).rejects.toMatchObject({ message: 'Unregistered state!' })
  await expect(channel.call('getServers')).rejects.toThrow('Unknown state object ServerInfoState!')
  await settle()
  // The page could not build a copy, so it must not keep the state alive either.
  expect(service.states.get('servers')).toBeUndefined()

  expect(await invoke('commit', 'nobody', 'instanceAdd')).toBe('NOT_STATE_SERVICE')
  expect(await invoke('unref', 'nobody')).toBe('NOT_STATE_SERVICE')
  logger.error.mockClear()
  // Sent directly, without a copy. Only mutations may be committed, so inherited methods and
  // unknown names are both refused. The errors go to the log, and `invoke` doesn't reject.
  for (const name of ['subscribe', 'constructor', 'missing']) await invoke('commit', 'InstanceService', name, {})
  await invoke('commit', 'InstanceService', 'instanceAdd', undefined)
  expect(logger.error.mock.calls.map(([error]) => error.name)).toEqual(['StateError', 'StateError', 'StateError', 'TypeError'])

  service.scanMods.mockRejectedValueOnce(new Error('gone'))
  await channel.call('watchMods', '/a')
  // This call finds the existing state and revalidates it. A failure there is logged, and the
  // window still gets the state.
  expect(await channel.call('watchMods', '/a')).toMatchObject({ files: [] })
  expect(logger.error).toHaveBeenLastCalledWith(expect.objectContaining({ name: 'RevalidateError', id: 'instance-mods:///a' }))
})
