/*
 * Feeds small pieces of metadata through createModFileReader and compares the resulting mods.
 * Covered are the choice between several loaders' metadata, the fallbacks for missing or invalid
 * fields, and the side that getModSide derives from the result. An instance with just a Minecraft
 * version has the default reading order.
 */
import { expect, test, vi } from 'vitest'
import type { Resource } from '#shared/resources/Resource'
import { getModSide } from '../../mods/getModSide.ts'
import { createModFileReader } from './getModFileFromResource.ts'

// The reader warns when it has to give up on a mod's metadata, as in the row whose "provides"
// contains null.
vi.spyOn(console, 'warn').mockReturnValue()

/**
 * The first four characters of this hash end up in the fallback id "foo.jarabcd".
 */
const toResource = (metadata: object, path = '/mods/foo.jar') => ({ path, fileName: 'foo.jar', hash: 'abcdef', metadata }) as Resource
const both = toResource({ fabric: { id: 'f', version: '1', name: 'Fab' }, forge: { modid: 'g', version: '2', name: 'For' } })

test('what a mod says to the loader of its instance counts', () => {
  // The same file is "g" for Forge and "f" for Fabric, while the list of its loaders keeps one
  // fixed order.
  expect(createModFileReader({ minecraft: '1', forge: '1' })(both)).toMatchObject({ modId: 'g', name: 'For', version: '2', modLoaders: ['forge', 'fabric'] })
  expect(createModFileReader({ minecraft: '1', fabricLoader: '1' })(both)).toMatchObject({
    modId: 'f',
    name: 'Fab',
    version: '1',
    modLoaders: ['forge', 'fabric'],
  })
})

// Where entries of `modsToml` disagree, the later link wins: home "a" is replaced by "b". Lists of
// licenses or sources give their first item, and "One, Two" stays a single author.
test.each([
  [{}, { modId: 'foo.jarabcd', name: 'foo.jar', version: '?', modLoaders: [] }],
  [
    { fabric: [{ id: 'a', authors: ['A', { name: 'B' }, null], contact: { homepage: 'h', sources: ['s', 't'] }, license: ['MIT', 'X'] }] },
    { name: 'a', authors: ['A', 'B'], links: { home: 'h', sources: 's' }, license: { name: 'MIT' } },
  ],
  [
    { quilt: { quilt_loader: { id: 'q', metadata: { contributors: { Q: 'Owner' }, license: { id: 'MIT', url: 'u' } } } } },
    { name: 'q', authors: ['Q'], license: { name: 'MIT', url: 'u' } },
  ],
  [{ forge: { modid: 'm', modsToml: [{ displayURL: 'a' }, { displayURL: 'b', issueTrackerURL: 'i' }] } }, { links: { home: 'b', issues: 'i' } }],
  [{ neoforge: { modid: 'n', displayName: 'Neo', authors: 'One, Two' } }, { modId: 'n', name: 'Neo', authors: ['One, Two'] }],
  [{ liteloader: { name: 'Lite', author: 'L' } }, { modId: 'Lite', authors: ['L'], version: '?' }],
  // Invalid metadata affects only the mod that contains it.
  [{ fabric: { id: 'a', name: { text: 'no' }, description: 5, depends: 'b' } }, { name: 'foo.jar', description: '5' }],
  [{ quilt: { quilt_loader: { id: 'a', provides: [null] } } }, { modId: 'foo.jarabcd' }],
])('reads %j', (metadata, expected) => {
  // Fields that a row does not mention are not compared.
  expect(createModFileReader({ minecraft: '1' })(toResource(metadata))).toMatchObject(expected)
})

// Fabric's environment also counts when asking for Forge, but NeoForge's dependencies say nothing
// about Fabric. Entries for CLIENT and SERVER in one file add up to BOTH.
test.each([
  ['forge', { fabric: { environment: 'client' } }, 'CLIENT'],
  ['quilt', { quilt: { minecraft: { environment: 'dedicated_server' } } }, 'SERVER'],
  ['forge', { forge: { modsToml: [{ dependencies: [{ side: 'CLIENT' }] }, { dependencies: [{ side: 'SERVER' }] }] } }, 'BOTH'],
  ['neoforge', { neoforge: { dependencies: [{ side: 'CLIENT' }] } }, 'CLIENT'],
  ['fabric', { neoforge: { dependencies: [{ side: 'CLIENT' }] } }, ''],
])('knows the side for %s of %j', (loader, metadata, side) => {
  expect(getModSide(createModFileReader({ minecraft: '1' })(toResource(metadata)), loader)).toBe(side)
})
