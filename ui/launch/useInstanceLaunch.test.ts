/*
 * Tests a launch from the request to the running game, with fake services that the page reaches
 * through `serveToPage`. Some of these services wait for the signals in `gates`, so a test can
 * hold a launch at one step, look at the model, and then let the step succeed or fail. `setUp`
 * builds the model on refs that the test controls, and returns the requests and step reports that
 * the services have received. `gates`, `games` and `onAsked` are shared by the whole file and
 * renewed before each test.
 */
import { effectScope, ref, shallowRef, watch } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { EMPTY_USER, type UserProfile } from '#shared/accounts/UserProfile'
import { createTemplate, type Instance } from '#shared/instances/Instance'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { ELYBY_ACCOUNTS } from '#shared/network/services'
import type { GameProcess } from '#shared/services/LaunchService'
import { Settings } from '#shared/state/Settings'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { serveToPage } from '#tests/support/serveToPage'
import { useInstanceLaunch } from './useInstanceLaunch.ts'

vi.spyOn(console, 'warn').mockReturnValue()
vi.spyOn(console, 'error').mockReturnValue()

/**
 * An expiry of Infinity never lies before the current time, so a fast launch with this player does
 * not renew the token.
 */
const player: UserProfile = { ...EMPTY_USER, id: 'alex', authority: 'https://auth.example', selectedProfile: 'a', expiredAt: Infinity }
/**
 * Gives promises that have already resolved 5 ms to run their follow-ups. Under fake timers it
 * would end only when the test advances them.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 5))

/** Signals with which a test ends the steps of a launch. */
let gates: Record<'authlib' | 'refresh' | 'spawn', PromiseSignal<void>>
let games: GameProcess[]
/** Called when the launcher requests the list of running games. The answer waits for the returned promise. */
let onAsked: () => unknown
// A signal settles only once, so a test must not inherit one from the test before.
beforeEach(() => {
  gates = { authlib: createPromiseSignal(), refresh: createPromiseSignal(), spawn: createPromiseSignal() }
  games = []
  onAsked = () => {}
})

function setUp({ fastLaunch = false, user = player, mods = [] as { modId: string }[] } = {}) {
  const launched: LaunchRequest[] = []
  const steps: string[] = []
  const services = serveToPage(
    {
      LaunchService: {
        async launch(options: LaunchRequest) {
          // `push` returns the new length, so the first game gets pid 1 and the second pid 2. The
          // request is recorded before the wait and the game is listed after it, so `launched` can
          // have an entry while no game runs yet.
          const pid = launched.push(options)
          await gates.spawn
          games.push({ pid, side: 'client', ready: false, isEnding: false, startTime: 0, options })
          return pid
        },
        kill: (pid: number) => void (games = games.filter((game) => game.pid !== pid)),
        async getGameProcesses() {
          // `games` is read after the wait, so the answer is the list at that later moment.
          await onAsked()
          return games
        },
        cancel: () => {},
        // Only reports with a duration are kept, as text such as "launching true".
        reportOperation: ({ name, duration, success }) => void (duration !== undefined && steps.push(`${name} ${success}`)),
      },
      UserService: { refreshUser: () => gates.refresh.promise },
      // This download never ends, as on a network that drops all packets.
      ElyByService: { installAuthlib: () => new Promise(() => {}) },
      BaseService: { getMemoryStatus: () => ({ total: 16 * 1024 ** 3, free: 0 }) },
      InstanceModsService: { countMods: () => 63 },
      AuthlibInjectorService: { getOrInstallAuthlibInjector: () => gates.authlib.promise.then(() => '/authlib.jar') },
    },
    { windowController: { queryAudioPermission: async () => true } },
  )
  const instance = shallowRef<Instance>({ ...createTemplate(), path: '/games/one', fastLaunch })
  const instances = shallowRef<Instance[]>([])
  // The scope owns the model's reactive effects, as there is no component here. `run` may return
  // undefined by its type, hence the `!`.
  const model = effectScope().run(() =>
    useInstanceLaunch(
      instance,
      { versionId: ref('1.20.1'), serverVersionId: ref() },
      ref({ path: '/java', version: '17', majorVersion: 17, valid: true }),
      ref(user),
      { state: shallowRef(Object.assign(new Settings(), { globalAssignMemory: 'auto' })) } as never,
      ref(mods),
      instances,
    ),
  )!
  return { ...services, model, instance, instances, launched, steps }
}

