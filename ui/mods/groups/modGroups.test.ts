/*
 * Checks the groups of mods on two small groups that share the file y.jar: how they are listed,
 * edited, turned into rules and applied to other instances. The last test moves groups from an
 * older storage format. The groups are plain records of a color and file names by group name, and
 * the edits return a record instead of being read back from `groups`.
 */
import { expect, test } from 'vitest'
import { createLocalEntry } from '../../content/ProjectEntry.ts'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { addGroup, applyRules, collectRules, getGroupOfFiles, listGroups, moveToGroup, renameGroup, type ModGroups } from './modGroups.ts'
import { moveOldGroups } from './moveOldGroups.ts'

const entry = (name: string, mtime = 0) => {
  const file = { fileName: `${name}.jar`, modId: name, mtime } as ModFile
  return createLocalEntry<ModFile>({ id: name, title: name, installed: [file], files: [file] })
}
const groups = { A: { color: '', files: ['x.jar', 'y.jar'] }, B: { color: 'red', files: ['y.jar', 'z.jar'] } }
const getFiles = (record: object) => Object.fromEntries(Object.entries(record).map(([name, { files }]) => [name, files]))

test('groups stand before the other mods, or where their newest one would', () => {
  const items = [entry('x', 1), entry('free', 5), entry('y', 9), entry('z.jar.disabled'.replace('.jar', ''), 2)]
  // A disabled file still belongs to the group that lists it as 'z.jar'.
  items[3].installed[0].fileName = 'z.jar.disabled'
  const list = (sort: string) =>
    listGroups(items, getGroupOfFiles(groups), sort).map((item) => ('projects' in item ? [item.name, ...item.projects.map(({ id }) => id)] : item.id))
  // y.jar is in both groups but is listed only in B, the later one.
  expect(list('')).toEqual([['A', 'x'], ['B', 'y', 'z.disabled'], 'free'])
  // The newest times are 9 in B, 5 for the free mod and 1 in A, which gives this order.
  expect(list('time_desc')).toEqual([['B', 'y', 'z.disabled'], 'free', ['A', 'x']])
})

test('files make a group, move to another, and stay when groups are joined', () => {
  expect(getFiles(addGroup(groups, ['a.jar', 'b.jar.disabled']))).toMatchObject({ 'a.jar,b.jar': ['a.jar', 'b.jar'] })
  // Moving takes the file out of B, and A does not get it twice.
  expect(getFiles(moveToGroup(groups, 'y.jar', 'A'))).toEqual({ A: ['x.jar', 'y.jar'], B: ['z.jar'] })
  // The joined group keeps the color and file order of B, followed by the files that only A had.
  expect(renameGroup(groups, 'A', 'B')).toEqual({ B: { color: 'red', files: ['y.jar', 'z.jar', 'x.jar'] } })
  expect(Object.keys(renameGroup(groups, 'A', 'C'))).toEqual(['B', 'C'])
  // Every object inherits `constructor`, so this name must not be taken for an existing group. The
  // same record comes back.
  expect(renameGroup(groups, 'constructor', 'C')).toBe(groups)
})

test('rules take groups to other instances', () => {
  // Rules hold ids of mods instead of file names. Earlier rules stay, also for mods that are
  // absent here, and a mod without a group adds none.
  const rules = collectRules({ A: ['old'], C: ['w'] }, getGroupOfFiles(groups), [entry('x'), entry('z'), entry('free')])
  expect(rules).toEqual({ A: ['old', 'x'], C: ['w'], B: ['z'] })
  expect(getFiles(applyRules(groups, { C: ['x', 'w'] }, [entry('x'), entry('w'), entry('y')]))).toEqual({ A: ['x.jar'], B: ['z.jar'], C: ['x.jar', 'w.jar'] })
  // Without a matching mod the same record is returned, so a caller can tell that nothing changed.
  expect(applyRules(groups, { C: ['elsewhere'] }, [entry('x')])).toBe(groups)
})

test('the groups that an earlier version kept reach their games, also behind one that is gone', async () => {
  const stored = new Map([['modsGrouping', JSON.stringify({ gone: { 'a.jar': 'Old' }, here: { 'b.jar': 'Animals', 'c.jar': 'Animals' } })]])
  const storage = { getItem: (key: string) => stored.get(key) ?? null, setItem: stored.set.bind(stored), removeItem: stored.delete.bind(stored) }
  const saved: Record<string, ModGroups> = {}
  const save = async (path: string, groups: ModGroups) => {
    // The failing path comes first, to show that the next one is saved all the same.
    if (path === 'gone') throw new Error('The folder is gone')
    saved[path] = groups
  }
  await moveOldGroups(storage as unknown as Storage, async () => ({}), save)
  expect(saved).toEqual({ here: { Animals: { color: '', files: ['b.jar', 'c.jar'] } } })
  // Only the groups that could not be saved remain in the storage.
  expect([...stored.values()]).toEqual([JSON.stringify({ gone: { 'a.jar': 'Old' } })])
})
