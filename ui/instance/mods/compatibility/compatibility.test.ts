/*
 * Follows the requirements of mods from raw metadata to a verdict. `readMod` turns metadata into a
 * `ModFile`, `getProvidedRuntime` gathers by id the versions that the game, its loaders, Java and
 * mods supply, `checkDependencies` compares the two, and `combineCompatibility` reduces the checks
 * to true, false or "maybe". The first tests pass handwritten requirements straight to the judging
 * functions. Later ones start from metadata, so a failure there can come from reading as well as
 * from judging.
 */
import { expect, test } from 'vitest'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { Resource } from '#shared/resources/Resource'
import { getModFileFromResource } from '../getModFileFromResource.ts'
import type { ModDependency } from '../ModFile.ts'
import { checkDependencies, combineCompatibility, isDependencyCompatible, type DependencyCheck } from './checkDependencies.ts'
import { getAllowedLoaders, getProvidedRuntime } from './getProvidedRuntime.ts'

/**
 * The metadata has to sit under the name of its loader, as in a resource. `runtime` is spread
 * last, so the game's version stays empty only if a test does not set it.
 */
const readMod = (metadata: object, runtime: Partial<RuntimeVersions> = {}) =>
  getModFileFromResource({ path: '/mods/a.jar', fileName: 'a.jar', hash: 'abcdef', metadata } as Resource, { minecraft: '', ...runtime })

// A bound that compares as exactly 1 or -1 gives "maybe", so `compareTo` has to return a distance
// and not just a sign: 1.20.2 is 1 away from 1.19.2, but 2 away from 1.18.2. The order of the
// checks matters too: a missing mod fails even for "*", while "?" passes if any version fits. An
// empty list of semantic versions accepts nothing, and a malformed requirement throws, which
// becomes "maybe".
test.each<[Omit<ModDependency, 'modId'>, string, boolean | 'maybe']>([
  [{ versionRange: '[1.20.1,1.21)' }, '1.20.4', true],
  // A version of the game that is one step outside the range may work. Two steps outside, it does not.
  [{ versionRange: '[1.20.2,1.21)' }, '1.20.1', 'maybe'],
  [{ versionRange: '[1.20.2,1.21)' }, '1.19.2', 'maybe'],
  [{ versionRange: '[1.20.2,1.21)' }, '1.18.2', false],
  [{ versionRange: '[*]' }, '47.1.0', true],
  [{ versionRange: '' }, '?', true],
  [{ semanticVersion: '*' }, '?', true],
  [{ versionRange: '[1,)' }, '?', 'maybe'],
  [{ versionRange: '1.0' }, '0.1', true],
  [{ semanticVersion: ['1.18', '1.19.x'] }, '1.19.2', true],
  [{ semanticVersion: [] }, '1.19.2', false],
  [{}, '1.0', true],
  [{ versionRange: '[1.0' }, '1.0', 'maybe'],
  [{ semanticVersion: '>=x.1' }, '1.0', 'maybe'],
  [{ semanticVersion: '*' }, '', false],
])('of %j and the version %s one can say %s', (dependency, version, expected) => {
  expect(isDependencyCompatible({ modId: 'a', ...dependency }, version)).toBe(expected)
})

test('only a mod that must be there is missed', () => {
  // Only `old` is installed, with version 1. An absent optional mod is judged false as well, but
  // `combineCompatibility` leaves it out. An installed one counts, so "[5,)" fails for `old` even
  // though it is optional.
  const judge = (...dependencies: ModDependency[]) => combineCompatibility(checkDependencies(dependencies, { old: '1' }))
  expect(judge()).toBe(true)
  expect(judge({ modId: 'absent', optional: true, versionRange: '[1,)' })).toBe(true)
  expect(judge({ modId: 'old', optional: true, versionRange: '[5,)' })).toBe(false)
  expect(judge({ modId: 'absent' })).toBe(false)
})

