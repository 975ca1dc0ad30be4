import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { startShakyServer } from '#tests/support/startShakyServer'
import { createDownloadThread } from './downloadThread.ts'

const content = (name: string) => `${name} `.repeat(100_000)

/** How the test's server answers, by the first word of the file's name. */
const manners: Record<string, (response: ServerResponse, body: string, isFirst: boolean) => void> = {
  plain: (response, body) => response.writeHead(200, { 'content-length': body.length }).end(body),
  closing: (response, body) => response.writeHead(200, { 'content-length': body.length, connection: 'close' }).end(body),
  divided: (response, body) => response.end(body),
  broken: (response, body, isFirst) => {
    response.writeHead(200, { 'content-length': body.length })
    if (isFirst) response.write(body.slice(0, 1000), () => response.destroy())
    else response.end(body)
  },
  changed: (response, body, isFirst) => response.writeHead(200, { 'content-length': body.length }).end(isFirst ? body.toUpperCase() : body),
  empty: (response) => response.writeHead(200, { 'content-length': 0 }).end(),
}

test('files arrive whole in whatever manner a server answers', async () => {
  const asked = new Set<string>()
  const server = createServer(({ url }, response) => {
    const name = url!.slice(1)
    const answer = manners[name.split('-')[0]!] ?? manners.plain!
    answer(response, content(name), !asked.has(name))
    asked.add(name)
  })
  onTestFinished(() => void server.close().closeAllConnections())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`

  for (const manner of Object.keys(manners)) {
    const folder = createTestFolder()
    const names = Array.from({ length: 30 }, (_, index) => `${index % 5 ? 'plain' : manner}-${index}`)
    const expected = names.map((name) => (name.startsWith('empty') ? '' : content(name)))
    const files = names.map((name, index) => ({
      url: [`${origin}/${name}`, `${origin}/${name}`],
      destination: join(folder, name),
      validator: { algorithm: 'sha1', hash: createHash('sha1').update(expected[index]!).digest('hex') },
    }))
    const finished: number[] = []
    const reports = createDownloadThread('test').download('run', files, { connectionLimit: 4, proxy: '' })
    for await (const report of reports) finished.push(...report.finished)
    expect(
      finished.sort((a, b) => a - b),
      manner,
    ).toEqual([...names.keys()])
    expect(names.map((name) => readFileSync(join(folder, name), 'utf8') === expected[names.indexOf(name)])).not.toContain(false)
  }
})

test('files that come slowly are not taken for silent ones', async () => {
  const asked: string[] = []
  const server = createServer(({ url }, response) => {
    asked.push(url!)
    response.writeHead(200, { 'content-length': 10_000 })
    if (asked.length === 1) return response.end('x'.repeat(10_000))
    let sent = 0
    const timer = setInterval(() => (++sent < 10 ? response.write('x'.repeat(1000)) : response.end('x'.repeat(1000), () => clearInterval(timer))), 500)
  })
  onTestFinished(() => void server.close().closeAllConnections())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const folder = createTestFolder()
  const files = Array.from({ length: 5 }, (_, index) => ({
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/${index}`,
    destination: join(folder, `${index}`),
  }))
  for await (const { failed } of createDownloadThread('test').download('run', files, { connectionLimit: 4, proxy: '' })) expect(failed).toEqual([])
  expect(asked.toSorted()).toEqual(['/0', '/1', '/2', '/3', '/4'])
})

test('files arrive although the proxy closes connections without a word when its own network is away', async () => {
  const server = await startShakyServer({ file: Buffer.from('whole') })
  let refused = 0
  const proxy = createServer().on('connect', ({ url }, socket) => {
    if (refused++ < 4) return socket.end()
    const [host, port] = url!.split(':')
    const target = connect(Number(port), host, () => socket.write('HTTP/1.1 200 OK\r\n\r\n')).on('error', () => socket.end())
    socket.pipe(target).pipe(socket)
  })
  onTestFinished(() => void proxy.close().closeAllConnections())
  await once(proxy.listen(0, '127.0.0.1'), 'listening')
  const folder = createTestFolder()
  const files = Array.from({ length: 4 }, (_, index) => ({ url: `${server.url}file`, destination: join(folder, `${index}`) }))
  const settings = { connectionLimit: 4, proxy: `http://127.0.0.1:${(proxy.address() as AddressInfo).port}` }
  for await (const { failed } of createDownloadThread('test').download('run', files, settings, [new URL(server.url).origin])) expect(failed).toEqual([])
  expect(files.map(({ destination }) => readFileSync(destination, 'utf8'))).toEqual(files.map(() => 'whole'))
})

