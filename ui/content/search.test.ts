/*
 * Checks the steps between raw files or market results and the rows of a list: files are grouped
 * into entries, known entries are merged into the shown ones, and titles are ranked by a keyword.
 * It also covers which ids after "@" open a project. The entries and files are small literals, so
 * each case shows just the ids, titles and paths that decide its outcome.
 */
import { expect, test } from 'vitest'
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import { groupLocalFiles } from './groupLocalFiles.ts'
import { mergeProjectEntries } from './mergeProjectEntries.ts'
import { createLocalEntry, type ProjectEntry } from './ProjectEntry.ts'
import { bigramSimilarity, rankByKeyword } from './rankByKeyword.ts'
import { getProjectReference } from './search/useSearchText.ts'

const file = (path: string, rest: Partial<ProjectFile> = {}): ProjectFile => ({ path, enabled: true, version: '1', mtime: 0, ...rest })
const entry = (id: string, rest: Partial<ProjectEntry> = {}) => createLocalEntry({ id, title: id, ...rest })
const names = (files: ProjectFile[]) => files.map(({ path }) => path)

test('what is installed shows in the result of a market', () => {
  const hit = entry('AAA', { title: 'Hit', downloadCount: 7, modrinthProjectId: 'AAA' })
  const copy = file('/other/a.jar')
  const own = entry('AAA', { title: 'Own', icon: 'own', modrinthProjectId: 'AAA', installed: [file('/a.jar')], files: [file('/a.jar'), copy] })
  // `own` is found by its id and fills in the row of `hit`, whereas "only known" matches no row
  // and must not add one.
  const [merged, ...others] = mergeProjectEntries([hit, entry('only here')], [own, entry('only known')])
  expect(merged).toMatchObject({ title: 'Own', icon: 'own', downloadCount: 7, installed: [{ path: '/a.jar' }] })
  expect(names(merged.files)).toEqual(['/a.jar', '/other/a.jar'])
  expect(others.map(({ id }) => id)).toEqual(['only here'])
  // The merge has to work on a copy, or the market's own list would change too.
  expect(hit.title).toBe('Hit')

  // Market data on the row, even an empty object, make it keep its own texts when an entry with
  // files is merged into it.
  const told = { ...hit, modrinth: {} as ProjectEntry['modrinth'] }
  expect(mergeProjectEntries([told], [own])[0]).toMatchObject({ title: 'Hit', installed: [{ path: '/a.jar' }] })
  const elsewhere = { ...own, installed: [], files: [copy] }
  // The same entry arrives twice, but files are united by path, so the copy is listed once.
  expect(mergeProjectEntries([told, elsewhere], [elsewhere])).toMatchObject([{ title: 'Hit', installed: [], files: [copy] }])
})

test('a pack with colours in its name is called what players read in the game', () => {
  const [pack] = groupLocalFiles([file('/§6§lGold§r 32x.zip')], ({ path }) => ({ id: path, title: path.slice(1) }))
  expect(pack).toMatchObject({ id: '/§6§lGold§r 32x.zip', title: 'Gold 32x.zip' })
})

test('what is installed shows in the rows of both markets', () => {
  const rows = [entry('M', { modrinthProjectId: 'M' }), entry('12', { curseforgeProjectId: 12 })]
  // The id leads to the row "M" only. The row "12" gets the file through the CurseForge id, as a
  // twin.
  const own = entry('M', { modrinthProjectId: 'M', curseforgeProjectId: 12, installed: [file('/a.jar')] })
  expect(mergeProjectEntries(rows, [own]).map(({ id, installed }) => [id, names(installed)])).toEqual([
    ['M', ['/a.jar']],
    ['12', ['/a.jar']],
  ])
})

test('a project is known by its CurseForge id before its Modrinth id', () => {
  const inBoth = entry('x', { curseforgeProjectId: 12, modrinthProjectId: 'M' })
  expect(mergeProjectEntries([entry('12'), inBoth], [])).toHaveLength(1)
  // The lookup tries the entry's id and then one market id. As 12 is present, "M" is never tried,
  // and a second row remains.
  expect(mergeProjectEntries([entry('M'), inBoth], [])).toHaveLength(2)
  expect(mergeProjectEntries([entry('M'), entry('y', { modrinthProjectId: 'M' })], [])).toHaveLength(1)
})

test('files of one project make one entry, which is off when all of them are', () => {
  // Drops the folders and digits, so "/a1", "/a2" and "/elsewhere/a3" all get the title "a".
  const describe = ({ path }: ProjectFile) => ({ id: path, title: path.replace(/.*\/|\d/g, '') })
  const old = file('/a1', { enabled: false, curseforge: { projectId: 5, fileId: 1 } })
  // "/renamed" has another title and joins the first entry only through project 5.
  const files = [old, file('/a2'), file('/renamed', { curseforge: { projectId: 5, fileId: 2 } }), file('/elsewhere/a3'), file('/elsewhere/b')]
  const [a, b, ...others] = groupLocalFiles(files, describe, ({ path }) => !path.startsWith('/elsewhere'))
  expect(a.disabled).toBe(false)
  expect(groupLocalFiles([old], describe)[0].disabled).toBe(true)
  expect(names(a.installed)).toEqual(['/a1', '/a2', '/renamed'])
  expect(names(a.files)).toEqual([...names(a.installed), '/elsewhere/a3'])
  expect([b.installed, others]).toEqual([[], []])
})

test('two projects of the same name make two entries', () => {
  const [one, other, sister] = ['A', 'B', 'A'].map((projectId, index) => file(`/${index}`, { modrinth: { projectId, versionId: `${index}` } }))
  // All titles are equal. "/1" conflicts with project A, so it starts an entry and takes over the
  // key "Bags". "/2" is turned away there but finds its entry by the key "A", and "/own", which
  // has only the title, joins "/1".
  const entries = groupLocalFiles([one, other, sister, file('/own')], ({ modrinth }) => ({ id: modrinth?.projectId ?? 'Bags', title: 'Bags' }))
  expect(entries.map(({ installed }) => names(installed))).toEqual([
    ['/0', '/2'],
    ['/1', '/own'],
  ])
})

test('titles that are like the keyword come first', () => {
  // Case counts: of seven pairs in each text, only "pt", "ti", "in" and "ne" match, which gives 2
  // * 4 / 14.
  expect(bigramSimilarity('OptiFine', 'optifine')).toBe(8 / 14)
  expect([bigramSimilarity('a b', 'ab'), bigramSimilarity('a', 'ab'), bigramSimilarity('aaa', 'aa')]).toEqual([1, 0, 2 / 3])
  const items = ['Other', 'Sodium Extra', 'Sodium', 'Another'].map((title) => entry(title))
  // "Sodium" scores 8 / 10 and "Sodium Extra" 8 / 15, as the longer title has more pairs. The
  // other two score 0 and keep their order.
  expect(rankByKeyword('sodium', items).map(({ id }) => id)).toEqual(['Sodium', 'Sodium Extra', 'Other', 'Another'])
  expect(rankByKeyword('', items)).toBe(items)
})

test.each([
  ['123456789', 'curseforge:123456789'],
  ['12345678', 'curseforge:12345678'],
  ['1234567890', undefined],
  ['AANobbMI', 'modrinth:AANobbMI'],
  ['AANobbM', undefined],
  ['', undefined],
])('"@%s" opens %s', (id, project) => {
  // Eight digits would fit both patterns; the one for CurseForge is tested first and wins.
  expect(getProjectReference(id)).toBe(project)
})