// A missing type means the same as "required", and upper case is accepted. For an incompatible mod
// the verdict is reversed: `absent` and `old` do no harm and are dropped from the list, while
// `new` lies within "[2,)" and is reported as false.
test.each([
  ['required', 'absent: false, old: false, new: true'],
  [undefined, 'absent: false, old: false, new: true'],
  ['optional', 'optional absent: false, optional old: false, optional new: true'],
  ['INCOMPATIBLE', 'unwanted new: false'],
  ['discouraged', ''],
])('a need of the type %s is judged "%s"', (type, expected) => {
  const dependencies = ['absent', 'old', 'new'].map((modId) => ({ modId, type, versionRange: '[2,)' }))
  // The loader itself can be among the requirements that are read. It has none of the types tested
  // here and would only add to the text.
  const needs = readMod({ neoforge: { modid: 'a', dependencies } }).dependencies.neoforge!.filter(({ modId }) => modId !== 'neoforge')
  const describe = ({ modId, optional, isUnwanted, compatible }: DependencyCheck) =>
    `${optional ? 'optional ' : isUnwanted ? 'unwanted ' : ''}${modId}: ${compatible}`
  // Version 0.1 is two away from the bound 2. With 1 instead, `old` would be just outside the
  // range and judged "maybe".
  expect(checkDependencies(needs, { old: '0.1', new: '2' }).map(describe).join(', ')).toBe(expected)
})

/**
 * With `modsToml` empty, the requirements have to come from the annotation or from `mcmodInfo`.
 * `info` and `annotation` are spread last, so that a row can add fields to either.
 */
const legacyForge = (dependencies: string, mcversion = '', info = {}, annotation = {}) => ({
  forge: { modid: 'a', modsToml: [], modAnnotations: [{ modid: 'a', dependencies, ...annotation }], mcmodInfo: [{ modid: 'a', mcversion, ...info }] },
})
const madeFor = (versionRange: string) => ({ neoforge: { modid: 'a', dependencies: [{ modId: 'minecraft', versionRange }] } })
/**
 * The type is `unknown` because rows pass booleans and texts. The text "false" has to count as
 * false, although it is truthy in JavaScript. If the flag holds, `requiredMods` replaces the
 * annotation's "required:b", unless the annotation sets `useMetadata` to false.
 */
const listed = (useDependencyInformation: unknown) => ({ useDependencyInformation, requiredMods: ['Forge', 'core@[2,)'] })

// Several rows show what must not be listed: needs of a contained mod (`inner`), mods named by a
// mere "after:", an unfilled "${mcversion}", and ids that the file itself contains (`main`,
// `listed`, `core`). Two parts that need `b` yield it once. A need for the server side only is
// optional.
test.each([
  [
    'fabric',
    {
      fabric: [
        { id: 'a', depends: { minecraft: '1.20.x' } },
        { id: 'inner', depends: { b: '*' } },
      ],
    },
    ['minecraft 1.20.x'],
  ],
  [
    'forge',
    { forge: { modsToml: [{ modid: 'a', loaderVersion: '[47,)', dependencies: [{ modId: 'b', mandatory: false, versionRange: '[1,)' }] }] } },
    ['b [1,) optional', 'forge [47,)'],
  ],
  [
    'forge',
    { forge: { modsToml: [{ modLoader: 'kotlinforforge', loaderVersion: '[4,)', dependencies: [{ modId: 'b', side: 'SERVER' }] }] } },
    ['b  optional', 'kotlinforforge [4,)', 'forge '],
  ],
  ['forge', legacyForge('required-after:Forge@[14,);after:jei;required:b', '1.12.2'), ['forge [14,)', 'b ', 'minecraft ~1.12.2']],
  ['forge', legacyForge('', '${mcversion}'), ['forge [*]']],
  ['forge', legacyForge('required:b', '', listed(true)), ['forge ', 'core [2,)']],
  ['forge', legacyForge('required:b', '', listed('false')), ['b ', 'forge [*]']],
  ['forge', legacyForge('required:b', '', listed(true), { useMetadata: false }), ['b ', 'forge [*]']],
  ['forge', { forge: { mcmodInfo: [listed('true')] } }, ['forge ', 'core [2,)']],
  [
    'forge',
    {
      forge: {
        modid: 'main',
        mcmodInfo: [{ modid: 'main' }, { modid: 'listed' }],
        modContainers: [{ modid: 'core', version: '1' }],
        modAnnotations: [
          { modid: 'part', dependencies: 'required:main;required:listed;required:core;required:b' },
          { modid: 'main', dependencies: 'required:b' },
        ],
      },
    },
    ['b ', 'forge [*]'],
  ],
  // The first versions of NeoForge read the metadata for Forge.
  [
    'forge',
    { forge: { modsToml: [{ loaderVersion: '[1,)', dependencies: [{ modId: 'neoforge', type: 'required', versionRange: '[20.4,)' }] }] } },
    ['neoforge [20.4,)'],
  ],
  [
    'neoforge',
    {
      neoforge: {
        modid: 'a',
        loaderVersion: '[2,)',
        children: [{ loaderVersion: '[4,)', dependencies: [{ modId: 'neoforge', mandatory: true, versionRange: '[3,)' }] }],
      },
    },
    ['neoforge [2,)', 'neoforge [3,)'],
  ],
  [
    'quilt',
    {
      quilt: {
        quilt_loader: { id: 'a', depends: ['plain', { id: 'org.quiltmc:qsl', versions: { all: ['>=1', '<3'] } }, { id: 'c', versions: '^2', optional: true }] },
      },
    },
    ['plain ', 'qsl >=1 <3', 'c ^2 optional'],
  ],
] as const)('reads what a mod for %s needs from %j', (loader, metadata, expected) => {
  const dependencies = readMod(metadata).dependencies[loader]!
  // A requirement without a range leaves a space at the end, as in "b ". This keeps it apart from
  // "[*]", though both accept any version.
  expect(
    dependencies.map(({ modId, versionRange, semanticVersion, optional }) => `${modId} ${versionRange ?? semanticVersion ?? ''}${optional ? ' optional' : ''}`),
  ).toEqual(expected)
})