test('launches step by step, and knows the game until it ends', async () => {
  const { model, launched, steps, emit, instance } = setUp({ mods: [{ modId: 'voicechat' }] })
  const launch = model.launch()
  // The permission step is not in this list, as its fake service answers at once. It runs because
  // of the voicechat mod, and shows up in `steps` below.
  for (const [step, gate] of [
    ['preparing-authlib', gates.authlib],
    ['refreshing-user', gates.refresh],
    ['spawning-process', gates.spawn],
  ] as const) {
    await settle()
    expect(model.launchingStatus.value).toBe(step)
    gate.resolve()
  }
  await launch
  expect(launched).toMatchObject([{ version: '1.20.1', gameDirectory: '/games/one', java: '/java', minMemory: 3584, yggdrasilAgent: { jar: '/authlib.jar' } }])
  expect(steps).toEqual(['preparing-authlib true', 'refreshing-user true', 'checking-permission true', 'launching true'])
  expect([model.launchingStatus.value, model.count.value, model.windowReady.value]).toEqual(['', 1, false])

  // The new entry is in place before the event is sent, as the event itself carries only the pid.
  games = [{ ...games[0]!, ready: true }]
  emit('LaunchService', 'minecraft-window-ready', { pid: 1 })
  await settle()
  expect(model.windowReady.value).toBe(true)
  // With another instance selected, the games of the first one do not count.
  instance.value = { ...instance.value, path: '/games/two' }
  // The count is computed from the selected path, so it is right immediately and needs no
  // `settle`.
  expect(model.count.value).toBe(0)
  instance.value = { ...instance.value, path: '/games/one' }
  games = []
  emit('LaunchService', 'minecraft-exit', { pid: 1 })
  await settle()
  expect(model.count.value).toBe(0)
})

test('a game that starts is at no moment neither starting nor running', async () => {
  const { model, emit, launched } = setUp({ fastLaunch: true })
  gates.authlib.resolve()
  gates.spawn.resolve()
  // Requests for the list that setting up the model may cause have to be over before `onAsked`
  // changes.
  await settle()
  // The event about the game arrives before the list of running games.
  onAsked = () => {
    // Only the first request sends the event. Later ones take 5 ms, which leaves time for a gap
    // between launching and running to show.
    onAsked = settle
    emit('LaunchService', 'minecraft-start', { pid: 1 })
  }
  const launch = model.launch()
  const isGone = vi.fn()
  // The watcher is added after the launch has begun, so its first value is false and any call
  // means a change. With `flush: 'sync'` it also sees a state that lasts only until the next
  // assignment, which a batched watcher would miss.
  watch(() => !model.launchingStatus.value && !model.count.value, isGone, { flush: 'sync' })
  await launch
  await settle()
  expect([launched.length, model.count.value, isGone.mock.calls]).toEqual([1, 1, []])
})

test('goes on without a step that the user skips or that fails', async () => {
  const { model, launched } = setUp()
  const launch = model.launch()
  // The launch first counts the mods and reads the memory, so the step to skip begins only after a
  // moment.
  await settle()
  model.skipAuthLib()
  await settle()
  expect(model.launchingStatus.value).toBe('refreshing-user')
  // A failed renewal is caught in `tryStep`, so the launch goes on with the token it has.
  gates.refresh.reject(new Error('offline'))
  gates.spawn.resolve()
  await launch
  expect(launched[0]!.yggdrasilAgent).toBeUndefined()
  expect(model.count.value).toBe(1)
})

// An expiry of 1 is one millisecond after the epoch and thus long past, so even a fast launch
// renews the token. The gates for renewing and spawning stay closed, which keeps the status at the
// expected step.
test.each([
  [Infinity, 'spawning-process'],
  [1, 'refreshing-user'],
])('a fast launch with a token that expires at %d goes on to %s', async (expiredAt, step) => {
  const { model } = setUp({ fastLaunch: true, user: { ...player, expiredAt } })
  gates.authlib.resolve()
  void model.launch()
  await settle()
  expect(model.launchingStatus.value).toBe(step)
})

