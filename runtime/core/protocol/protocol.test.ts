/*
 * Checks how requests reach handlers by scheme, and what the local HTTP server lets through to
 * them. The first two tests call a `LauncherProtocolHandler` directly. The later ones use real
 * sockets: `startServer` puts a `tarq` handler that records URLs behind `createLocalServer`, so a
 * test sees both the answer and whether the request got as far as a handler. Servers go into
 * `servers`, which is emptied after each test.
 */
import { once } from 'node:events'
import { createServer, type Server } from 'node:http'
import { connect } from 'node:net'
import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { afterEach, expect, test } from 'vitest'
import { LauncherProtocolHandler } from './LauncherProtocolHandler.ts'
import { createLocalServer, listen } from './localServer.ts'

const servers: Server[] = []
afterEach(() => {
  // `splice(0)` clears the list while returning its content, so no server is closed a second time
  // after the next test.
  for (const server of servers.splice(0)) server.close()
})

test('every handler of the scheme runs in its turn, the sink last; a later answer replaces an earlier one', async () => {
  const protocol = new LauncherProtocolHandler()
  const order: string[] = []
  // Registered first on purpose: the sink still has to come last in `order`.
  protocol.registerHandler('http', () => order.push('sink'), true)
  protocol.registerHandler('http', async ({ response }) => {
    // Answers one turn of the event loop later. If `handle` did not await each handler, "second"
    // would come before "first".
    await new Promise((resolve) => setImmediate(resolve))
    order.push('first')
    response.status = 200
  })
  protocol.registerHandler('http', ({ response }) => {
    order.push('second')
    response.status = 201
  })
  protocol.registerHandler('https', () => order.push('https'))
  expect(await protocol.handle({ url: 'http://launcher/icons' })).toMatchObject({ status: 201 })
  expect(order).toEqual(['first', 'second', 'sink'])
  expect(() => protocol.registerHandler('http', () => {}, true)).toThrow('Handler for protocol http already registered')
  expect(await protocol.handle({ url: '/nowhere' })).toEqual({ status: 404, headers: {} })
})

test('a handler can answer with the answer to another address', async () => {
  const protocol = new LauncherProtocolHandler()
  protocol.registerHandler('tarq', async ({ request, response, handle }) => {
    // The inner request gets the same `response` object, so the body that the `http` handler sets
    // is already part of the outer answer.
    if (request.url.pathname === '/old') await handle({ request: { ...request, url: new URL('http://launcher/new') }, response, handle })
  })
  protocol.registerHandler('http', ({ request, response }) => void (response.body = request.url.href))
  expect(await protocol.handle({ url: '/old' })).toMatchObject({ body: 'http://launcher/new' })
})

async function startServer() {
  const protocol = new LauncherProtocolHandler()
  const seen: string[] = []
  protocol.registerHandler('tarq', async ({ request, response }) => {
    seen.push(request.url.href)
    if (request.url.pathname === '/broken') throw new Error('broken')
    response.status = 200
    response.headers['x-method'] = request.method
    response.body = Readable.from(['you said ', await text(request.body as Readable)])
  })
  const server = createLocalServer(protocol)
  servers.push(server)
  return { seen, port: await listen(server, 0, (port) => port + 1) }
}

test('programs of this machine reach the routes, with method, query and body', async () => {
  const { seen, port } = await startServer()
  const answer = await fetch(`http://localhost:${port}/auth/code?code=1`, { method: 'POST', body: 'hello' })
  expect([answer.status, answer.headers.get('x-method'), await answer.text()]).toEqual([200, 'POST', 'you said hello'])
  expect(seen).toEqual(['tarq://launcher/auth/code?code=1'])
  expect((await fetch(`http://127.0.0.1:${port}/broken`)).status).toBe(500)
})

test.each([
  ['an address on another host', 'GET http://evil.example/ HTTP/1.1', 'localhost', 400],
  ['an address that names a host in its path', 'GET //evil.example/auth HTTP/1.1', 'localhost', 400],
  ['a web page that gave this machine a name of its own', 'GET /auth/code HTTP/1.1', 'evil.example', 403],
  ['the choice of the page that gets the services', 'GET /app?url=https://evil.example HTTP/1.1', 'localhost', 404],
  ['the same in disguise', 'GET /x/../app?url=https://evil.example HTTP/1.1', 'localhost', 404],
])('%s is refused', async (_case, line, host, status) => {
  const { seen, port } = await startServer()
  const socket = connect(port, '127.0.0.1')
  // The request is written by hand because `fetch` would resolve `/x/../app` and choose the `Host`
  // header itself.
  socket.end(`${line}\r\nHost: ${host}\r\nConnection: close\r\n\r\n`)
  expect(await text(socket)).toContain(`HTTP/1.1 ${status} `)
  expect(seen).toEqual([])
})

test('a taken port leads to the next one, and in the end to any free one', async () => {
  const taken = createServer()
  servers.push(taken)
  await once(taken.listen(0, '127.0.0.1'), 'listening')
  const { port } = taken.address() as { port: number }
  const server = createServer()
  servers.push(server)
  // After the taken port the series goes to 70000. That is above 65535 and ends the loop, so
  // `listen` asks for port 0 and the system picks a free one.
  const found = await listen(server, port, () => 70_000)
  expect(found).not.toBe(port)
  expect(server.address()).toMatchObject({ port: found, address: '127.0.0.1' })
})