test('mods answer to further ids, be they ever so strange', () => {
  const provide = (metadata: object) => ({ ...readMod(metadata).provideRuntime })
  // The version in `modsToml` wins over the outer one. Ids with underscores are also provided with
  // hyphens, since mods for Fabric ask for them in that form.
  expect(provide({ forge: { modid: 'fabric_api', version: '1', modsToml: [{ modid: 'fabric_api', version: '2', provides: ['x'] }] } })).toEqual({
    fabric_api: '2',
    x: '2',
    'fabric-api': '2',
    fabric: '2',
  })
  expect(provide({ neoforge: { modid: 'a', version: '1', provides: ['b_c'] } })).toEqual({ a: '1', b_c: '1', 'b-c': '1' })
  expect(provide({ forge: { modid: 'c', version: '1', manifest: { 'Implementation-Title': 'Connector', 'Fabric-Loader-Version': '0.15' } } })).toMatchObject({
    fabricloader: '0.15',
  })
  expect(provide({ quilt: { quilt_loader: { id: 'a', version: '1', provides: ['g:b', { id: 'c', version: '3' }] } } })).toEqual({ a: '1', b: '1', c: '3' })
  const strange = readMod({ fabric: { id: '__proto__', version: '1' } })
  // On a plain `{}`, assigning a text to `__proto__` has no effect, and looking up `constructor`
  // finds an inherited function instead of nothing. Both checks therefore need a record without a
  // prototype.
  expect(getProvidedRuntime({ minecraft: '1.20.1' }, '17', [strange])['__proto__']).toBe('1')
  expect(checkDependencies([{ modId: 'constructor' }], getProvidedRuntime({ minecraft: '1' }, '', []))[0].version).toBe('')
})

test('with Connector, Forge and NeoForge have what the mods for Fabric need', () => {
  const fabric = { id: 'a', depends: { 'fabric-api': '*', 'fabric-rendering-v1': '*', 'cloth-config': '*' } }
  const api = { modid: 'fabric_api', version: '1', carriedMods: [{ modid: 'fabric_rendering_v1', version: '1' }] }
  for (const runtime of [{ forge: '47.2.0' }, { neoForged: '21.1.1' }]) {
    const loader = 'forge' in runtime ? 'forge' : 'neoforge'
    // The ids here have underscores, but the Fabric mod asks for hyphens. As it accepts any
    // version, the verdict depends only on whether those ids are provided, including the one that
    // the API merely carries.
    const mods = [{ fabric }, { [loader]: api }, { [loader]: { modid: 'cloth_config', version: '1' } }].map((metadata) => readMod(metadata, runtime))
    expect(getAllowedLoaders({ minecraft: '', ...runtime }, mods)).toContain('fabric')
    expect(combineCompatibility(checkDependencies(mods[0].dependencies.fabric!, getProvidedRuntime({ minecraft: '', ...runtime }, '', mods)))).toBe(true)
  }
})

