/*
 * Checks how side bar entries are moved, grouped and matched with the existing instances. The
 * tests share one arrangement, and the table's results are computed while the table is built, so
 * the functions must return a new arrangement and leave their argument unchanged.
 */
import { expect, test } from 'vitest'
import { group, keepPlaces, move, synchronise, type SideBarEntry } from './arrangement.ts'

const createGroup = (id: string, ...instances: string[]) => ({ id, name: id, color: '', instances })
/** Replaces each group by the array of its instances, to compare arrangements. */
const show = (entries: SideBarEntry[]) => entries.map((entry) => (typeof entry === 'string' ? entry : entry.instances))

/**
 * Group `g` keeps a member when it loses one, whereas `h` becomes empty and has to vanish.
 */
const entries = ['/a', createGroup('g', '/b', '/c'), '/d', createGroup('h', '/e')]

// The last argument of `move` puts the entry before the target if true, and after it if false.
// Groups do not nest: `h` dropped beside `/b` lands beside the whole of `g`.
test.each<[string, SideBarEntry[], (string | string[])[]]>([
  ['an instance before another', move(entries, '/d', '/a', true), ['/d', '/a', ['/b', '/c'], ['/e']]],
  ['after another', move(entries, '/a', '/d', false), [['/b', '/c'], '/d', '/a', ['/e']]],
  ['into an open group', move(entries, '/a', '/c', true), [['/b', '/a', '/c'], '/d', ['/e']]],
  ['within its group', move(entries, '/b', '/c', false), ['/a', ['/c', '/b'], '/d', ['/e']]],
  ['out of its group', move(entries, '/b', 'g', false), ['/a', ['/c'], '/b', '/d', ['/e']]],
  ['the last one out of its group', move(entries, '/e', 'h', true), ['/a', ['/b', '/c'], '/d', '/e']],
  ['a group', move(entries, 'h', '/a', true), [['/e'], '/a', ['/b', '/c'], '/d']],
  ['a group beside a member of another', move(entries, 'h', '/b', true), ['/a', ['/e'], ['/b', '/c'], '/d']],
  ['a group beside its own member', move(entries, 'g', '/b', true), show(entries)],
  ['beside something unknown', move(entries, '/a', '/x', true), show(entries)],
  ['something unknown', move(entries, '/x', '/a', true), show(entries)],

  ['two make a group', group(entries, '/a', '/d'), [['/b', '/c'], ['/d', '/a'], ['/e']]],
  ['into a group', group(entries, '/a', 'g'), [['/b', '/c', '/a'], '/d', ['/e']]],
  ['to the end of its own group', group(entries, '/b', 'g'), ['/a', ['/c', '/b'], '/d', ['/e']]],
  ['alone into its own group', group(entries, '/e', 'h'), show(entries)],
  ['from one group to another', group(entries, '/e', 'g'), ['/a', ['/b', '/c', '/e'], '/d']],
  ['a group into a group', group(entries, 'h', 'g'), show(entries)],
  ['onto itself', group(entries, '/a', '/a'), show(entries)],
  ['into something unknown', group(entries, '/a', '/x'), show(entries)],
])('%s', (_, result, expected) => {
  expect(show(result)).toEqual(expected)
})

test('the arrangement follows the instances', () => {
  expect(show(synchronise([], ['/b', '/a']))).toEqual(['/b', '/a'])
  // The first place of a duplicate wins, so the second `/a` and group `i` disappear. `/d` and `/e`
  // are not in the list and go, `h` with them, and `/new` is added at the end.
  expect(show(synchronise([...entries, '/a', createGroup('i', '/b')], ['/new', '/c', '/a', '/b']))).toEqual(['/a', ['/b', '/c'], '/new'])
})

test('an instance that is away comes back to its place, and one that was removed does not', () => {
  // `/b`, `/c` and `/e` are absent from the second argument but keep their places. Only `/d` is
  // named as removed.
  expect(show(keepPlaces(entries, ['/a', '/new'], ['/d']))).toEqual(['/a', ['/b', '/c'], ['/e'], '/new'])
})

test('wherever something is dropped, every instance stands in one place', () => {
  const ids = ['/a', '/b', '/c', '/d', '/e', 'g', 'h']
  for (const dragged of ids) {
    for (const target of ids) {
      for (const result of [move(entries, dragged, target, true), move(entries, dragged, target, false), group(entries, dragged, target)]) {
        expect(show(result).flat().sort()).toEqual(['/a', '/b', '/c', '/d', '/e'])
        // `flat()` hides an empty group from the comparison above, so this needs its own check.
        expect(show(result)).not.toContainEqual([])
      }
    }
  }
})
