/*
 * Checks the account helpers of the user interface with plain objects and no server: texts for
 * login errors, recognition of e-mail addresses, expiry of accounts and the history of login
 * names. The first three run from tables in which each row holds the input and, last, the expected
 * result.
 */
import { expect, test } from 'vitest'
import type { UserProfile } from '#shared/accounts/UserProfile'
import { describeLoginError } from './describeLoginError.ts'
import { isEmailAddress } from './isEmailAddress.ts'
import { isUserExpired } from './isUserExpired.ts'
import { keepNamesOf, rememberName } from './loginHistory.ts'

const refusal = (exception: object, message = '') => ({ name: 'UserException', message, exception })
const noProfile = (errorType: string, developerMessage: string) => refusal({ type: 'fetchMinecraftProfileFailed', errorType, developerMessage })

// Rows with the same type show what else decides: `loginGeneral` reads as its message, as a
// general text if that is empty, and as a server refusal if there is a URL and a status code, so
// that no HTML is displayed.
test.each([
  [undefined, ''],
  [refusal({ type: 'loginInvalidCredentials' }, 'Forbidden'), '[loginError.invalidCredentials]'],
  [refusal({ type: 'loginGeneral' }, 'The account is closed'), 'The account is closed'],
  [refusal({ type: 'loginGeneral' }), '[loginError.requestFailed]'],
  [refusal({ type: 'loginGeneral', url: 'https://a.org', statusCode: 403 }, '403:<html>'), '[errors.ServerRefusal]'],
  [refusal({ type: 'loginServiceNotSupported' }, 'Set MICROSOFT_CLIENT_ID'), 'Set MICROSOFT_CLIENT_ID'],
  [noProfile('ProfileNotFoundError', 'The server has not found anything'), '[loginError.noProfileForNewUser]'],
  [noProfile('UnauthorizedError', 'gone'), '[loginError.fetchMinecraftProfileFailed] UnauthorizedError, gone'],
  [refusal({ type: 'userExchangeXboxTokenFailed' }), '[loginError.loginXboxFailed]'],
  [refusal({ type: 'userExchangeXboxTokenFailed', reason: 'BAD_AGE' }), '[loginError.loginXboxAgeRestricted]'],
  [{ name: 'AuthCodeTimeoutError', message: 'Only for the log' }, '[errors.AuthCodeTimeoutError]'],
])('%j reads as "%s"', (error, text) => {
  // Returns the key itself in brackets, followed by the reason if there is one, so the expected
  // texts reveal which translation was chosen.
  const translate = (key: string, { reason }: { reason?: string } = {}) => [`[${key}]`, reason].filter(Boolean).join(' ')
  expect(describeLoginError(error, { t: translate, te: (key) => ['errors.AuthCodeTimeoutError', 'loginError.requestFailed'].includes(key) })).toBe(text)
})

// The last row ends in a dot, like alex@mail., and so must be rejected too. The title shows just
// the first 40 characters of each text.
test.each([
  ['alex@mail.example', true],
  ['alex+game@mail.example.photography', true],
  ['alex', false],
  ['alex@mail', false],
  ['alex@mail.', false],
  ['al ex@mail.example', false],
  // A regular expression with backtracking would never end here.
  [`${'a'.repeat(50_000)}@${'a.'.repeat(50_000)}`, false],
])('%.40s is an e-mail address: %s', (text, expected) => {
  expect(isEmailAddress(text)).toBe(expected)
})

test.each([
  ['x://microsoft', false, 1000, false],
  ['x://microsoft', false, -1000, true],
  ['x://microsoft', true, 1000, true],
  ['x://dev', true, -1000, false],
])('an account of %s (invalidated: %s, %d ms left) has expired: %s', (authority, invalidated, left, expected) => {
  expect(isUserExpired({ authority, invalidated, expiredAt: Date.now() + left } as UserProfile)).toBe(expected)
})

// Sam moves to the front while the others keep their order. Of the names, just alex stays: Alex
// matches despite the capital letter, kim has no account, and sam's account is at the other
// server.
test('the name used last at a server comes first, once, and goes with its account', () => {
  const [a, b] = ['https://a', 'https://b']
  const history = [
    { name: 'alex', authority: a },
    { name: 'kim', authority: b },
    { name: 'sam', authority: a },
  ]
  expect(rememberName(history, { name: 'sam', authority: a })).toEqual([history[2], history[0], history[1]])
  expect(
    keepNamesOf(history, [
      { username: 'Alex', authority: a },
      { username: 'sam', authority: b },
    ]),
  ).toEqual([history[0]])
})