/** Download options for all files of a server. */
const listFiles = (contents: Record<string, Buffer>, url: string, folder: string) =>
  Object.entries(contents).map(([name, content]) => ({
    url: url + name,
    destination: join(folder, name),
    validator: { algorithm: 'sha1', hash: createHash('sha1').update(content).digest('hex') },
  }))

test('large files go on from where they were, each time the network breaks and after a pause', async () => {
  const contents = Object.fromEntries(Array.from({ length: 4 }, (_, index) => [`file-${index}`, randomBytes(6_000_000)]))
  const server = await startShakyServer(contents)
  const folder = createTestFolder()
  const files = listFiles(contents, server.url, folder).map((file) => ({ ...file, expectedTotal: 6_000_000 }))
  server.hangUp(4)
  const thread = createDownloadThread('test')
  const events = [() => server.vanish(100), () => server.vanish(100), () => thread.abort('run')]
  let received = 0
  const download = async () => {
    for await (const report of thread.download('run', files, { connectionLimit: 4, proxy: '' }, [new URL(server.url).origin])) {
      received += report.chunkSize
      if (received > (4 - events.length) * 5_000_000) void events.shift()?.()
    }
  }
  await download()
  expect(files.some(({ destination }) => existsSync(destination))).toBe(false)
  await download()
  expect(Object.keys(contents).map((name) => readFileSync(join(folder, name)).equals(contents[name]!))).not.toContain(false)
  // Only data on its way is lost with a connection.
  expect(received).toBeLessThan(25_000_000)
  expect(server.asked).toHaveLength(4)
})

test.each(['breaks', 'changes'])('many files arrive, and none is fetched again that is whole, although the network %s', async (event) => {
  const contents = Object.fromEntries(Array.from({ length: 80 }, (_, index) => [`file-${index}`, randomBytes(100_000)]))
  const server = await startShakyServer(contents)
  const folder = createTestFolder()
  const files = listFiles(contents, server.url, folder)
  let [finished, isOver, hasWaited] = [0, false, false]
  for await (const report of createDownloadThread('test').download('run', files, { connectionLimit: 4, proxy: '' })) {
    finished += report.finished.length
    hasWaited ||= report.isWaiting
    expect(report.failed).toEqual([])
    if (isOver || finished < 10) continue
    isOver = true
    if (event === 'breaks') void server.vanish(1500)
    else server.abandon()
  }
  expect([finished, hasWaited]).toEqual([80, event === 'breaks'])
  // Only the files in progress are requested again.
  expect(server.asked.length).toBeLessThanOrEqual(80 + 4)
})

test.each(['keeps silent', 'breaks off'])('many files do not each ask a mirror that %s', async (manner) => {
  const asked: string[] = []
  const mirror = createServer(({ method, socket }) => {
    asked.push(method!)
    if (manner === 'breaks off') socket.destroy()
  })
  onTestFinished(() => void mirror.close().closeAllConnections())
  await once(mirror.listen(0, '127.0.0.1'), 'listening')
  const contents = Object.fromEntries(Array.from({ length: 30 }, (_, index) => [`file-${index}`, randomBytes(1000)]))
  const server = await startShakyServer(contents)
  const files = listFiles(contents, server.url, createTestFolder()).map((file) => ({
    ...file,
    url: [`http://127.0.0.1:${(mirror.address() as AddressInfo).port}/`, file.url],
  }))
  let finished = 0
  for await (const report of createDownloadThread('test').download('run', files, { connectionLimit: 4, proxy: '' })) finished += report.finished.length
  expect(finished).toBe(30)
  expect(asked.filter((method) => method === 'GET')).toHaveLength(4)
})

test('a server that refuses all files is not asked for each of them again', async () => {
  let requests = 0
  const server = createServer((_request, response) => response.writeHead(++requests && 503).end())
  onTestFinished(() => void server.close().closeAllConnections())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const folder = createTestFolder()
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const files = Array.from({ length: 100 }, (_, index) => ({ url, destination: join(folder, `${index}`) }))
  let failed = 0
  for await (const report of createDownloadThread('test').download('run', files, { connectionLimit: 10, proxy: '' })) failed += report.failed.length
  expect(failed).toBe(100)
  // Only the first ones are requested again: as many as are open at once, or a few more on a busy machine.
  expect(requests).toBeLessThan(130)
})
