import { expect, test } from 'vitest'
import { forgetGame, useKept } from './useKept.ts'

test('a game that lies where a deleted one lay begins anew, and takes nothing from the others', () => {
  const [first, second] = ['/games/Sky', '/games/Sky 2'].map((path) => useKept(() => ['keyword', path], ''))
  first!.value = second!.value = 'map'
  forgetGame('/games/Sky')
  expect([first!.value, second!.value]).toEqual(['', 'map'])
})