test('of a library that several mods carry, the newest counts', () => {
  const carry = (loader: string, version: string) => readMod({ [loader]: { modid: loader, carriedMods: [{ modid: 'library', version }] } })
  const mods = [carry('forge', '1.9'), carry('neoforge', '1.10'), carry('forge', '')]
  // Compared as text, 1.9 would beat 1.10. Both orders are tried so that neither the first nor the
  // last mod can win by its position, and the empty version must not replace a known one.
  for (const order of [mods, mods.toReversed()]) expect(getProvidedRuntime({ minecraft: '1.20.1' }, '17', order).library).toBe('1.10')
})

// By letters, "snapshot" would come after "beta" and meet ">=26.4-beta.1"; `nameStage` has to
// rewrite the game's version first. FML needs a version of its own, as Forge's 9.11 would meet
// "[8,)".
test.each([
  [{ minecraft: '26.4-snapshot-2', fabricLoader: '1' }, { fabric: { id: 'a', depends: { minecraft: '~26.4-' } } }, true],
  [{ minecraft: '26.4-snapshot-2', fabricLoader: '1' }, { fabric: { id: 'a', depends: { minecraft: '>=26.4-beta.1' } } }, false],
  [{ minecraft: '1.6.4', forge: '9.11.1.1345' }, legacyForge('required-after:FML@[6.4.49,)'), true],
  [{ minecraft: '1.6.4', forge: '9.11.1.1345' }, legacyForge('required-after:FML@[8,)'), false],
  // NeoForge for 1.21.1 also accepts mods for 1.21.
  [{ minecraft: '1.21.1', neoForged: '21.1.1' }, madeFor('[1.21,1.21.1)'), true],
  [{ minecraft: '1.21.1', neoForged: '21.1.1' }, madeFor('[1.20.6]'), 'maybe'],
  // The library for a language may have another id than the language.
  [{ minecraft: '1.21.1', neoForged: '21.1.1' }, { neoforge: { modLoader: 'kotlinforforge', loaderVersion: '[5,)' } }, 'maybe'],
  // Fabric's loader contains MixinExtras since version 0.15.
  [{ minecraft: '1.20.1', fabricLoader: '0.15.0' }, { fabric: { id: 'a', depends: { mixinextras: '*' } } }, true],
  [{ minecraft: '1.20.1', fabricLoader: '0.14.25' }, { fabric: { id: 'a', depends: { mixinextras: '*' } } }, false],
])('in a game with %j, a mod that says %j runs: %s', (runtime, metadata, expected) => {
  const needs = Object.values(readMod(metadata, runtime).dependencies).flat()
  expect(combineCompatibility(checkDependencies(needs, getProvidedRuntime(runtime, '25', [])))).toBe(expected)
})

// "1.8.0_302" has to count as Java 8: read literally, its leading 1 would fail ">=8". Without a
// Java version the answer is "maybe". In the last row no allowed loader fits the mod, so its needs
// are not judged.
test.each([
  [{ fabricLoader: '0.14' }, '17.0.1', 'fabric', { java: '>=17', fabricloader: '>=0.14' }, true],
  [{ fabricLoader: '0.14' }, '1.8.0_302', 'fabric', { java: '>=8' }, true],
  [{ fabricLoader: '0.14' }, '1.8.0_302', 'fabric', { java: '>=16' }, false],
  [{ fabricLoader: '0.14' }, undefined, 'fabric', { java: '>=16' }, 'maybe'],
  [{ quiltLoader: '0.20' }, '17', 'fabric', { fabricloader: '>=0.14' }, 'maybe'],
  [{ quiltLoader: '0.20' }, '17', 'fabric', { quilt_loader: '>=0.20' }, true],
  [{ neoForged: '20.4.1' }, '17', undefined, { neoforge: '*' }, undefined],
] as const)('in a game with %j and Java %s, a mod for %s that needs %j runs: %s', (loaders, java, loader, depends, expected) => {
  const runtime = { minecraft: '1.20.1', ...loaders }
  const { dependencies } = readMod({ fabric: { id: 'a', depends } }, runtime)
  // The first allowed loader for which the mod declares needs is the one whose needs are judged,
  // so the order of the allowed loaders matters.
  const allowed = getAllowedLoaders(runtime, []).find((name) => dependencies[name])
  expect(allowed).toBe(loader)
  if (allowed) expect(combineCompatibility(checkDependencies(dependencies[allowed]!, getProvidedRuntime(runtime, java, [])))).toBe(expected)
})