test('a network that swallows all questions keeps the game for half a minute at most', async () => {
  // The fake clock has to be in place before the launch sets its timers. Only the spawn gate is
  // opened, so preparing the library and renewing the token both hang.
  vi.useFakeTimers()
  const { model, launched } = setUp()
  gates.spawn.resolve()
  const launch = model.launch()
  await vi.advanceTimersByTimeAsync(29_000)
  expect(launched).toEqual([])
  // This makes 31 seconds in total, by which both hanging steps must have been given up.
  await vi.advanceTimersByTimeAsync(2000)
  vi.useRealTimers()
  await launch
  expect(launched).toHaveLength(1)
})

test('a player of Ely.by who skips the library for skins plays without it', async () => {
  const { model, launched } = setUp({ user: { ...player, authority: ELYBY_ACCOUNTS } })
  for (const gate of Object.values(gates)) gate.resolve()
  const launch = model.launch()
  await settle()
  // All gates are open, but `installAuthlib` never ends, so only the skip lets the launch go on.
  // `tryStep` then returns false, which sets `disableElyByAuthlib` to true.
  expect(model.launchingStatus.value).toBe('preparing-authlib')
  model.skipAuthLib()
  await launch
  expect(launched).toMatchObject([{ disableElyByAuthlib: true }])
})

test.each([
  { at: 'preparing-authlib', before: [] },
  { at: 'refreshing-user', before: ['authlib'] },
] as const)('starts no game when the launch is cancelled while $at', async ({ at, before }) => {
  const { model, launched } = setUp()
  const launch = model.launch()
  for (const gate of before) gates[gate].resolve()
  await settle()
  expect(model.launchingStatus.value).toBe(at)
  model.abort()
  expect([model.launching.value, model.launchingStatus.value]).toEqual([false, ''])
  // The gate of the current step is still closed, so this ends only because cancelling releases
  // the wait. It does not reject either, as errors of a cancelled launch are swallowed.
  await launch
  expect(launched).toEqual([])
})

test('starts the game that was clicked, whatever is selected by then', async () => {
  const { model, launched, instance } = setUp({ fastLaunch: true })
  for (const gate of Object.values(gates)) gate.resolve()
  // The snapshot keeps the old instance object, as the next line replaces the ref's value instead
  // of changing the object.
  const clicked = model.getSelected()
  instance.value = { ...createTemplate(), path: '/games/two', fastLaunch: true }
  await model.launch('client', undefined, clicked)
  await model.launch()
  expect(launched.map(({ gameDirectory }) => gameDirectory)).toEqual(['/games/one', '/games/two'])
})

test('starts no game that was deleted meanwhile', async () => {
  const { model, launched, instances } = setUp({ fastLaunch: true })
  const launch = model.launch()
  await settle()
  // The list must not be empty here: an empty one counts as still loading, and the game would
  // start. The check comes right before spawning, so a deletion during an earlier step is noticed.
  instances.value = [{ ...createTemplate(), path: '/games/two' }]
  gates.authlib.resolve()
  await launch
  expect(launched).toEqual([])
})

test('ends the game that starts although its launch was cancelled, and no other', async () => {
  const { model } = setUp({ fastLaunch: true })
  gates.authlib.resolve()
  const cancelled = model.launch()
  await settle()
  expect(model.launchingStatus.value).toBe('spawning-process')
  model.abort()
  const second = model.launch()
  await settle()
  // Opens the gate for both launches. The cancelled one gets pid 1 and ends that game itself,
  // while pid 2 stays, although both launches have the same user and path.
  gates.spawn.resolve()
  await Promise.all([cancelled, second])
  expect(model.gameProcesses.value.map(({ pid }) => pid)).toEqual([2])
})

test('a launch that fails tells why until the next one starts', async () => {
  const { model } = setUp({ fastLaunch: true })
  gates.authlib.resolve()
  gates.spawn.reject(new Error('no such file'))
  await expect(model.launch()).rejects.toThrow('no such file')
  expect(model.error.value).toMatchObject({ message: 'no such file' })
  expect(model.launching.value).toBe(false)
  // The rejected signal would fail the second launch too. The new one keeps it waiting, and the
  // error must be gone as soon as `launch` has been called.
  gates.spawn = createPromiseSignal()
  void model.launch()
  expect(model.error.value).toBeUndefined()
})
