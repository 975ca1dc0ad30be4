/*
 * Checks that a claimed reset of 99999999 seconds becomes a pause of 300, so the second request
 * gets 429 without reaching `ask`.
 */
import { expect, test } from 'vitest'
import { RequestGate } from './RequestGate.ts'

test('no header shuts a market for longer than some minutes', async () => {
  const gate = new RequestGate()
  const headers = { 'x-ratelimit-remaining': '0', 'x-ratelimit-reset': '99999999' }
  const ask = async () => ({ status: 200, headers })
  expect(await gate.send(ask)).toMatchObject({ status: 200 })
  expect(await gate.send(ask)).toMatchObject({ status: 429, headers: { 'retry-after': '300' } })
})
