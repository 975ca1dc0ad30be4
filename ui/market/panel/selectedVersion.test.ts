import { effectScope, nextTick, ref, shallowReactive } from 'vue'
import { expect, test, vi } from 'vitest'
import type { ProjectDetail, ProjectVersion } from './ProjectDetail.ts'
import { useInstalledVersionState } from './useInstalledVersionState.ts'
import { useSelectedVersion } from './useSelectedVersion.ts'

vi.mock('vue', async (load) => ({ ...(await load<typeof import('vue')>()), inject: (_: unknown, create: () => unknown) => create() }))

const list = (...names: string[]) => names.map((name) => ({ id: name.replace('*', ''), installed: name.endsWith('*') }) as ProjectVersion)
const detail = (id: string) => ({ id }) as ProjectDetail

test('the installed version is selected, until the user chooses another or looks at another project', async () => {
  const source = shallowReactive({ detail: detail('a'), versions: list('3', '2*', '1'), loading: false })
  const selected = effectScope().run(() => useSelectedVersion(source))!
  expect(selected.value?.id).toBe('2')

  selected.value = source.versions[2]
  // The project's description arrives after the user's choice, with a new list of versions.
  Object.assign(source, { detail: detail('a'), versions: list('3', '2*', '1') })
  await nextTick()
  expect(selected.value?.id).toBe('1')
  source.versions = list('3', '2', '1*')
  await nextTick()
  expect(selected.value).toMatchObject({ id: '1', installed: true })
  // An upgrade of all mods has installed another version.
  source.versions = list('3*', '2', '1')
  await nextTick()
  expect(selected.value?.id).toBe('3')

  Object.assign(source, { detail: detail('b'), versions: list('3', '1') })
  await nextTick()
  expect(selected.value?.id).toBe('3')
  source.versions = []
  await nextTick()
  expect(selected.value).toBeUndefined()
  // When the user goes back to an older version, the newer one may stay installed, but disabled.
  source.versions = list('3*', '2*').map((version) => ({ ...version, disabled: version.id === '3' }))
  await nextTick()
  expect(selected.value?.id).toBe('2')
  Object.assign(source, { detail: detail('b'), versions: list('3*', '2*').map((version) => ({ ...version, disabled: true })) })
  await nextTick()
  expect(selected.value?.id).toBe('2')
})

test('a file that no market knows stays selected when it is switched off', async () => {
  const source = shallowReactive({
    detail: detail('a'),
    versions: list('/1.jar.disabled*', '/2.jar*').map((version, index) => ({ ...version, disabled: !index })),
  })
  const selected = effectScope().run(() => useSelectedVersion(source))!
  expect(selected.value?.id).toBe('/2.jar')
  source.versions = list('/1.jar.disabled*', '/2.jar.disabled*').map((version) => ({ ...version, disabled: true }))
  await nextTick()
  expect(selected.value?.id).toBe('/2.jar.disabled')
})

test.each([
  ['7', { curseforge: { projectId: 1, fileId: 7 } }],
  ['x', { modrinth: { projectId: 'p', versionId: 'x' } }],
  ['/a.jar', {}],
])('the file of version %s is switched or deleted, and no other', (id, market) => {
  const file = { path: '/a.jar', version: '', mtime: 0, enabled: true, ...market }
  const older = { ...file, path: '/older.jar', modrinth: undefined, curseforge: undefined }
  const [enable, disable] = [vi.fn(), vi.fn()]
  const updating = ref(false)
  const state = useInstalledVersionState(ref(list(id)[0]), ref([older, file]), updating, enable, disable)
  expect(state.file.value).toEqual(file)
  state.enabled.value = false
  expect([state.installed.value, state.enabled.value, updating.value]).toEqual([true, true, true])
  expect([disable.mock.calls, enable.mock.calls]).toEqual([[[file]], []])
})
