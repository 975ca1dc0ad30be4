/*
 * Checks the sort orders against lists that are written newest first: each is brought into another
 * order, sorted again and compared with the original. The choice of the latest version is checked
 * too, for lists with and without a release and for an empty one.
 */
import { expect, test } from 'vitest'
import { compareNewestFirst, compareNewestOptifineFirst, getLatestVersion } from './versionOrder.ts'

test.each([
  [
    'the game',
    [
      '26.4-snapshot-10',
      '26.4-snapshot-2',
      '26.3',
      '26.1.2',
      '26.1.1-rc-1',
      '26.1',
      '26.1-rc-1',
      '26.1-pre-2',
      '26.1-pre-1',
      '26.1-snapshot-9',
      '1.21.11',
      '1.20.1',
      '1.20',
      '1.20-pre1',
      '1.14.2 Pre-Release 4',
      '1.9',
    ],
  ],
  [
    'NeoForge',
    [
      '26.1.2.10',
      '26.1.2.9',
      '26.1.2.8-beta',
      '26.1.0.19-beta',
      '26.1.0.2-beta',
      '26.1.0.0-beta',
      '26.1.0.0-alpha.12+pre-1',
      '26.1.0.0-alpha.3+snapshot-2',
      '21.11.38-beta',
      '21.1.9',
      '20.4.80-beta',
    ],
  ],
  ['Forge', ['65.0.10', '65.0.9', '47.2.0', '14.23.5.2860', '14.23.5.2768', '10.13.4.1614-1.7.10', '10.13.4.1566-1.7.10', '10.13.4.1566']],
  ['Fabric and Quilt', ['0.30.0-beta.7', '0.29.2', '0.29.2-beta.1', '0.15.11', '0.9.3+build.207', '0.9.3+build.99']],
])('the versions of %s are in their order', (_, versions) => {
  // Sorting by the last two characters first scatters neighbouring versions, and does so in the
  // same way in every run.
  const mixed = versions.toSorted((one, other) => one.slice(-2).localeCompare(other.slice(-2)) || one.localeCompare(other))
  expect(mixed.sort(compareNewestFirst)).toEqual(versions)
})

test('the versions of OptiFine are in their order', () => {
  const versions = ['HD_U_J1_pre1', 'HD_U_I10', 'HD_U_I5', 'HD_U_I5_pre10', 'HD_U_I5_pre9']
  expect(versions.toSorted().sort(compareNewestOptifineFirst)).toEqual(versions)
})

test('the latest version is a finished one, where there is one', () => {
  expect(getLatestVersion(['0.29.2', '0.30.0-beta.7', '0.29.1'])).toBe('0.29.2')
  // No release is among these, so the newest beta is taken, with 19 above 2 as numbers.
  expect(getLatestVersion(['26.1.0.0-beta', '26.1.0.19-beta', '26.1.0.2-beta'])).toBe('26.1.0.19-beta')
  expect(getLatestVersion(['10.13.4.1566', '10.13.4.1614-1.7.10'])).toBe('10.13.4.1614-1.7.10')
  // "26.1.2-rc-1" sorts first, but the letter after its dash rules it out.
  expect(getLatestVersion(['26.1', '26w14a', '26.1.2-rc-1'])).toBe('26.1')
  expect(getLatestVersion([])).toBeUndefined()
})
