/*
 * Checks which paths count as inside a folder, and which spellings count as one place on the
 * current platform.
 */
import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { isSamePath } from './isSamePath.ts'
import { resolveInside } from './resolveInside.ts'

test('a path from outside never leads out of its folder', () => {
  const root = resolve('/games/pack')
  // `..a/b` stays inside, because `..a` is an ordinary name.
  for (const path of ['mods/a.jar', './a/../b', '..a/b', root, resolve(root, 'mods')]) {
    expect(resolveInside(root, path)).toBe(resolve(root, path))
  }
  // `/games/pack2/a` begins with the text of the root, but relative to it is `../pack2/a`.
  for (const path of ['..', '../pack2', 'a/../../b', '/etc/passwd', '/games/pack2/a']) {
    expect(() => resolveInside(root, path)).toThrow('lies outside')
  }
})

test.each([
  ['/games/pack', '/games/other/../pack/', true],
  ['/games/pack', '/games/pack2', false],
  ['/games/Grün', '/GAMES/GRÜN', process.platform === 'win32' || process.platform === 'darwin'],
  ['C:\\games\\pack', 'C:/games/pack', process.platform === 'win32'],
])('%s and %s are one place: %s', (a, b, isSame) => expect(isSamePath(a, b)).toBe(isSame))
