/*
 * Checks how versions are split by kind and type.
 */
import { expect, test } from 'vitest'
import { pickVersions } from './pickVersions.ts'

test('the newest finished version of each kind stands before the others', () => {
  const version = (id: string, type: string, game = '1.20.1') => ({ id, name: id, version_type: type, game_versions: [game], loaders: ['forge'] })
  // a, b and c share a kind, whose first release is b. The type of e is unknown, so its kind
  // features nothing.
  const versions = [version('a', 'beta'), version('b', 'release'), version('c', 'release'), version('d', 'alpha', '1.21'), version('e', 'odd', '1.22')]
  const { featured, others } = pickVersions(versions)
  expect([featured, others].map((list) => list.map(({ id }) => id))).toEqual([
    ['b', 'd'],
    ['a', 'c', 'e'],
  ])
})
