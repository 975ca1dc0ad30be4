/*
 * Tests how resource packs and shader packs are enabled, ordered and written to the game's
 * options. The folder's content, translations and the options service are replaced by fakes, and
 * the composables run without a component. The fake folder is one object shared by all tests, so
 * each test fills it before it creates its packs. Calls to the fake service are recorded, and the
 * tests compare these records with the lists that the user would see.
 */
import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Resource } from '#shared/resources/Resource'
import { GameOptionsState } from '#shared/state/GameOptionsState'
import { serveToPage } from '#tests/support/serveToPage'
import type { ModFile } from '../mods/ModFile.ts'
import { useInstanceResourcePacks } from './useInstanceResourcePacks.ts'
import { useInstanceShaderPacks } from './useInstanceShaderPacks.ts'

/**
 * Calls of vi.mock are moved above the imports, so the object that their factories use has to be
 * hoisted as well.
 */
const folder = vi.hoisted(() => ({ files: [] as unknown[] }))
vi.mock('../../shell/services/useSharedState.ts', () => ({ useSharedState: () => ({ state: { value: folder }, isValidating: { value: false } }) }))
vi.mock('./useIsKnown.ts', () => ({ useIsKnown: () => ({ value: true }) }))
vi.mock('vue-i18n', () => ({ useI18n: () => ({ t: (key: string) => key }) }))

/**
 * Files that exist lie in /packs, but the instance is in /one. A path below /one in an expectation
 * therefore belongs to a pack without a file.
 */
const createFile = (fileName: string) => ({ fileName, path: `/packs/${fileName}`, name: fileName, metadata: {} }) as Resource
const path = ref('/one')

/** Creates an instance with three resource packs, whose options can be edited. */
function openPacks(minecraft: string, resourcePacks: string[]) {
  folder.files = ['folder', 'b.zip', 'a.zip'].map(createFile)
  const gameOptions = shallowRef(Object.assign(new GameOptionsState(), { resourcePacks }))
  const written: string[][] = []
  serveToPage({ InstanceOptionsService: { editGameSetting: ({ resourcePacks }) => void written.push(resourcePacks) } })
  const runtime = ref({ minecraft })
  // The scope owns the computed values and watchers, as there is no component to do so.
  const packs = effectScope().run(() => useInstanceResourcePacks(path, runtime, { gameOptions: gameOptions as never }))!
  // Parentheses mark packs without a path, such as those that are part of the game.
  const list = () => packs.enabled.value.map(({ id, path }) => (path ? id : `(${id})`))
  return { packs, written, list, gameOptions }
}

// Only the folder is disabled at first, so it is added at the end. The other entries keep their
// order, but b.zip changes its form: 1.20.1 gets "file/b.zip" for "b.zip", and 1.12.2 gets the
// reverse.
test.each([
  {
    minecraft: '1.20.1',
    options: ['vanilla', 'high_contrast', 'file/gone.zip', 'file/a.zip', 'b.zip'],
    added: ['vanilla', 'high_contrast', 'file/gone.zip', 'file/a.zip', 'file/b.zip', 'file/folder'],
  },
  { minecraft: '1.12.2', options: ['gone.zip', 'a.zip', 'file/b.zip'], added: ['gone.zip', 'a.zip', 'b.zip', 'folder'] },
])('$minecraft gets its packs in the form that it reads, and those without a file as they were', async ({ minecraft, options, added }) => {
  const { packs, written } = openPacks(minecraft, options)
  await packs.enable(packs.disabled.value)
  expect(written).toEqual([added])
  // The user can disable a resource pack whose file is missing or unreadable, and delete that file.
  const [gone] = packs.enabled.value.filter(({ name }) => name.endsWith('gone.zip'))
  expect(gone!.path).toBe('/one/resourcepacks/gone.zip')
  await packs.disable([gone!])
  // The fake service does not update gameOptions, so this also shows that the second change builds
  // on the first and not on the original options.
  expect(written[1]).toEqual(added.filter((option) => !option.endsWith('gone.zip')))
})

test('packs change their order at once, and the next change builds on it', async () => {
  const { packs, written, list, gameOptions } = openPacks('1.20.1', ['vanilla', 'file/b.zip', 'file/a.zip'])
  // The list is the reverse of the options: the last option comes first.
  expect(list()).toEqual(['file/a.zip', 'file/b.zip', '(vanilla)'])
  // Neither edit is awaited before the next check. Moving index 0 to 2 gives b, vanilla, a in the
  // list, which is written in reverse as a, vanilla, b. Disabling b.zip then leaves a, vanilla.
  const edits = [packs.insert(0, 2), packs.disable([packs.files.value[1]])]
  expect(list()).toEqual(['(vanilla)', 'file/a.zip'])
  await Promise.all(edits)
  expect(written).toEqual([
    ['file/a.zip', 'vanilla', 'file/b.zip'],
    ['file/a.zip', 'vanilla'],
  ])

  // The game has changed its resource packs while the launcher was showing them.
  gameOptions.value = Object.assign(new GameOptionsState(), { resourcePacks: ['file/b.zip'] })
  // The new options reach the list only after pending watchers have run.
  await nextTick()
  expect(list()).toEqual(['file/b.zip'])
})

const mod = (modId: string) => ({ modId, name: modId, version: '1', icon: '' }) as ModFile
// OptiFine in the runtime takes precedence over the mod Iris, and the mod id "OptiFine" counts
// despite its capitals. Without a known shader mod, the choice is written to all three places.
test.each([
  { runtime: { minecraft: '1.20.1', optifine: 'HD' }, mods: [mod('iris')], shaderMod: 'optifine', edited: ['Shader'] },
  { runtime: { minecraft: '1.20.1' }, mods: [mod('sodium'), mod('iris')], shaderMod: 'iris', edited: ['IrisShader'] },
  { runtime: { minecraft: '1.20.1' }, mods: [mod('OptiFine')], shaderMod: 'optifine', edited: ['Shader'] },
  { runtime: { minecraft: '1.20.1' }, mods: [], shaderMod: undefined, edited: ['Shader', 'IrisShader', 'OculusShader'] },
])('the shader pack stands where $shaderMod looks for it', async ({ runtime, mods, shaderMod, edited }) => {
  folder.files = ['a.zip', 'b.zip'].map(createFile)
  const settings: Record<string, string> = {}
  // Each pair of functions shares one entry of settings, so a read returns what was written
  // before, or an empty name. The keys of settings also tell which options were edited.
  const options = Object.fromEntries(
    ['Shader', 'IrisShader', 'OculusShader'].flatMap((name) => [
      [`edit${name}Options`, ({ shaderPack }: { shaderPack: string }) => void (settings[name] = shaderPack)],
      [`get${name}Options`, () => ({ shaderPack: settings[name] ?? '' })],
    ]),
  )
  serveToPage({ InstanceOptionsService: options })
  const packs = effectScope().run(() => useInstanceShaderPacks(path, ref(runtime), { enabledMods: ref(mods) as never }, { gameOptions: ref() as never }))!
  expect(packs.shaderMod.value?.id).toBe(shaderMod)
  await packs.select('b.zip')
  expect(Object.keys(settings)).toEqual(edited)
  const listEnabled = () => packs.shaderPacks.value.filter(({ enabled }) => enabled).map(({ path }) => path)
  expect(listEnabled()).toEqual(['/packs/b.zip'])
  await packs.select('gone.zip')
  // A selected pack without a file is still listed as enabled, with the path where it would be.
  expect(listEnabled()).toEqual(['/one/shaderpacks/gone.zip'])
  await packs.select('OFF')
  expect(listEnabled()).toEqual([])
})
