/*
 * Checks how manifests of four modpack formats become instance settings, first from handwritten
 * manifests and then by a round trip. The round trip creates a manifest from an instance with
 * createManifests.ts and reads it back, so both directions must agree on the loaders' names.
 * MultiMC has no function that creates a manifest here, so only the first test covers it.
 */
import { expect, test } from 'vitest'
import { getCurseforgeModpackFromInstance, getMcbbsModpackFromInstance, getModrinthModpackFromInstance } from './createManifests.ts'
import {
  getInstanceConfigFromCurseforgeModpack,
  getInstanceConfigFromMcbbsModpack,
  getInstanceConfigFromMmcModpack,
  getInstanceConfigFromModrinthModpack,
} from './instanceConfigs.ts'

test('each modpack format names the game and its loaders in its own way', () => {
  const modrinth = { name: 'Pack', versionId: '1', dependencies: { minecraft: '1.20.1', 'fabric-loader': '0.14.21' } }
  expect(getInstanceConfigFromModrinthModpack(modrinth as never)).toMatchObject({
    name: 'Pack-1',
    runtime: { minecraft: '1.20.1', fabricLoader: '0.14.21' },
  })

  // A modpack without a name leaves the instance's name empty, and the launcher uses the name of the modpack's file.
  expect(getInstanceConfigFromModrinthModpack({ ...modrinth, name: undefined } as never).name).toBe('')

  // Two entries of the same loader: the first one wins. Its prefix "neoforge-" is cut off, which
  // leaves 20.4.80, and `forge` stays empty because the id does not begin with that name.
  const modLoaders = [{ id: 'neoforge-20.4.80' }, { id: 'neoforge-20.4.81' }]
  const curseforge = { name: 'Pack', version: '2', author: 'me', minecraft: { version: '1.20.4', modLoaders } }
  expect(getInstanceConfigFromCurseforgeModpack(curseforge as never)).toEqual({
    name: 'Pack-2',
    modpackVersion: '2',
    author: 'me',
    runtime: { minecraft: '1.20.4', forge: '', fabricLoader: '', neoForged: '20.4.80', quiltLoader: '' },
  })

  // The memory is a text here, although the manifest's type promises a number, and must come out
  // as the number 2048.
  const mcbbs = {
    name: 'Pack',
    version: '3',
    addons: [{ id: 'game', version: '1.12.2' }],
    launchInfo: { minMemory: '2048', javaArgument: ['-a'] },
  }
  expect(getInstanceConfigFromMcbbsModpack(mcbbs as never)).toMatchObject({
    name: 'Pack-3',
    minMemory: 2048,
    vmOptions: ['-a'],
    runtime: { minecraft: '1.12.2', forge: '', fabricLoader: '', liteloader: '', yarn: '' },
  })

  const components = [
    { uid: 'net.minecraft', version: '1.19.2' },
    { uid: 'net.minecraftforge', version: '43.2.0' },
  ]
  const multimc = { json: { formatVersion: 1, components }, cfg: { name: 'Pack' } }
  expect(getInstanceConfigFromMmcModpack(multimc)).toMatchObject({
    name: 'Pack',
    runtime: { minecraft: '1.19.2', forge: '43.2.0' },
  })
  // Without a component for the game there is nothing to launch, so the function throws, and the
  // message names the modpack.
  expect(() => getInstanceConfigFromMmcModpack({ ...multimc, json: { formatVersion: 1, components: [] } })).toThrow('Pack')
})

test.each(['forge', 'fabricLoader', 'neoForged', 'quiltLoader'])('a game with %s has it again after the way through any format', (loader) => {
  // Installed versions of Forge may end with the game's version.
  const instance = { name: 'Pack', modpackVersion: '1', runtime: { minecraft: '1.8.9', [loader]: loader === 'forge' ? '2.0-1.8.9' : '2.0' } } as never
  // For Forge, creating the manifest cuts "2.0-1.8.9" down to "2.0", so the copies differ from the
  // instance on purpose.
  const copies = [
    getInstanceConfigFromModrinthModpack(getModrinthModpackFromInstance(instance)),
    getInstanceConfigFromCurseforgeModpack(getCurseforgeModpackFromInstance(instance)),
    getInstanceConfigFromMcbbsModpack(getMcbbsModpackFromInstance(instance)),
  ]
  // Loaders that the instance lacks come back as undefined or empty depending on the format, so
  // the filter drops both. The comparison also depends on order: `minecraft` must stay the first
  // key of each `runtime`.
  for (const { runtime } of copies)
    expect(Object.entries(runtime).filter(([, version]) => version)).toEqual([
      ['minecraft', '1.8.9'],
      [loader, '2.0'],
    ])
})
