// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { computed, nextTick, ref } from 'vue'
import type { ModFile } from '../../instance/mods/ModFile.ts'

const calls = vi.hoisted(() => [] as unknown[][])
vi.mock('vue', async (load) => ({ ...(await load<typeof import('vue')>()), provide: () => {} }))
vi.mock('../../shell/services/useService.ts', () => ({
  useService: () =>
    new Proxy(
      {},
      {
        get:
          (_, name: string) =>
          async (...args: unknown[]) =>
            void calls.push([name, ...args]),
      },
    ),
}))
vi.mock('../../shell/cache/fetchCache.ts', () => ({
  useCachedFetch({ key }: { key: unknown }) {
    const data = computed(() => (key === '/optifine-versions' ? BUILDS : typeof key === 'function' && key()))
    return { data, isValidating: ref(false) }
  },
}))
const { useOptifineProject } = await import('./useOptifineProject.ts')

const BUILDS = [
  { mcversion: '1.8.0', type: 'HD_U', patch: 'H8' },
  { mcversion: '1.8.0', type: 'HD_U', patch: 'I7' },
  { mcversion: '1.20.1', type: 'HD_U', patch: 'I6' },
]
const file = (fileName: string, version: string) => ({ path: `/mods/${fileName}`, fileName, version }) as ModFile

afterEach(() => void calls.splice(0))

function setUp(runtime: object, ...installed: ModFile[]) {
  const mod = { id: 'OptiFine', title: 'Optifine', installed, files: installed } as never
  const record =
    (name: string) =>
    (files: ModFile[], ...rest: string[]) =>
      calls.push([name, files.map(({ fileName }) => fileName), ...rest])
  const options = { mod, instancePath: '/game', runtime: { minecraft: '1.8', ...runtime }, uninstall: record('uninstall'), removeOld: record('removeOld') }
  return useOptifineProject(options)
}

test('without Forge, a build becomes part of the version that starts', async () => {
  const { versions, install, remove } = setUp({ optifine: 'HD_U_H8' })
  expect(versions.value).toMatchObject([
    { id: '1.8.0_HD_U_I7', installed: false },
    { id: '1.8.0_HD_U_H8', installed: true },
  ])
  await install(versions.value[0]!)
  remove()
  await nextTick()
  expect(calls).toEqual(['HD_U_I7', ''].map((optifine) => ['editInstance', { instancePath: '/game', runtime: { minecraft: '1.8', optifine } }]))
})

test('one that is part of the version is changed there, also beside Forge', async () => {
  const { versions, install } = setUp({ forge: '11', optifine: 'HD_U_H8' })
  await install(versions.value[0]!)
  expect(calls).toEqual([['editInstance', { instancePath: '/game', runtime: { minecraft: '1.8', forge: '11', optifine: 'HD_U_I7' } }]])
})

test('beside Forge, the new file comes before the old one goes, unless both are one', async () => {
  const { versions, selectedVersion, install } = setUp(
    { forge: '11' },
    file('OptiFine-1.8.0_HD_U_H8.jar', 'HD_U_H8'),
    file('OptiFine-1.8.0_HD_U_I7.jar', 'HD_U_I7'),
  )
  selectedVersion.value = versions.value[1]
  const changelog = '/optifine-changelog/1.8.0_HD_U_H8'
  expect(versions.value[1]).toMatchObject({ id: '/mods/OptiFine-1.8.0_HD_U_H8.jar', installed: true, changelog })
  await install(versions.value[0]!)
  expect(calls).toEqual([
    ['installOptifineAsMod', { ...BUILDS[1], instancePath: '/game' }],
    ['removeOld', ['OptiFine-1.8.0_HD_U_H8.jar'], '/game', 'OptiFine-1.8.0_HD_U_I7.jar'],
  ])
})

test('no build is left to load, wherever it was', async () => {
  setUp({ forge: '11', optifine: 'HD_U_I7' }, file('OptiFine-1.8.0_HD_U_H8.jar', 'HD_U_H8'), file('own.jar', 'HD_U_I7')).remove()
  await nextTick()
  expect(calls).toEqual([
    ['editInstance', { instancePath: '/game', runtime: { minecraft: '1.8', forge: '11', optifine: '' } }],
    ['uninstall', ['OptiFine-1.8.0_HD_U_H8.jar', 'own.jar']],
  ])
})

test('a game with Fabric is offered none, but can get rid of one', () => {
  expect(setUp({ fabricLoader: '0.15' }).versions.value).toEqual([])
  expect(setUp({ fabricLoader: '0.15', optifine: 'HD_U_H8' }).versions.value).toMatchObject([{ installed: true }])
})
