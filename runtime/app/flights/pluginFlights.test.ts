/*
 * Checks how feature switches are fetched, cached and served to pages, using a real local HTTP
 * server as the service. `answer` decides what that server replies, and `asked` records the
 * addresses it receives. Calling `start` twice within a test acts as two program starts, because
 * both share one cache file.
 */
import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { LauncherProtocolHandler } from '../../core/protocol/LauncherProtocolHandler.ts'
import { kClientToken } from '../../core/registry/clientToken.ts'
import { kFlights } from '../../core/registry/flights.ts'
import { provideFlights } from './pluginFlights.ts'

/**
 * While this is undefined, the server accepts requests but leaves them open.
 */
let answer: { status: number; body: string } | undefined
const asked: string[] = []
const server = createServer(({ url }, response) => {
  asked.push(url!)
  if (answer) response.writeHead(answer.status).end(answer.body)
})
let service: string
beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening')
  service = `http://127.0.0.1:${(server.address() as AddressInfo).port}/flights`
})
// The request left unanswered would otherwise keep its connection, and with it the server, open.
afterAll(() => server.close().closeAllConnections())

let cacheFile: string
beforeEach(() => {
  asked.length = 0
  cacheFile = join(createTestFolder(), 'flights.json')
})

/** Starts the plugin for the feature switches, and returns them with the script that pages load. */
async function start(...services: string[]) {
  const { app, logger } = createTestApp()
  const protocol = new LauncherProtocolHandler()
  const host = { getLocale: () => 'en' }
  Object.assign(app, { appDataPath: join(cacheFile, '..'), protocol, host, fetch, version: '1.2.3', build: 0 })
  app.registry.register(kClientToken, 'token')
  // Not awaited, so the page request below arrives while the switches may still be loading. The
  // handler itself waits for them.
  void provideFlights(app, services)
  const { body } = await protocol.handle({ url: 'http://launcher/flights' })
  return { flights: await app.registry.get(kFlights), script: body, logger }
}

test('without a service nobody is asked and nobody waits', async () => {
  expect(await start()).toMatchObject({ flights: {}, script: 'window.flights = {}' })
})

test('the answer of the first service that can be reached holds now and at later starts', async () => {
  answer = { status: 200, body: '{"a":1,"b":2}' }
  // Nothing is expected to listen on port 1, so the connection fails and the next service is
  // asked.
  const { flights, script } = await start('http://127.0.0.1:1/', service)
  expect(flights).toEqual({ a: 1, b: 2 })
  expect(script).toBe('window.flights = {"a":1,"b":2}')
  expect(asked).toEqual(['/flights?version=1.2.3&build=0&locale=en&clientToken=token'])

  answer = { status: 200, body: '{"b":3}' }
  const later = await start(service)
  // With a cache the page does not wait for the service, so it still gets the stored `b` of 2. The
  // fetched 3 is merged into the same object afterwards, and `a` survives because the answer lacks
  // it.
  expect(later.script).toBe('window.flights = {"a":1,"b":2}')
  await vi.waitFor(() => expect(later.flights).toEqual({ a: 1, b: 3 }))
  await vi.waitFor(() => expect(readFileSync(cacheFile, 'utf8')).toBe('{"a":1,"b":3}'))
})

test('a service that fails or does not answer changes nothing', async () => {
  writeFileSync(cacheFile, 'no json')
  answer = { status: 500, body: '{"a":1}' }
  // A status of 500 still counts as an answer, so the second service is not tried and exactly one
  // error is logged.
  const { flights, logger } = await start(service, 'http://127.0.0.1:1/')
  expect(flights).toEqual({})
  expect(logger.error).toHaveBeenCalledExactlyOnceWith(new Error('Failed to fetch flights: 500'))
  answer = undefined
  // No usable cache exists, so this start waits for the 2 second limit and then goes on without an
  // answer.
  expect((await start(service)).flights).toEqual({})
  expect(readFileSync(cacheFile, 'utf8')).toBe('no json')
})
