/*
 * Checks which projects a range covers, what stays selected and picked when the state of a page
 * changes, and which market ids a selected id stands for. The cases for `followSelection` start
 * from one state with three entries, of which one is selected and two are picked, and pass it
 * together with a changed copy. The states are plain objects, so no page has to be mounted.
 */
import { expect, test } from 'vitest'
import { createLocalEntry } from '../ProjectEntry.ts'
import { followSelection } from './followSelection.ts'
import { getProjectIds } from './getProjectIds.ts'
import { listRange, select } from './selections.ts'

const [a, b, c] = ['a', 'b', 'c'].map((id) => createLocalEntry({ id, title: id }))
/**
 * Titles take up places in the list but are no projects. Without a start, `indexOf` gives -1,
 * which is raised to 0, so the range up to `b` is cut from places 0 to 3 and keeps only `a` and
 * `b`.
 */
const items = ['enabled', a, 'disabled', b, c]

test.each([
  [a, c, [a, b, c]],
  [c, b, [b, c]],
  [undefined, b, [a, b]],
])('a range has the projects between its ends, in either direction', (from, to, range) => {
  expect(listRange(items, from, to)).toEqual(range)
})

/**
 * The path also serves as hash and project id unless they are given, so an entry with a new id but
 * the path "lamp.jar" still has the file of `lamp`.
 */
const entry = (id: string, path = `${id}.jar`, hash = path, modrinth = { projectId: hash, versionId: '' }) =>
  createLocalEntry({ id, title: id, installed: [{ path, hash, modrinth, enabled: true, version: '', mtime: 0 }] })
const [lamp, torch, bee] = ['lamp', 'torch', 'bee'].map((id) => entry(id))
const open = {
  path: '/mods',
  list: 'installed',
  isLocal: true,
  items: [],
  id: 'modrinth:any',
  last: '',
  picked: select([]),
  files: new Map(),
  project: 'modrinth:any',
}
const start = followSelection(open, { ...open, items: [lamp, torch, bee] })
const both = { ...start, id: 'lamp', picked: select([lamp!, torch!]) }

test.each([
  ['stay in a list without them', both, { items: [bee] }, 'lamp', ['lamp', 'torch']],
  ['stay when a link leads to the page that is open', both, { id: '' }, 'lamp', ['lamp', 'torch']],
  ['stay when a link leads to one of them', both, { id: 'torch' }, 'torch', ['lamp', 'torch']],
  ['give way to the project of a link', both, { id: 'modrinth:AANobbMI' }, 'modrinth:AANobbMI', []],
  ['give way to the first of a list that was empty', { ...both, items: [] }, { items: [bee, lamp] }, 'bee', []],
  ['stay when such a list begins with a title', { ...both, items: [] }, { items: ['enabled', bee] }, 'lamp', ['lamp', 'torch']],
  ['end with the page', both, { path: '/save', id: '' }, '', []],
  ['are one in the other list', both, { isLocal: false }, 'lamp', []],
  ['are what was last selected there', both, { isLocal: false, list: 'market', id: '', last: 'bee' }, 'bee', []],
  ['are what was last selected in a list that was empty', { ...both, items: [] }, { items: [torch, bee], last: 'bee' }, 'bee', []],
  [
    'stay when a market recognises the one that is selected but not picked',
    { ...both, picked: select([torch!]) },
    { items: [entry('AANobbMI', 'lamp.jar'), torch] },
    'AANobbMI',
    ['torch'],
  ],
])('the selected and the picked projects %s', (_, before, change, id, picked) => {
  // The change is laid over the state before it, so whatever a row does not name stays equal on
  // both sides.
  const after = followSelection(before, { ...before, ...change })
  expect([after.id, [...after.picked.keys()]]).toEqual([id, picked])
})

test('whoever has the file of a selected entry takes its place, also when it was away for a moment', () => {
  // `torch` is missing in the second step. In the third its path is new, but hash and project id
  // still match; `next` then shares nothing but the project id.
  const steps = [[entry('AANobbMI', 'lamp.jar'), torch], [entry('AANobbMI', 'lamp.jar')], [entry('torch.jar.disabled', 'torch.jar.disabled', 'torch.jar')]]
  const next = entry('torch-2.jar', 'torch-2.jar', 'other', { projectId: 'torch.jar', versionId: '2' })
  // Each result is the starting point of the next step, so a file has to be remembered while its
  // entry is away.
  const { id, picked, project } = [...steps, [next]].reduce((before, items) => followSelection(before, { ...before, items }), both)
  expect([id, ...picked.keys()]).toEqual(['AANobbMI', 'AANobbMI', 'torch-2.jar'])
  expect(project).toBe(both.project)
})

test.each([
  ['curseforge:12345', undefined, ['', 12345]],
  ['modrinth:AANobbMI', undefined, ['AANobbMI', undefined]],
  ['a', { ...a, modrinthProjectId: 'x', curseforgeProjectId: 7 }, ['x', 7]],
])('"%s" names a project of a market', (selectedId, item, ids) => {
  // The values come in the order Modrinth, CurseForge. "a" names no market, so both ids are taken
  // from the item.
  expect(Object.values(getProjectIds(selectedId, item))).toEqual(ids)
})
