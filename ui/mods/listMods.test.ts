import { expect, test } from 'vitest'
import { createLocalEntry, type ProjectEntry } from '../content/ProjectEntry.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { listMarketMods } from './listMods.ts'

/** Creates a test mod for each character. Upper-case letters are installed mods, and digits are mods without a file for the game. */
const entries = (ids: string) =>
  [...ids].map((id): ProjectEntry<ModFile> =>
    createLocalEntry({ id: id.toLowerCase(), title: id, installed: /[A-Z]/.test(id) ? [{} as ModFile] : [], unsupported: /\d/.test(id) }),
  )

test('what is installed stands first when the markets answer, and from then on nothing moves', () => {
  let list = listMarketMods([], true, 'one')
  const show = (ids: string, answer: string, installedFirst = true) => {
    list = listMarketMods(entries(ids), installedFirst, answer, list)
    return list.rows.map((row) => (typeof row === 'string' ? '|' : row.title)).join('')
  }
  expect(show('ab1Cd', 'one')).toBe('Cabd|1')
  expect(show('aB1Cd', 'one')).toBe('CaBd|1')
  expect(show('aB1CdeF', 'one')).toBe('CaBdeF|1')
  expect(show('aB1CdeF', 'two')).toBe('BCFade|1')
  expect(show('aB1CdeF', 'three', false)).toBe('aBCdeF|1')
})
