/*
 * Checks which folder is proposed when some candidates have problems.
 */
import { expect, test } from 'vitest'
import type { DirectoryProblem, SetupPreset } from '#shared/setup/gameDataFolder'
import { chooseFolder } from './chooseFolder.ts'

// "exists" does not rule a folder out, so "/home" stays. In the last case all three candidates are
// refused, and the default comes back regardless.
test.each<[Record<string, DirectoryProblem>, string]>([
  [{}, '/home'],
  [{ '/home': 'exists' }, '/home'],
  [{ '/home': 'invalidchar', '/': 'noperm' }, '/data'],
  [{ '/home': 'invalidchar', '/': 'noperm', '/data': 'bad' }, '/home'],
])('with the problems %j, the games go to %s', async (problems, folder) => {
  const preset = { defaultPath: '/home', drives: [{ selectedPath: '/' }, { selectedPath: '/data' }] } as SetupPreset
  expect(await chooseFolder(preset, async (path) => problems[path])).toBe(folder)
})
