/*
 * Checks how mod loaders are recognised by a version's libraries and game arguments, and how the
 * resulting headers are matched with the versions that an instance wants. Most cases pass through
 * a small helper that builds a version from Maven coordinates, or start from an empty header with
 * a few fields replaced.
 */
import { expect, test } from 'vitest'
import { findMatchedVersion, getResolvedVersionHeader, resolveForgeVersion } from './loaderVersions.ts'
import type { ResolvedLibrary, ResolvedVersion } from './ResolvedVersion.ts'
import { EMPTY_VERSION } from './VersionHeader.ts'

function resolved(minecraftVersion: string, coordinates: string[], game: string[] = []): ResolvedVersion {
  const libraries = coordinates.map((name) => {
    const [groupId, artifactId, version] = name.split(':')
    return { name, groupId, artifactId, version } as ResolvedLibrary
  })
  // The cast lets an incomplete object pass as a `ResolvedVersion`, so the compiler does not
  // notice when a tested function starts to read a field that is absent here.
  return { id: 'id', minecraftVersion, pathChain: ['/id'], inheritances: ['id'], libraries, arguments: { game, jvm: [] } } as never
}

// With Forge's argument, only the library group "net.neoforged.fancymodloader" reveals NeoForge,
// and the game version is put in front. "F5" has no "_", so `indexOf` gives -1, the slice starts
// at 0 and the text stays whole.
test.each([
  ['1.12.2', ['net.minecraftforge:forge:1.12.2-14.23.5.2860'], [], { forge: '14.23.5.2860' }],
  ['1.20.1', ['net.minecraftforge:fmlloader:1.20.1-47.1.0'], ['--fml.forgeVersion', '47.1.0'], { forge: '47.1.0' }],
  ['1.20.1', ['net.neoforged.fancymodloader:loader:1.0'], ['--fml.forgeVersion', '47.1.79'], { neoForged: '1.20.1-47.1.79' }],
  ['1.20.4', ['net.neoforged.fancymodloader:loader:2.0'], ['--fml.neoForgeVersion', '20.4.80'], { neoForged: '20.4.80' }],
  ['1.20.1', ['org.ow2.asm:asm:9.6', 'net.fabricmc:fabric-loader:0.14.21'], [], { fabric: '0.14.21' }],
  ['1.20.1', ['org.quiltmc:quilt-loader:0.20.0'], [], { quilt: '0.20.0' }],
  ['1.12.2', ['optifine:OptiFine:1.12.2_HD_U_F5'], [], { optifine: 'HD_U_F5' }],
  ['1.12.2', ['optifine:Optifine:F5'], [], { optifine: 'F5' }],
  ['1.20.1', ['net.labymod:LabyMod:4.1.0'], [], { labyMod: '4.1.0' }],
])('%s with %j', (minecraft, libraries, game, loaders) => {
  // Starting from `EMPTY_VERSION` also demands that loaders not named in the row are empty texts.
  expect(getResolvedVersionHeader(resolved(minecraft, libraries, game))).toEqual({
    ...EMPTY_VERSION,
    id: 'id',
    path: '/id',
    inheritances: ['id'],
    minecraft,
    ...loaders,
  })
})

test('old Forge versions have the game version on both sides', () => {
  const version = resolved('1.7.10', ['net.minecraftforge:forge:1.7.10-10.13.4.1614-1.7.10'])
  expect(resolveForgeVersion(version)).toBe('10.13.4.1614')
  // The header's `forge` is "10.13.4.1614-1.7.10", as only the text up to the first dash is cut.
  // It still matches because `getBareVersion` removes the ending.
  const header = getResolvedVersionHeader(version)
  expect(findMatchedVersion([header], '', { minecraft: '1.7.10', forge: '10.13.4.1614' })).toBe(header)
})

test('the first versions of NeoForge are written with and without the game version', () => {
  const header = { ...EMPTY_VERSION, id: 'neo', minecraft: '1.20.1', neoForged: '1.20.1-47.1.79' }
  const find = (neoForged?: string) => findMatchedVersion([header], '', { minecraft: '1.20.1', neoForged })
  // Without a wanted NeoForge, an empty text is compared with "47.1.79", so the header must not
  // serve a plain 1.20.1.
  expect([find('47.1.79'), find('1.20.1-47.1.79'), find()]).toEqual([header, header, undefined])
})

test('a version is found by its id, or by exactly its loaders', () => {
  const version = (id: string, loaders: object) => ({ ...EMPTY_VERSION, id, minecraft: '1.20.1', ...loaders })
  const versions = [version('fabric', { fabric: '0.14.21' }), version('forge', { forge: '47.1.0' }), version('vanilla', {})]
  const find = (id: string, forge?: string, fabricLoader?: string) => findMatchedVersion(versions, id, { minecraft: '1.20.1', forge, fabricLoader })?.id
  // The id is looked up before the loaders, so "forge" wins in the last case although the wanted
  // Fabric version belongs to another entry.
  expect([find(''), find('', '47.1.0'), find('', '', '0.14.21'), find('', '', '0.15.0'), find('forge', '', '0.14.21')]).toEqual([
    'vanilla',
    'forge',
    'fabric',
    undefined,
    'forge',
  ])
  // No header has "forge" as its `minecraft`, so this match rests on the comparison with `id`.
  expect(findMatchedVersion(versions, '', { minecraft: 'forge', forge: '47.1.0' })?.id).toBe('forge')
})
