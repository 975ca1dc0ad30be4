/*
 * Checks a connection carried by a real browser page from the handshake to its end. The client
 * script is bundled once and run in a page for Alice, while Bob's side gets no such page. The test
 * passes the session descriptions between the hubs by hand, sends bytes through a forwarded port
 * to an echo server and back, and then closes the page.
 */
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { connect, createServer, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import puppeteer, { type Browser } from 'puppeteer-core'
import { build, type Rolldown } from 'vite'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { findBrowser } from '#host/chromium/findBrowser'
import { hasOwnPrograms } from '#tests/support/conditions'
import { createPeerSide, endPeerSides, hearNoGames } from '#tests/support/peerSides'

let browser: Browser
let program: string

beforeAll(async () => {
  const entry = join(import.meta.dirname, '../../../bridge/client/connectPlayers.ts')
  const lib = { entry, name: 'bridge', formats: ['iife' as const] }
  // As an IIFE, the bundle defines the global `bridge`, through which `carry` calls it in the
  // page.
  const [{ output }] = (await build({ configFile: false, logLevel: 'error', build: { write: false, lib } })) as Rolldown.RolldownOutput[]
  program = output[0].code
  // Chromium would otherwise hide local addresses behind mDNS names, and `describe` in
  // `BrowserLink` finds the UDP port only in a candidate with a numeric address.
  browser = await puppeteer.launch({ executablePath: findBrowser(), args: ['--no-sandbox', '--disable-features=WebRtcHideLocalIpsWithMdns'] })
}, 60_000)
afterEach(endPeerSides)
afterAll(() => browser.close())

test.runIf(hasOwnPrograms).each(['begins', 'answers'])('a launcher whose window carries its connections %s, and all ends with the window', async (role) => {
  hearNoGames()
  const page = await browser.newPage()
  const carry = (address: string) => void page.evaluate(`${program}; bridge.connectPlayers(${JSON.stringify(address)})`)
  const [alice, bob] = await Promise.all([createPeerSide('Alice', carry), createPeerSide('Bob')])
  const [first, second] = role === 'begins' ? [alice, bob] : [bob, alice]
  await first.hub.initiate()
  // A `BrowserLink` reports `complete` only after the router has answered, so the description read
  // next has its final candidates.
  await vi.waitFor(() => expect(first.connection()!.iceGatheringState).toBe('complete'))
  await second.hub.setRemoteDescription({ type: 'answer', description: first.connection()!.localDescriptionSDP })
  await vi.waitFor(() => expect(second.connection()!.iceGatheringState).toBe('complete'))
  await first.hub.setRemoteDescription({ type: 'answer', description: second.connection()!.localDescriptionSDP })

  // More than the launcher sends before the other side confirms it.
  const bytes = randomBytes(5_000_000)
  const echo = createServer({ allowHalfOpen: true }, (socket) => socket.pipe(socket)).listen(0)
  await once(echo, 'listening')
  bob.hub.setExposedPorts([[(echo.address() as AddressInfo).port, 0]])
  await vi.waitFor(() => expect(alice.openPorts.size).toBe(1))
  const socket = connect([...alice.openPorts][0]!, '127.0.0.1')
  // 5,000,000 bytes exceed `MAX_UNCONFIRMED`, which is 4,194,304, so the transfer cannot finish
  // without confirmations. Ending the socket here closes one direction only, and the echo still
  // comes back.
  socket.end(bytes)
  expect((await buffer(socket)).equals(bytes)).toBe(true)
  echo.close()
  expect(bob.connection()).toMatchObject({ connectionState: 'connected', userInfo: { name: 'Alice' } })

  await page.close()
  await vi.waitFor(() => {
    for (const { connection } of [alice, bob]) expect(connection()!.connectionState).toBe('closed')
  })
})
