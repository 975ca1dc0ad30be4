/*
 * Checks which web addresses are recognized as a project's page at one of the markets, and what is
 * read from them.
 */
import { expect, test, vi } from 'vitest'
import { readProjectAddress } from './useDescriptionLinks.ts'

// Reading an address needs no market client, so an empty module takes their place.
vi.mock('../clients.ts', () => ({}))

test.each([
  ['https://modrinth.com/mod/sodium/version/1', ['modrinth', 'sodium']],
  ['https://modrinth.com/shader/bsl', ['modrinth', 'bsl']],
  ['https://www.curseforge.com/minecraft/texture-packs/faithful?a=b', ['curseforge', 'faithful', 12]],
  ['https://www.curseforge.com/minecraft/shaders/bsl', ['curseforge', 'bsl', 6552]],
  ['https://modrinth.com/modpacks', []],
  ['https://modrinth.com/modpack/fabulous', []],
  ['https://www.curseforge.com/minecraft/modpacks/rlcraft', []],
  ['https://modrinth.com.evil.test/mod/sodium', []],
  ['/mod/sodium', []],
])('%s is about %j', (address, project) => {
  // Compares the values in the order market, slug, class id. An ignored address gives an empty
  // list.
  expect(Object.values(readProjectAddress(address) ?? {})).toEqual(project)
})
