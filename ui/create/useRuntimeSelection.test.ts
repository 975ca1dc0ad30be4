import { expect, test } from 'vitest'
import { createTemplate } from '#shared/instances/Instance'
import { EMPTY_VERSION } from '#shared/versions/VersionHeader'
import { useRuntimeSelection } from './useRuntimeSelection.ts'

const LOCAL = { ...EMPTY_VERSION, id: 'fabric-loader-0.15.0-1.20.1', minecraft: '1.20.1', fabric: '0.15.0' }

type Selection = ReturnType<typeof useRuntimeSelection>
type Choice = [handler: keyof Selection, version: string]

/** What is left after a series of choices, without what is empty. */
function choose(choices: Choice[]) {
  const data = createTemplate()
  const selection = useRuntimeSelection(data, [LOCAL])
  for (const [handler, version] of choices) selection[handler](version)
  return Object.fromEntries(Object.entries({ version: data.version, ...data.runtime }).filter(([, version]) => version))
}

test.each<[reason: string, choices: Choice[], left: object]>([
  ['OptiFine goes on top of Forge', [['onSelectForge', '47'], ['onSelectOptifine', 'HD_U_I6']], { forge: '47', optifine: 'HD_U_I6' }],
  ['a new Forge needs another OptiFine', [['onSelectOptifine', 'HD_U_I6'], ['onSelectForge', '47']], { forge: '47' }],
  ['loaders exclude each other', [['onSelectFabric', '1'], ['onSelectQuilt', '2'], ['onSelectNeoForged', '3']], { neoForged: '3' }],
  ['no loader changes nothing else', [['onSelectFabric', '1'], ['onSelectQuilt', '']], { fabricLoader: '1' }],
  ['LabyMod is alone', [['onSelectForge', '47'], ['onSelectOptifine', 'HD_U_I6'], ['onSelectLabyMod', '4']], { labyMod: '4' }],
  [
    'another game has other loaders, but the same LabyMod',
    [['onSelectLabyMod', '4'], ['onSelectFabric', '1'], ['onSelectMinecraft', '1.21']],
    { minecraft: '1.21', labyMod: '4' },
  ],
  ['an installed version has them all', [['onSelectForge', '47'], ['onSelectLocalVersion', LOCAL.id]], { version: LOCAL.id, minecraft: '1.20.1', fabricLoader: '0.15.0' }],
  ['what it has stays without it', [['onSelectLocalVersion', LOCAL.id], ['onSelectLocalVersion', '']], { minecraft: '1.20.1', fabricLoader: '0.15.0' }],
  ['another loader is another version', [['onSelectLocalVersion', LOCAL.id], ['onSelectQuilt', '2']], { minecraft: '1.20.1', quiltLoader: '2' }],
])('%s', (_, choices, left) => expect(choose(choices)).toEqual(left))

test('refuses an installed version that is not there', () => {
  expect(() => choose([['onSelectLocalVersion', 'gone']])).toThrow(expect.objectContaining({ name: 'SelectLocalVersionError' }))
})
