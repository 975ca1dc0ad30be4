/*
 * Runs one long story through the selection of server mods, with plain refs for the instance, its
 * mods and their sides. Each step builds on the choices stored by the steps before it, so their
 * order matters.
 */
import { expect, test } from 'vitest'
import { ref } from 'vue'
import type { Instance } from '#shared/instances/Instance'
import type { ModFile } from '../instance/mods/ModFile.ts'
import type { ModSide } from '../mods/getModSide.ts'
import { useServerMods } from './useServerMods.ts'

const createMod = (modId: string, version = 1) => ({ modId, path: `${modId}-${version}.jar` }) as ModFile

test('a server gets what has come to the game since, but nothing that the player has taken out', () => {
  const instance = ref({ path: '/castle', creationDate: 1 } as Instance)
  const mods = ref(['blocks', 'broken', 'lens', 'map'].map((id) => createMod(id)))
  const sides = ref<Record<string, ModSide>>({})
  const { selected, select } = useServerMods(instance, mods, ({ modId }) => sides.value[modId] ?? '')
  expect(selected.value).toEqual(['blocks-1.jar', 'broken-1.jar', 'lens-1.jar', 'map-1.jar'])

  // All four mods count as selected so far, so only the missing "broken" differs and is stored as
  // false. "lens" and "map" were merely left alone, which is why the answer below can still remove
  // them.
  selected.value = ['blocks-1.jar', 'lens-1.jar', 'map-1.jar']
  // Modrinth answers only after the user's choice.
  sides.value = { lens: 'CLIENT', map: 'CLIENT' }
  expect(selected.value).toEqual(['blocks-1.jar'])
  // "map" is now stored as true against its side, and the decision survives the new file name
  // because its key is the mod id.
  selected.value = ['blocks-1.jar', 'map-1.jar']
  mods.value = ['blocks', 'broken', 'lens', 'map', 'new'].map((id) => createMod(id, 2))
  expect(selected.value).toEqual(['blocks-2.jar', 'map-2.jar', 'new-2.jar'])

  // The folder of the instance is renamed.
  instance.value = { ...instance.value, path: '/fort' }
  expect(selected.value).toEqual(['blocks-2.jar', 'map-2.jar', 'new-2.jar'])
  // This stores "new" as false under "/fort", while "/castle" still holds the older choices with
  // the same creation date. The later ones must win after the next renaming.
  selected.value = ['blocks-2.jar', 'map-2.jar']
  instance.value = { ...instance.value, path: '/keep' }
  expect(selected.value).toEqual(['blocks-2.jar', 'map-2.jar'])

  // A new instance has got the path of the first one.
  instance.value = { path: '/castle', creationDate: 2 } as Instance
  expect(selected.value).toEqual(['blocks-2.jar', 'broken-2.jar', 'new-2.jar'])
  select('none')
  expect(selected.value).toEqual([])
  select('fit')
  expect(selected.value).toHaveLength(3)

  // Two files share an id here, so the decision is stored under "blocks-1.jar" and leaves the
  // other file selected.
  mods.value = [createMod('blocks', 1), createMod('blocks', 2)]
  selected.value = ['blocks-2.jar']
  expect(selected.value).toEqual(['blocks-2.jar'])
})
