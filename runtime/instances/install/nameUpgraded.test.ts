import { expect, test } from 'vitest'
import { nameUpgraded } from './nameUpgraded.ts'

test.each([
  ['Sky-1.0', '1.0', 'Sky-2.0'],
  ['Sea-1.0', '1.0', 'Sea-2.0-1'],
  ['Sky-1.0 with Robin', '1.0', 'Sky-1.0 with Robin'],
  ['Server-10.0.0.5', '1.0', 'Server-10.0.0.5'],
  ['Sky-1.0', '', 'Sky-1.0'],
])('%s of version %s becomes %s', (name, modpackVersion, expected) => {
  const game = { name, modpackVersion, path: '/a' } as never
  expect(nameUpgraded(game, '2.0', [game, { name: 'Sea-2.0', path: '/b' } as never])).toBe(expected)
})
