/*
 * Checks that a pool whose connector fails passes the very same error to a later request too,
 * instead of leaving it waiting.
 */
import { expect, test } from 'vitest'
import { OriginPools } from './OriginPools.ts'

test('a server with the certificate of another name fails every request, not only the first', { timeout: 10_000 }, async () => {
  const failure = Object.assign(new Error('Another name'), { code: 'ERR_TLS_CERT_ALTNAME_INVALID' })
  const pools = new OriginPools({ connect: (_options, callback) => void setImmediate(callback, failure, null) }, () => 1)
  const ask = () =>
    new Promise((resolve) =>
      pools.dispatch({ origin: 'https://parked.test', path: '/', method: 'GET' }, { onRequestStart() {}, onResponseError: (_, error) => resolve(error) }),
    )
  // The second request is sent only after the first has failed.
  expect([await ask(), await ask()]).toEqual([failure, failure])
})
