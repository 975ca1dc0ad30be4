import { expect, test } from 'vitest'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { Resource } from '#shared/resources/Resource'
import { getModFileFromResource } from '../getModFileFromResource.ts'
import { findLostMods } from './findLostMods.ts'

const METADATA: Record<string, object> = {
  fabric: { fabric: { id: 'a', depends: { minecraft: '~1.20', fabricloader: '>=0.14' } } },
  old: { fabric: { id: 'a', depends: { minecraft: '1.16' } } },
  quilt: { quilt: { quilt_loader: { id: 'a' } } },
  forge: { forge: { modid: 'a', modsToml: [{ modid: 'a', loaderVersion: '[47,)', dependencies: [{ modId: 'minecraft', versionRange: '[1.20,1.21)' }] }] } },
  neoforge: { neoforge: { modid: 'a', loaderVersion: '[1,)' } },
  both: { fabric: { id: 'a' }, forge: { modid: 'a', modsToml: [{ modid: 'a' }] } },
  unknown: {},
  'off.disabled': { fabric: { id: 'a' } },
}
const [fabric, quilt, forge, neoforge] = [
  { fabricLoader: '0.15.11' },
  { quiltLoader: '0.26' },
  { forge: '47.2.0' },
  { minecraft: '1.20.4', neoForged: '20.4.1' },
]

test.each<[mods: string, from: Partial<RuntimeVersions>, to: Partial<RuntimeVersions>, lost: string]>([
  ['fabric unknown off.disabled', fabric, {}, 'fabric unknown'],
  ['off.disabled', fabric, {}, ''],
  ['fabric both unknown', fabric, forge, 'fabric'],
  ['fabric both', fabric, quilt, ''],
  ['fabric quilt', quilt, fabric, 'quilt'],
  ['forge both', forge, neoforge, 'forge both'],
  ['forge', forge, { neoForged: '47.1.106' }, ''],
  ['forge neoforge', neoforge, forge, 'neoforge'],
  // A mod is also lost if it does not accept the new version of the game or the loader.
  ['fabric both', fabric, { ...fabric, minecraft: '1.21.1' }, 'fabric'],
  ['fabric', fabric, { fabricLoader: '0.11' }, 'fabric'],
  // A mod that is already incompatible is lost only if no loader remains that could load it.
  ['forge old', fabric, { fabricLoader: '0.16' }, ''],
  ['forge old', fabric, {}, 'old'],
  ['forge', {}, { optifine: 'HD_U_I6' }, ''],
  // If the instance gets its first loader or its first versions, every installed mod that does not fit is lost.
  ['forge fabric', {}, { fabricLoader: '?' }, 'forge'],
  ['forge', {}, { neoForged: '?' }, ''],
  ['fabric', { minecraft: '' }, {}, 'fabric'],
])('of the mods %s, a game that goes from %j to %j loses: %s', (names, from, to, lost) => {
  const mods = names.split(' ').map((name) => {
    const resource = { path: `/mods/${name}`, fileName: name, hash: 'abcdef', metadata: METADATA[name] } as Resource
    return getModFileFromResource(resource, { minecraft: '1.20.1', ...from })
  })
  const found = findLostMods(mods, { minecraft: '1.20.1', ...from }, { minecraft: '1.20.1', ...to })
  expect(found.map(({ fileName }) => fileName).join(' ')).toBe(lost)
})
