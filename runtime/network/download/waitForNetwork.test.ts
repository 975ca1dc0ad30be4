import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { noteHeard } from '../heardServers.ts'
import { NetworkAgent } from '../NetworkAgent.ts'
import { waitForNetwork } from './waitForNetwork.ts'

test.each([
  ['takes long for each answer', [1500, 1500, 1500, 1500], false],
  ['answers only new requests, as after an outage', [Infinity, 0], true],
])('a known server that %s', async (_manner, delays, wasAway) => {
  const server = createServer(async (_request, response) => {
    const delay = delays.shift() ?? 0
    if (delay < Infinity) await sleep(delay).then(() => response.end())
  })
  onTestFinished(() => void server.close().closeAllConnections())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  noteHeard(url)
  expect(await waitForNetwork({ url, dispatcher: new NetworkAgent('test') }, performance.now())).toBe(wasAway)
})
