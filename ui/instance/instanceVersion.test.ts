import { computed, createApp, effectScope, ref, shallowReactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { createTemplate, type Instance, type RuntimeVersions } from '#shared/instances/Instance'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { EMPTY_VERSION, type VersionHeader } from '#shared/versions/VersionHeader'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { serveToPage } from '#tests/support/serveToPage'
import { kFetchCacheConfig } from '../shell/cache/fetchCache.ts'
import { InstancesPageState } from '../shell/models/InstancesPageState.ts'
import { useInstance } from '../shell/models/useInstance.ts'
import { awaited } from '../shell/tasks/keepWindowFor.ts'
import { useInstanceVersionInstall } from './install/useInstanceVersionInstall.ts'
import { useInstanceVersion } from './useInstanceVersion.ts'

const tellFailure = vi.hoisted(() => vi.fn())
vi.mock('./install/useInstallFailure.ts', () => ({ useInstallFailure: () => tellFailure }))
vi.spyOn(console, 'warn').mockReturnValue()
vi.useFakeTimers()
beforeEach(() => void tellFailure.mockReset())

const MANIFEST = {
  latest: {},
  versions: [
    { id: '1.20.1', url: '' },
    { id: '1.12.2', url: '' },
  ],
}
const FABRIC = { minecraft: '1.20.1', fabricLoader: '0.15.11' }

/** Simulates a launcher with two instances and the game 1.20.1. `takeCalls` returns the calls of its services. */
function setUp() {
  const calls: string[] = []
  const versions = ref<VersionHeader[]>([])
  const broken = new Map<string, object[]>()
  const addVersion = (runtime: RuntimeVersions) => {
    const { minecraft, fabricLoader: fabric = '' } = runtime
    const id = minecraft + (fabric && `-fabric${fabric}`)
    versions.value = [...versions.value, { ...EMPTY_VERSION, id, minecraft, fabric }]
    return id
  }
  addVersion({ minecraft: '1.20.1' })

  const state = shallowReactive(new InstancesPageState())
  const addInstance = (path: string, record: Partial<Instance>) => state.instanceAdd({ ...createTemplate(), ...record, path })
  addInstance('/one', { runtime: { minecraft: '1.20.1' } })
  addInstance('/two', { runtime: FABRIC })
  const instances = computed(() => state.instances)

  const record =
    <Args extends unknown[], Result>(name: string, work: (...args: Args) => Result) =>
    async (...args: Args) => {
      const [first] = args as any[]
      calls.push(`${name} ${first?.id ?? first?.loader ?? first?.minecraft ?? first}`)
      return work(...args)
    }
  const gate: Record<'resolve' | 'diagnose', PromiseLike<void> | undefined> = { resolve: undefined, diagnose: undefined }
  serveToPage({
    VersionService: {
      resolveLocalVersion: record('resolve', async (id: string) => {
        await gate.resolve
        const header = versions.value.find((version) => version.id === id)
        if (!header) throw Object.assign(new Error(id), { name: 'CorruptedVersionJson' })
        const libraries = header.fabric ? [{ groupId: 'net.fabricmc', artifactId: 'fabric-loader', version: header.fabric }] : []
        const javaVersion = { component: 'java-runtime-gamma', majorVersion: 17 }
        const { minecraft: minecraftVersion } = header
        return { id, minecraftVersion, libraries, javaVersion, arguments: { game: [] }, pathChain: [''], inheritances: [] }
      }),
      refreshVersion: () => {},
    },
    InstanceService: {
      editInstance({ instancePath, ...change }) {
        calls.push(`edit ${JSON.stringify(change)}`)
        state.instanceEdit({ path: instancePath, ...change })
      },
    },
    DiagnoseService: {
      diagnoseJar: record('diagnose', () => gate.diagnose),
      diagnoseProfile: () => {},
      diagnoseLibraries: ({ id }) => broken.get(id) ?? [],
      diagnoseAssets: () => ({ assets: [] }),
    },
    InstallService: {
      installMinecraft: record('game', ({ id }) => void (versions.value.some((version) => version.id === id) || addVersion({ minecraft: id }))),
      installFabric: record('fabric', ({ minecraft, loader }) => addVersion({ minecraft, fabricLoader: loader })),
      installDependencies: record('dependencies', () => {}),
      installLibraries: record('libraries', () => broken.clear()),
      installAssetsForVersion: () => {},
    },
    JavaService: { installJava: record('java', () => ({ path: '/java' })) },
  })

  const javas = ref<JavaRecord[]>([{ path: '/java17', version: '17', majorVersion: 17, valid: true }])
  const isFindingJavas = ref(false)
  const selected = ref('/one')
  const app = createApp({})
  const cache = { get: () => ({ data: { data: MANIFEST }, createdAt: Date.now() }) }
  app.provide(kFetchCacheConfig, { cache, dedupingInterval: 1000 } as never)
  const models = app.runWithContext(() =>
    effectScope().run(() => {
      const { instance } = useInstance(selected, instances)
      const local = { versions, servers: ref([]), ready: ref(true) } as never
      const version = useInstanceVersion(instance, local)
      const context = { all: javas, isValidating: isFindingJavas } as never
      const install = useInstanceVersionInstall({ selectedInstance: selected, instances } as never, version, local, context)
      return { version, install }
    }),
  )!
  /** Returns the calls of the services since the last call of this function. */
  const takeCalls = () => calls.splice(0)
  const edit = (path: string, change: object) => state.instanceEdit({ path, ...change })
  return { ...models, selected, versions, javas, isFindingJavas, broken, gate, addInstance, edit, takeCalls }
}

const settle = () => vi.advanceTimersByTimeAsync(2000)

test('looks at an instance once, and again only when its version changes', async () => {
  const { install, edit, takeCalls, javas, isFindingJavas } = setUp()
  expect(install.loading.value).toBe(true)
  await settle()
  expect(takeCalls()).toEqual(['resolve 1.20.1', 'diagnose 1.20.1'])
  expect(install.instruction.value).toEqual({
    instance: '/one',
    runtime: { minecraft: '1.20.1' },
    version: '',
    resolvedVersion: '1.20.1',
    java: undefined,
  })

  edit('/one', { name: 'renamed', lastAccessDate: 5 })
  void install.fix()
  javas.value = []
  isFindingJavas.value = true
  await settle()
  expect(install.instruction.value).toBeUndefined()
  isFindingJavas.value = false
  await settle()
  expect(takeCalls()).toEqual([])
  expect(install.instruction.value?.java).toMatchObject({ majorVersion: 17 })

  for (const minecraft of ['1.1', '1.12', '1.12.2']) edit('/one', { runtime: { minecraft } })
  expect([install.loading.value, install.instruction.value]).toEqual([true, undefined])
  await settle()
  expect(takeCalls()).toEqual([])
  expect(install.instruction.value).toMatchObject({ runtime: { minecraft: '1.12.2' } })
  expect(install.instruction.value?.resolvedVersion).toBeUndefined()
})

test('installs a version that is missing, once, and looks whether it is complete', async () => {
  const { install, selected, takeCalls } = setUp()
  await settle()
  takeCalls()
  // The other instance is selected, and has not been checked yet.
  selected.value = '/two'
  const fixes = [install.fix(), install.fix()]
  expect(awaited.value, 'what the window waits for when it is closed').toBeGreaterThan(0)
  await settle()
  await Promise.all(fixes)
  expect(awaited.value).toBe(0)
  expect(takeCalls()).toEqual([
    'game 1.20.1',
    'resolve 1.20.1',
    'fabric 0.15.11',
    'dependencies 1.20.1-fabric0.15.11',
    'resolve 1.20.1-fabric0.15.11',
    'edit {"version":"1.20.1-fabric0.15.11"}',
    'resolve 1.20.1-fabric0.15.11',
    'diagnose 1.20.1-fabric0.15.11',
  ])
  expect(install.instruction.value).toMatchObject({ instance: '/two', resolvedVersion: '1.20.1-fabric0.15.11' })
  expect(install.fixing.value).toBe(false)
})

test('leaves the version of an instance alone that was changed meanwhile', async () => {
  const { install, selected, edit, takeCalls } = setUp()
  selected.value = '/two'
  await settle()
  const fix = install.fix()
  edit('/two', { runtime: { fabricLoader: '0.16.0' } })
  await settle()
  await fix
  expect(takeCalls().filter((call) => call.startsWith('edit'))).toEqual([])
  expect(install.instruction.value).toMatchObject({ runtime: { fabricLoader: '0.16.0' } })
  expect(install.instruction.value?.resolvedVersion).toBeUndefined()
})

test('lets an instance start with other versions while what it wanted before is still being installed', async () => {
  const { install, selected, edit, gate } = setUp()
  selected.value = '/two'
  await settle()
  // A paused installation does not end by itself.
  gate.resolve = new Promise(() => {})
  void install.fix()
  await settle()
  expect(install.fixing.value).toBe(true)
  gate.resolve = undefined
  edit('/two', { runtime: { minecraft: '1.20.1', fabricLoader: '' } })
  await settle()
  expect([install.fixing.value, install.loading.value]).toEqual([false, false])
  expect(install.instruction.value).toMatchObject({ instance: '/two', resolvedVersion: '1.20.1' })
})

test('never shows what one instance lacks as if it were of another', async () => {
  const { install, selected, gate, addInstance, takeCalls } = setUp()
  addInstance('/three', { runtime: { minecraft: '1.20.1' } })
  const opened = createPromiseSignal()
  gate.diagnose = opened
  await settle()
  for (const path of ['/two', '/three', '/one', '/two']) {
    selected.value = path
    await vi.advanceTimersByTimeAsync(1)
    expect([undefined, path]).toContain(install.instruction.value?.instance)
  }
  opened.resolve()
  await settle()
  expect(install.instruction.value).toEqual({ instance: '/two', runtime: FABRIC, version: '' })
  expect(takeCalls().filter((call) => call.startsWith('diagnose')).length).toBeLessThanOrEqual(3)
})

test('sees that an instance has what was installed for another one', async () => {
  const { install, selected, gate, addInstance, broken } = setUp()
  addInstance('/three', { runtime: { minecraft: '1.20.1' } })
  broken.set('1.20.1', [{ type: 'missing', library: { groupId: 'org.lwjgl' } }])
  await settle()
  const opened = createPromiseSignal()
  gate.resolve = opened
  const fix = install.fix()
  await vi.advanceTimersByTimeAsync(1)
  gate.resolve = undefined
  selected.value = '/three'
  await settle()
  expect(install.instruction.value).toMatchObject({ instance: '/three', libriares: [{}] })
  opened.resolve()
  await settle()
  await fix
  expect(install.instruction.value).toMatchObject({ instance: '/three' })
  expect(install.instruction.value?.libriares).toBeUndefined()
})

test('corrects what a record says of the version that it names, and not what is only written otherwise', async () => {
  const { version, selected, addInstance, versions, takeCalls } = setUp()
  versions.value = [...versions.value, { ...EMPTY_VERSION, id: 'mine', minecraft: '1.20.1', fabric: '0.15.11' }]
  addInstance('/named', { version: 'mine', runtime: { minecraft: '1.12.2', forge: '14.23' } })
  selected.value = '/named'
  await settle()
  expect(takeCalls().filter((call) => call.startsWith('edit'))).toHaveLength(1)
  expect(version.resolvedVersion.value).toMatchObject({ id: 'mine', version: 'mine', requirements: FABRIC })
  addInstance('/same', { version: 'mine', runtime: { ...FABRIC, optifine: '' } })
  selected.value = '/same'
  await settle()
  expect(takeCalls()).toEqual(['resolve mine', 'diagnose mine'])
})

test('never corrects a record that the user has changed meanwhile', async () => {
  const { selected, addInstance, edit, gate, takeCalls } = setUp()
  addInstance('/named', { version: '1.20.1', runtime: { minecraft: '1.12.2' } })
  const opened = createPromiseSignal()
  gate.resolve = opened
  selected.value = '/named'
  await vi.advanceTimersByTimeAsync(10)
  edit('/named', { version: '', runtime: { minecraft: '1.16.5' } })
  opened.resolve()
  await settle()
  expect(takeCalls().filter((call) => call.startsWith('edit'))).toEqual([])
})

test('repairs broken files, and tells why when it cannot', async () => {
  const { install, broken, takeCalls } = setUp()
  const issue = { type: 'missing', library: { groupId: 'org.lwjgl', artifactId: 'lwjgl', path: 'lwjgl.jar' } }
  broken.set('1.20.1', [issue])
  await settle()
  expect(install.instruction.value?.libriares).toEqual([issue])
  void install.fix()
  await settle()
  expect(takeCalls().slice(-4)).toEqual(['resolve 1.20.1', expect.stringContaining('libraries'), 'resolve 1.20.1', 'diagnose 1.20.1'])
  expect(install.instruction.value?.libriares).toBeUndefined()

  const failed = install.handleInstallInstruction({ instance: '/one', runtime: { minecraft: '0.0' }, version: '' } as never)
  expect(install.fixing.value).toBe(true)
  await failed
  expect(tellFailure).toHaveBeenCalledWith(expect.objectContaining({ message: 'Cannot find the minecraft version 0.0' }), { minecraft: '0.0' })
})

test('installs the loader, too, that a mod has brought meanwhile', async () => {
  const { install, broken, edit, gate, takeCalls } = setUp()
  broken.set('1.20.1', [{ type: 'missing', library: { groupId: 'org.lwjgl', artifactId: 'lwjgl', path: 'lwjgl.jar' } }])
  await settle()
  takeCalls()
  const opened = createPromiseSignal()
  gate.resolve = opened
  void install.fix()
  await settle()
  edit('/one', { runtime: FABRIC, version: '' })
  opened.resolve()
  await settle()
  expect(takeCalls().filter((call) => /^(libraries|fabric)/.test(call))).toEqual([expect.stringContaining('libraries'), 'fabric 0.15.11'])
})
