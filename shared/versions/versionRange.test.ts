/*
 * Checks which versions a range contains, how a bare version is treated, and with which message
 * each kind of malformed range is refused.
 */
import { expect, test } from 'vitest'
import { parseVersion } from './mavenVersion.ts'
import { VersionRange } from './versionRange.ts'

test.each([
  ['1.0', ['0.1', '99'], []],
  ['[1.0]', ['1', '1.0.0'], ['1.0.1']],
  ['[1.0,2.0)', ['1', '2.0-rc1'], ['0.9', '2.0']],
  ['(1.0,2.0]', ['1.1', '2'], ['1', '2.0.1']],
  ['(,1.0] , [1.2,)', ['0.1', '1', '1.2', '9'], ['1.1']],
  ['[1.0,),[2.0,3.0]', ['5'], ['0.1']],
])('%s', (spec, inside, outside) => {
  const range = VersionRange.createFromVersionSpec(spec)
  const contained = (version: string) => range.containsVersion(parseVersion(version))
  // Both filters are compared at once, so that a failure shows the misplaced versions: those
  // missing from the first list, or those present in the second.
  expect([inside.filter(contained), outside.filter(contained)]).toEqual([inside, []])
})

test('a version without brackets is only recommended', () => {
  expect(VersionRange.from('1.0').recommendedVersion?.majorVersion).toBe(1)
  expect(VersionRange.from(undefined)).toBeUndefined()
})

// The first row is refused because its two boundaries are the same text, the second because 1.0 is
// older than 2.0.
test.each([
  ['[1.0,1.0]', 'Range cannot have identical boundaries: [1.0,1.0]'],
  ['[2.0,1.0]', 'Range defies version ordering: [2.0,1.0]'],
  ['(1.0)', 'Single version must be surrounded by []: (1.0)'],
  ['[1.0,2.0],1.5', 'Only fully-qualified sets allowed in multiple set scenario: [1.0,2.0],1.5'],
  ['[1.0', 'Unbounded range: [1.0'],
  ['[1.0,2.0],[1.5,3.0]', 'Ranges overlap: [1.0,2.0],[1.5,3.0]'],
])('%s is refused', (spec, message) => {
  expect(() => VersionRange.from(spec)).toThrow(new Error(message))
})
