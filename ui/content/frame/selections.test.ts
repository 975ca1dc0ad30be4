import { expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { createLocalEntry } from '../ProjectEntry.ts'
import { getProjectIds } from './getProjectIds.ts'
import { listRange } from './selections.ts'
import { useFollowedFiles } from './useFollowedFiles.ts'

const [a, b, c] = ['a', 'b', 'c'].map((id) => createLocalEntry({ id, title: id }))
const items = ['enabled', a, 'disabled', b, c]

test.each([
  [a, c, [a, b, c]],
  [c, b, [b, c]],
  [undefined, b, [a, b]],
])('a range has the projects between its ends, in either direction', (from, to, range) => {
  expect(listRange(items, from, to)).toEqual(range)
})

test('whoever has the file of a selected entry takes its place, also when it was away for a moment', async () => {
  const entry = (id: string, path: string, hash = path, modrinth = { projectId: hash, versionId: '' }) =>
    createLocalEntry({ id, title: id, installed: [{ path, hash, modrinth, enabled: true, version: '', mtime: 0 }] })
  const [entries, ids] = [ref([entry('lamp', 'lamp.jar'), entry('torch', 'torch.jar')]), ref(['lamp', 'torch'])]
  useFollowedFiles(() => entries.value, () => ids.value, (oldId, newId) => (ids.value = ids.value.map((id) => (id === oldId ? newId : id))))
  const steps = [[entry('AANobbMI', 'lamp.jar'), entry('torch', 'torch.jar')], [entry('AANobbMI', 'lamp.jar')], [entry('torch.jar.disabled', 'torch.jar.disabled', 'torch.jar')]]
  const next = entry('torch-2.jar', 'torch-2.jar', 'other', { projectId: 'torch.jar', versionId: '2' })
  for (const step of [...steps, [next]]) {
    entries.value = step
    await nextTick()
  }
  expect(ids.value).toEqual(['AANobbMI', 'torch-2.jar'])
})

test.each([
  ['curseforge:12345', undefined, ['', 12345]],
  ['modrinth:AANobbMI', undefined, ['AANobbMI', undefined]],
  ['a', { ...a, modrinthProjectId: 'x', curseforgeProjectId: 7 }, ['x', 7]],
])('"%s" names a project of a market', (selectedId, item, ids) => {
  expect(Object.values(getProjectIds(selectedId, item))).toEqual(ids)
})
