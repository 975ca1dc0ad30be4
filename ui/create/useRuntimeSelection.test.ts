/*
 * Replays short series of user choices against useRuntimeSelection and compares all that is left
 * selected. Each choice goes to its handler, in order, on one fresh template, so a later choice
 * meets the state that the earlier ones left. The table covers which loaders may stay together and
 * what an installed version brings along, and the last test covers an unknown id.
 */
import { expect, test } from 'vitest'
import { createTemplate } from '#shared/instances/Instance'
import { EMPTY_VERSION } from '#shared/versions/VersionHeader'
import { type LoaderName, useRuntimeSelection } from './useRuntimeSelection.ts'

/**
 * The header says fabric where the runtime says fabricLoader, so the cases that select this
 * version also check that translation.
 */
const LOCAL = { ...EMPTY_VERSION, id: 'fabric-loader-0.15.0-1.20.1', minecraft: '1.20.1', fabric: '0.15.0' }

type Choice = [of: LoaderName | 'minecraft' | 'installed', version: string]

/** Returns the versions after a series of choices, without empty ones. */
function choose(choices: Choice[]) {
  const data = createTemplate()
  const selection = useRuntimeSelection(data, [LOCAL])
  for (const [of, version] of choices) {
    if (of === 'minecraft') selection.onSelectMinecraft(version)
    else if (of === 'installed') selection.onSelectLocalVersion(version)
    else selection.onSelectLoader(of, version)
  }
  // A cleared loader is an empty string, which toEqual tells apart from a missing key. Without the
  // filter, the cases would have to list the cleared ones.
  return Object.fromEntries(Object.entries({ version: data.version, ...data.runtime }).filter(([, version]) => version))
}

// The last entry is the whole remaining selection, so a loader that wrongly stays fails the case
// too. Example: labyMod 4 survives fabricLoader 1, as it is not among the loaders that are
// cleared, and the change to minecraft 1.21 then empties fabricLoader.
test.each<[reason: string, choices: Choice[], left: object]>([
  [
    'OptiFine goes on top of Forge',
    [
      ['forge', '47'],
      ['optifine', 'HD_U_I6'],
    ],
    { forge: '47', optifine: 'HD_U_I6' },
  ],
  [
    'a new Forge needs another OptiFine',
    [
      ['optifine', 'HD_U_I6'],
      ['forge', '47'],
    ],
    { forge: '47' },
  ],
  [
    'loaders exclude each other',
    [
      ['fabricLoader', '1'],
      ['quiltLoader', '2'],
      ['neoForged', '3'],
    ],
    { neoForged: '3' },
  ],
  [
    'no loader changes nothing else',
    [
      ['fabricLoader', '1'],
      ['quiltLoader', ''],
    ],
    { fabricLoader: '1' },
  ],
  [
    'LabyMod is alone',
    [
      ['forge', '47'],
      ['optifine', 'HD_U_I6'],
      ['labyMod', '4'],
    ],
    { labyMod: '4' },
  ],
  [
    'another game has other loaders, but the same LabyMod',
    [
      ['labyMod', '4'],
      ['fabricLoader', '1'],
      ['minecraft', '1.21'],
    ],
    { minecraft: '1.21', labyMod: '4' },
  ],
  [
    'what is chosen already changes nothing',
    [
      ['minecraft', '1.20.1'],
      ['forge', '47'],
      ['optifine', 'HD_U_I6'],
      ['minecraft', '1.20.1'],
      ['forge', '47'],
    ],
    { minecraft: '1.20.1', forge: '47', optifine: 'HD_U_I6' },
  ],
  [
    'an installed version has them all',
    [
      ['forge', '47'],
      ['installed', LOCAL.id],
    ],
    { version: LOCAL.id, minecraft: '1.20.1', fabricLoader: '0.15.0' },
  ],
  [
    'what it has stays without it',
    [
      ['installed', LOCAL.id],
      ['installed', ''],
    ],
    { minecraft: '1.20.1', fabricLoader: '0.15.0' },
  ],
  [
    'without its loader it is another version',
    [
      ['installed', LOCAL.id],
      ['quiltLoader', ''],
      ['fabricLoader', ''],
    ],
    { minecraft: '1.20.1' },
  ],
  [
    'another loader is another version',
    [
      ['installed', LOCAL.id],
      ['quiltLoader', '2'],
    ],
    { minecraft: '1.20.1', quiltLoader: '2' },
  ],
])('%s', (_, choices, left) => expect(choose(choices)).toEqual(left))

// The error is a plain Error with an assigned name, so the name is what can be matched.
test('refuses an installed version that is not there', () => {
  expect(() => choose([['installed', 'gone']])).toThrow(expect.objectContaining({ name: 'SelectLocalVersionError' }))
})
