/*
 * Sends real requests through `NetworkAgent` and `createFetch` to small servers on the local
 * machine, and checks what these servers saw and what the caller got. `serve` starts an HTTP
 * server whose answers a test can hold back, and `get` sends one request through a dispatcher and
 * reads its text. By holding answers back, a test keeps requests running while it changes the
 * settings, reads the status of the pools or removes one. The servers from `serve` share one list,
 * which is emptied after each test.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import { createServer as createSocketServer, type AddressInfo, type Socket } from 'node:net'
import { request, type Dispatcher } from 'undici'
import { afterEach, expect, test, vi } from 'vitest'
import { createFetch } from './createFetch.ts'
import { NetworkAgent } from './NetworkAgent.ts'

const servers: Server[] = []
// Connections are cut too, as a kept-alive or unanswered one would keep its server from closing.
// `splice(0)` empties the list, so no server is closed twice.
afterEach(() => {
  for (const server of servers.splice(0)) server.close().closeAllConnections()
})

/**
 * Port 0 lets the system pick a free port. If `answer` returns a promise, the request stays open
 * until it resolves.
 */
async function serve(answer: (request: IncomingMessage) => Promise<string> | string) {
  const server = createServer(async (request, response) => response.end(await answer(request)))
  servers.push(server)
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return { server, origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
}

const get = async (dispatcher: Dispatcher, url: string, options: object = {}) => (await request(url, { dispatcher, ...options })).body.text()

test('requests carry the name of the launcher unless they have their own, and never a password of the proxy', async () => {
  const { origin } = await serve(({ headers }) => headers['user-agent']!)
  const agent = new NetworkAgent('launcher')
  expect(await get(agent, origin)).toBe('launcher')
  // Here the headers are a list in which names and values alternate, and the name is in mixed
  // case. Both must still be recognised, or the launcher's name would be added as well.
  expect(await get(agent, origin, { headers: ['User-Agent', 'own'] })).toBe('own')
  await expect(get(agent, origin, { headers: { 'Proxy-Authorization': 'x' } })).rejects.toThrow('into its address')
})

test('the limit of connections changes while requests wait', async () => {
  // Holds a function for each request that has reached the server; calling it sends the answer.
  const open: (() => void)[] = []
  const { origin } = await serve(() => new Promise((resolve) => open.push(() => resolve(''))))
  const agent = new NetworkAgent('launcher')
  agent.configure({ connectionLimit: 2, proxy: '' })
  const answerOne = async () => {
    await vi.waitFor(() => expect(open).not.toHaveLength(0))
    open.shift()!()
  }
  const all = Promise.all(Array.from({ length: 10 }, () => get(agent, origin)))
  await vi.waitFor(() => expect(agent.pools.getStatus()[origin]).toMatchObject({ running: 2, queued: 8, size: 10 }))
  agent.configure({ connectionLimit: 4, proxy: '' })
  await answerOne()
  // One of 10 requests is answered, which leaves 9: 4 running under the new limit and 5 queued.
  await vi.waitFor(() => expect(agent.pools.getStatus()[origin]).toMatchObject({ connected: 4, running: 4, queued: 5 }))
  agent.configure({ connectionLimit: 1, proxy: '' })
  for (let left = 9; left > 0; left--) await answerOne()
  await all
  // The lower limit closes no connection: the 4 that were opened before are still there, now free.
  expect(agent.pools.getStatus()[origin]).toMatchObject({ free: 4, size: 0 })
  await agent.pools.remove(origin)
  expect(agent.pools.getStatus()).toEqual({})
})

test('connections go through the proxy while there is one, with the password in its address', async () => {
  const { server, origin } = await serve(() => 'answer')
  const proxy = await serve(() => '')
  const tunnels: string[] = []
  proxy.server.on('connect', ({ url, headers }: IncomingMessage, socket: Socket) => {
    // After this reset, the request is sent again.
    if (tunnels.push(`${url} ${headers['proxy-authorization']}`) === 1) return void socket.resetAndDestroy()
    // The address below holds `p%40ss%`: `%40` becomes "@", while the last "%" starts no escape
    // and must stay as it is.
    const isAllowed = headers['proxy-authorization'] === `Basic ${btoa('me:p@ss%')}`
    socket.write(`HTTP/1.1 ${isAllowed ? '200 OK' : '407 Proxy Authentication Required'}\r\n\r\n`)
    // Hands the tunnel to the other server as if a client had connected there, so `game.test`
    // never has to exist.
    if (isAllowed) server.emit('connection', socket)
  })
  const agent = new NetworkAgent('launcher')
  const use = async (address: string) => {
    // A new proxy counts only for new connections. Without removing the pool, the next request
    // could reuse a tunnel through the previous proxy.
    await agent.pools.remove('http://game.test')
    agent.configure({ connectionLimit: 64, proxy: address })
  }
  const fetch = createFetch(agent.pools, 'launcher')
  await use(proxy.origin.replace('//', '//me:p%40ss%@'))
  expect(await (await fetch('http://game.test/')).text()).toBe('answer')
  await use(proxy.origin)
  await expect(get(agent, 'http://game.test/')).rejects.toThrow('Proxy response !== 200 when HTTP Tunneling')
  const refusal = { exception: { statusCode: 407, url: 'http://game.test' } }
  await expect(fetch('http://game.test/')).rejects.toMatchObject(refusal)
  await use('http://127.0.0.1:1')
  await expect(get(agent, 'http://game.test/')).rejects.toMatchObject({ name: 'ProxyConnectionError', unreachable: 'http://127.0.0.1:1' })
  await use('')
  expect(await get(agent, origin)).toBe('answer')
  const accepted = `game.test:80 Basic ${btoa('me:p@ss%')}`
  // The first tunnel was reset and the second one used, then two were refused for lack of a
  // password. The proxy that cannot be reached and the direct request add none.
  expect(tunnels).toEqual([accepted, accepted, 'game.test:80 undefined', 'game.test:80 undefined'])
})

test('a request that sets out on a connection which the server no longer serves is sent again, but not a refused one', async () => {
  const seen: number[] = []
  const server = createSocketServer((socket) => {
    // `seen` has a count per connection of the chunks of data received, and `connection` is its
    // position there.
    const connection = seen.push(0) - 1
    socket
      .on('error', () => {})
      .on('data', (data) => {
        // Only the first chunk on a connection is answered. A second request on it finds the
        // socket destroyed, like a kept-alive connection that the server has given up.
        const isServed = seen[connection]!++ === 0 && !data.includes('/refuse')
        if (isServed) socket.write('HTTP/1.1 200 OK\r\ncontent-length: 2\r\n\r\nok')
        else socket.destroy()
      })
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const agent = new NetworkAgent('launcher')
  expect([await get(agent, origin), await get(agent, origin)]).toEqual(['ok', 'ok'])
  // The second request went out on the first connection, was cut off there, and succeeded on a new
  // one.
  expect(seen).toEqual([2, 1])
  // A new agent has no open connection, so this request fails on a fresh one and must not be
  // repeated. The third count stays at 1.
  await expect(get(new NetworkAgent('launcher'), `${origin}/refuse`)).rejects.toMatchObject({ code: 'UND_ERR_SOCKET' })
  expect(seen).toEqual([2, 1, 1])
  server.close()
})

test('other requests take the same road, and their failures have names', async () => {
  const { origin } = await serve(async (request) => {
    if (request.url === '/cut') return (request.socket.destroy(), '')
    const length = (await request.toArray()).join('').length
    return JSON.stringify([request.headers['user-agent'], request.headers.origin, length > 1000])
  })
  const agent = new NetworkAgent('launcher')
  const fetch = createFetch(agent.pools, 'launcher')
  const body = new FormData()
  body.append('skin', new Blob(['x'.repeat(1000)]), 'skin.png')
  const answer = await fetch(origin, { method: 'POST', body, headers: { Origin: 'http://launcher' } })
  // `null` stands for the missing `Origin` header, as JSON has no `undefined` in lists:
  // `createFetch` has removed it.
  expect(await answer.json()).toEqual(['launcher', null, true])
  await expect(fetch(`${origin}/cut`)).rejects.toMatchObject({ exception: { type: 'networkException', code: 'SOCKET_NOT_CONNECTED' } })
  await expect(fetch('http://nowhere.invalid')).rejects.toMatchObject({ exception: { code: 'NAME_NOT_RESOLVED' } })
  await expect(fetch(origin, { signal: AbortSignal.abort() })).rejects.toMatchObject({ name: 'AbortError' })
})

test('a few connections are opened at once, and the others when requests still wait', async () => {
  // Answer only when all requests have arrived.
  const waiting: ((answer: string) => void)[] = []
  const { origin } = await serve(
    () =>
      new Promise<string>((resolve) => {
        // No answer is sent before 30 requests are here, so the test would hang if fewer than 30
        // connections were opened.
        if (waiting.push(resolve) === 30) for (const answer of waiting) answer('')
      }),
  )
  const agent = new NetworkAgent('launcher')
  const all = Promise.all(Array.from({ length: 30 }, () => get(agent, origin)))
  // Read before anything is awaited: 30 requests less 24 queued ones leaves 6 that have been given
  // a connection at once.
  expect(agent.pools.getStatus()[origin]).toMatchObject({ queued: 24, size: 30 })
  await all
  expect(agent.pools.getStatus()[origin]).toMatchObject({ connected: 30 })
})

test('connections that are taken away may finish for a moment, then their requests fail', async () => {
  let answer: ((text: string) => void) | undefined
  const { origin } = await serve(({ url }) => new Promise((resolve) => url === '/short' && (answer = resolve)))
  const agent = new NetworkAgent('launcher')
  agent.configure({ connectionLimit: 2, proxy: '' })
  // With a limit of 2, `/waiting` stays queued behind the other two. Errors are turned into their
  // codes, so each promise resolves.
  const [short, ...endless] = ['/short', '/endless', '/waiting'].map((path) => get(agent, origin + path).catch((error) => error.code))
  // On a busy machine, the request could arrive after the time limit of `remove`.
  await vi.waitFor(() => expect(answer).toBeDefined())
  const removed = agent.pools.remove(origin)
  // The answer comes after the removal has begun, but within its time limit, so `/short` still
  // succeeds. `/endless` is never answered and is destroyed when that time is over.
  answer!('done')
  await removed
  expect([await short, ...(await Promise.all(endless))]).toEqual(['done', 'UND_ERR_DESTROYED', 'UND_ERR_DESTROYED'])
  expect(agent.pools.getStatus()).toEqual({})
})
