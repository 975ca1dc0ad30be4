/*
 * Checks the default name that is built from an instance's versions, and the order in which a
 * typed name is judged.
 */
import { expect, test } from 'vitest'
import { findNameProblem, getDefaultName } from './instanceName.ts'

test('names an instance after what it runs, and unlike all others', () => {
  // With two loaders present, forge wins, as it comes first in the list of loaders.
  const runtime = { minecraft: '1.20.1', forge: '47.2.0', fabricLoader: '0.15.0' }
  expect(getDefaultName(runtime, [])).toBe('1.20.1-forge47.2.0')
  expect(getDefaultName(runtime, ['1.20.1-forge47.2.0'])).toBe('1.20.1-forge47.2.0-1')
  // Both "1.21" and "1.21-1" are taken, so the counter moves on to 2.
  expect(getDefaultName({ minecraft: '1.21' }, ['1.21', '1.21-1'])).toBe('1.21-2')
  expect(getDefaultName({ minecraft: '' }, [])).toBe('')
})

test.each([
  ['Castle', undefined],
  ['  ', 'instance.requireName'],
  ['Village  ', 'instance.duplicatedName'],
  ['Kaстле', 'instance.nameNoCyrillic'],
])('judges the name "%s"', (name, problem) => expect(findNameProblem(name, ['Village'])).toBe(problem))
