/*
 * Checks how default choices and the player's own decisions combine while the list of files
 * changes. Both refs are read inside computed values, so changing either one updates `selected`
 * without another load.
 */
import { expect, test } from 'vitest'
import { shallowRef } from 'vue'
import { useFileSelection } from './useFileSelection.ts'

const toFile = (path: string) => ({ path, hashes: {} })

test('files that come late are chosen as they should be, and leave what the player has decided', async () => {
  const mods = shallowRef(['mods/lamp.jar'])
  const fit = shallowRef(['options.txt', 'mods/lamp.jar', 'mods/map.jar', 'mods/torch.jar'])
  const { selected, select, load } = useFileSelection(
    ({ path }) => fit.value.includes(path),
    () => mods.value.map(toFile),
  )
  await load(Promise.resolve(['options.txt', 'logs/latest.log'].map(toFile)))
  expect(selected.value).toEqual(['options.txt', 'mods/lamp.jar'])

  // Only paths whose state changes become decisions: the options are dropped and the log is added,
  // while the lamp mod still follows `fit`.
  selected.value = ['logs/latest.log', 'mods/lamp.jar']
  mods.value = ['mods/lamp.jar', 'mods/map.jar', 'mods/torch.jar']
  fit.value = ['options.txt', 'mods/torch.jar']
  expect(selected.value).toEqual(['logs/latest.log', 'mods/torch.jar'])

  select('all')
  expect(selected.value).toHaveLength(5)
  await load(Promise.resolve([]))
  expect(selected.value).toEqual(['mods/torch.jar'])
})
