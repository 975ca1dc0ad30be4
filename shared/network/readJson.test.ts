/*
 * Checks that text answers pass unchanged, while whole HTML pages and error statuses are rejected.
 */
import { expect, test } from 'vitest'
import { readText } from './readJson.ts'

test.each([
  ['a text', 'OK', 200, 'OK'],
  ['a part of a page', '<p>100% new</p>', 200, '<p>100% new</p>'],
  ['the page on which a network wants a sign-in', '\n<!DOCTYPE html><html lang="en">', 200, undefined],
  ['a refusal', 'OK', 503, undefined],
])('%s in the place of a text', async (_what, body, status, text) => {
  const url = 'https://service.test/send'
  const read = readText(new Response(body, { status }), url)
  // An undefined text marks an expected failure. The sign-in page fails with its own status, 200.
  await (text ? expect(read).resolves.toBe(text) : expect(read).rejects.toMatchObject({ name: 'AnswerError', url, statusCode: status }))
})
