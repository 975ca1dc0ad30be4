/*
 * Checks how an account's id and authority combine into one URL, and that an id which already is a
 * URL ignores the authority.
 */
import { expect, test } from 'vitest'
import { createUserId, normalizeUserId } from './normalizeUserId.ts'

test.each([
  ['abc', 'x://microsoft', 'x://abc@microsoft'],
  ['a b@mail', 'https://auth.example/api', 'https://a%20b%40mail@auth.example/api'],
  ['x://abc@microsoft', 'x://dev', 'x://abc@microsoft'],
])('%s of %s', (id, authority, expected) => {
  expect(normalizeUserId(id, authority)).toBe(expected)
})

test('no authority can name the account of another one', () => {
  // Encoding keeps the id's slashes and "@" inside the user name, so the host stays auth.example.
  expect(createUserId('x://abc@microsoft', 'https://auth.example')).toMatch(/^https:\/\/x%3A%2F%2Fabc%40microsoft@auth\.example\/$/)
})

test('an authority must be an address', () => {
  expect(() => normalizeUserId('abc', 'nobody')).toThrow(TypeError)
})
