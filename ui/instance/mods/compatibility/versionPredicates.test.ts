/*
 * Tables of requirements and versions pin down how parseVersionPredicate and SemanticVersion
 * behave together. Accepted and refused versions share a row, unreadable versions are listed with
 * their messages, and the last tests cover equality, text form and intervals.
 */
import { expect, test } from 'vitest'
import { SemanticVersion } from './SemanticVersion.ts'
import { parseVersionPredicate } from './versionPredicates.ts'

// A blank requirement counts like "*". Such rows have undefined as the refused version, since they
// accept everything.
test.each([
  ['>=1.20 <1.21', '1.20.4', '1.21'],
  ['~1.20', '1.20.6', '1.21'],
  ['^1.2', '1.9', '2.0'],
  ['1.20.x', '1.20.1', '1.19'],
  ['>=1.0.0', '1.0.0+build.5', '1.0.0-beta'],
  ['<1.0.0-beta.11', '1.0.0-beta.2', '1.0.0'],
  ['*', 'anything', undefined],
  ['  ', '0', undefined],
  // A version that does not begin with a number cannot be compared.
  ['x', undefined, '1'],
  ['>=0.5', '0.5.3+mc1.20', 'mc1.20-0.5.3'],
  ['~26.4-', '26.4-alpha.1', '26.3'],
  ['>=26.4- <26.5-', '26.4', '26.5-1'],
])('%j takes %s, not %s', (requirement, taken, refused) => {
  const predicate = parseVersionPredicate(requirement)
  if (taken !== undefined) expect(predicate.test(new SemanticVersion(taken, true))).toBe(true)
  if (refused !== undefined) expect(predicate.test(new SemanticVersion(refused, true))).toBe(false)
})

// The row "x" matters to parseReference, which catches this error and reads the text again with
// false as the second argument.
test.each([
  ['x.1', 'Interjacent wildcard (1.x.2) are disallowed!'],
  ['1.x-beta', 'Pre-release versions are not allowed to use X-ranges!'],
  ['1..2', 'Missing version number component!'],
  ['1.', 'Negative version number component found!'],
  ['.1', 'Missing version component!'],
  ['1-a_b', "Invalid prerelease string 'a_b'!"],
  ['x', "Versions of form 'x' or 'X' not allowed!"],
])('%s is no version', (text, message) => {
  // The constructor runs inside a function so that expect can catch what it throws.
  expect(() => new SemanticVersion(text, true)).toThrow(message)
})

test('equal versions may be written differently, but only the same build is the same', () => {
  const parse = (text: string) => new SemanticVersion(text, true)
  expect(parse('1.0').equals(parse('1.0.0'))).toBe(true)
  // Builds count for equals, although the table above lets ">=1.0.0" take "1.0.0+build.5".
  expect(parse('1.0').equals(parse('1.0+2'))).toBe(false)
  expect(String(parse('1.x.x'))).toBe('1.x')
})

test('a requirement tells between which versions it lies', () => {
  const { min, max, isMinInclusive, isMaxInclusive } = parseVersionPredicate('>=1 ~1.2.3').getInterval()
  expect([String(min), String(max), isMinInclusive, isMaxInclusive]).toEqual(['1.2.3', '1', false, false])
})
