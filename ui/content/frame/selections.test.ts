import { expect, test } from 'vitest'
import { createLocalEntry } from '../ProjectEntry.ts'
import { getProjectIds } from './getProjectIds.ts'
import { listRange } from './selections.ts'

const [a, b, c] = ['a', 'b', 'c'].map((id) => createLocalEntry({ id, title: id }))
const items = ['enabled', a, 'disabled', b, c]

test.each([
  [a, c, [a, b, c]],
  [c, b, [b, c]],
  [undefined, b, [a, b]],
])('a range has the projects between its ends, in either direction', (from, to, range) => {
  expect(listRange(items, from, to)).toEqual(range)
})

test.each([
  ['curseforge:12345', undefined, ['', 12345]],
  ['modrinth:AANobbMI', undefined, ['AANobbMI', undefined]],
  ['a', { ...a, modrinthProjectId: 'x', curseforgeProjectId: 7 }, ['x', 7]],
])('"%s" names a project of a market', (selectedId, item, ids) => {
  expect(Object.values(getProjectIds(selectedId, item))).toEqual(ids)
})
