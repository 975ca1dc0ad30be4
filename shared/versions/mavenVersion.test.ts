/*
 * Checks the order of version texts, the distance that a comparison returns, and the split into
 * numbers and a qualifier.
 */
import { expect, test } from 'vitest'
import { parseVersion } from './mavenVersion.ts'

const compare = (left: string, right: string) => parseVersion(left).compareTo(parseVersion(right))

// The expected results were compared with those of Maven itself.
test('versions are in the order that Maven gives them', () => {
  const ascending = [
    ['1-alpha', '1-a1', '1-alpha-2', '1-beta', '1-milestone', '1-cr1', '1-rc2', '1-SNAPSHOT', '1', '1-sp', '1-foo', '1-1', '1.1'],
    ['0.14.21', '0.15', '1.7.10', '1.12', '1.12-pre6', '1.12.2', '1.20.1-forge-47.1.0', '1.20.1-47.1.0', '20w14a', '21'],
    ['0.7.2+build.175', '0.7.2+build.1000', '0.7.2.1'],
    ['14.23.5.2768', '14.23.5.2860', '14.23.5.2860-1.12.2'],
  ]
  for (const versions of ascending) {
    // `sort` is stable, so neighbours that compared as equal would stay reversed and fail here.
    expect(versions.toReversed().sort(compare)).toEqual(versions)
    // `slice(1)` shifts the indexes by one, so `versions[index]` is the neighbour just below
    // `higher`.
    versions.slice(1).forEach((higher, index) => expect(compare(versions[index], higher), higher).toBeLessThan(0))
  }
  const equal = ['1.0a1 1.0-alpha-1', '1-ga 1', '1-final 1', '1-cr1 1-rc1', '1.0-1 1-1', '1.0.0 1', '1.01 1.1']
  for (const pair of equal) expect(compare(...(pair.split(' ') as [string, string])), pair).toBe(0)
})

test('two numbers are as far apart as their difference', () => {
  // The first numbers that differ decide: 18 - 20 gives -2, and the last part of "1.18.2" has no
  // say.
  expect([compare('1.18.2', '1.20'), compare('1.20.1', '1.20.2'), compare('1.20', '1.18')]).toEqual([-2, -1, 2])
})

test('a version without end is compared, too', () => {
  // These 100,000 characters switch between digit and letter each time, so a recursion per switch
  // could exhaust the stack.
  const endless = '1a'.repeat(50_000)
  expect(compare(endless, endless)).toBe(0)
})

// A leading zero keeps "01" a qualifier. A fourth dotted number or an empty part makes the whole
// text the qualifier.
test.each([
  ['1.2.3-4', { majorVersion: 1, minorVersion: 2, incrementalVersion: 3, buildNumber: 4 }],
  ['1.2.3-SNAPSHOT', { majorVersion: 1, minorVersion: 2, incrementalVersion: 3, qualifier: 'SNAPSHOT' }],
  ['1.2.3.beta', { majorVersion: 1, minorVersion: 2, incrementalVersion: 3, qualifier: 'beta' }],
  ['1.2-01', { majorVersion: 1, minorVersion: 2, qualifier: '01' }],
  ['1.2.3.4', { qualifier: '1.2.3.4' }],
  ['012', { qualifier: '012' }],
  ['21w37a', { qualifier: '21w37a' }],
  ['1..2-3', { qualifier: '1..2-3' }],
])('%s is split into its parts', (text, parts) => {
  const { comparable: _comparable, compareTo: _compareTo, ...actual } = parseVersion(text)
  // `toEqual` treats undefined fields as absent, so parts that a row omits must be undefined.
  expect(actual).toEqual(parts)
})
