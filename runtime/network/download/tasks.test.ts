import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { MessageChannel, type Worker } from 'node:worker_threads'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { startShakyServer } from '#tests/support/startShakyServer'
import { World, type WorldFile } from '#tests/world/World'
import { createLazyWorker } from '../../core/workers/createLazyWorker.ts'
import { serveWorker } from '../../core/workers/serveWorker.ts'
import { getKnownServers } from '../heardServers.ts'
import { NetworkAgent } from '../NetworkAgent.ts'
import { DownloadMultipleTask } from './DownloadMultipleTask.ts'
import type { DownloadListener } from './DownloadOptions.ts'
import { DownloadTask } from './DownloadTask.ts'
import { createDownloadThread, type DownloadThread } from './downloadThread.ts'
import { DownloadThreads } from './DownloadThreads.ts'

const dispatcher = new NetworkAgent('test')
let world: World
beforeAll(async () => {
  world = await World.start()
  dispatcher.configure({ connectionLimit: 64, proxy: world.proxy })
})
afterAll(() => world.close())

let folder: string
beforeEach(() => {
  folder = createTestFolder()
  world.requests.length = 0
})

const optionsOf = ({ url, sha1, size }: WorldFile) => ({
  url,
  destination: join(folder, sha1),
  validator: { algorithm: 'sha1', hash: sha1 },
  expectedTotal: size,
  dispatcher,
})
const offer = (name: string, content: string | Buffer = name) => world.offer(`http://files.test/${name}`, content)

test('a download is paused in the middle, and begins again when it is resumed', async () => {
  const file = offer('large', randomBytes(3_000_000))
  world.disturb(/large/, { delay: 60_000 }, 1)
  const task = new DownloadTask(optionsOf(file))
  expect(task).toMatchObject({ from: file.url, to: join(folder, file.sha1) })
  task.start()
  await vi.waitFor(() => expect(world.requests).toHaveLength(1))
  await task.pause()
  expect(task.isPaused).toBe(true)
  await task.resume()
  await task.wait()
  expect(task).toMatchObject({ progress: file.size, total: file.size })
  expect(readFileSync(task.to!)).toHaveLength(file.size)
})

test.each(['breaks', 'changes'])('a large file goes on from where it was when the network %s', async (event) => {
  const content = randomBytes(6_000_000)
  const server = await startShakyServer({ large: content })
  const task = new DownloadTask({ url: `${server.url}large`, destination: join(folder, 'large'), dispatcher: new NetworkAgent('test') })
  let received = 0
  const done = task.startAndWait({ onUpdate: (_task, chunkSize = 0) => void (received += chunkSize) })
  await vi.waitFor(() => expect(received).toBeGreaterThan(2_000_000), 5000)
  if (event === 'changes') {
    server.abandon()
    await vi.waitFor(() => expect(received).toBeGreaterThan(4_000_000), 15_000)
    server.abandon()
  } else {
    void server.vanish(2500)
    await vi.waitFor(() => expect(task.isOffline).toBe(true), 5000)
  }
  await done
  expect(task.isOffline).toBe(false)
  expect(received).toBe(content.length)
  expect(readFileSync(task.to!).equals(content)).toBe(true)
})

test.each(['has the file', 'answers'])('a server that is gone is not waited for while another one %s', async (what) => {
  const content = randomBytes(3_000_000)
  const [server, other] = [await startShakyServer({ file: content }), await startShakyServer({ file: content, small: content.subarray(0, 9) })]
  const options = { destination: join(folder, 'file'), dispatcher: new NetworkAgent('test') }
  await new DownloadTask({ ...options, url: `${other.url}small` }).startAndWait()
  const urls = [`${server.url}file`, `${other.url}file`]
  const task = new DownloadTask({ ...options, url: what === 'answers' ? urls[0]! : urls })
  task.start()
  await vi.waitFor(() => expect(task.progress).toBeGreaterThan(0), 5000)
  void server.vanish(60_000).catch(() => {})
  const begin = performance.now()
  if (what === 'answers') await expect(task.wait()).rejects.toThrow()
  else await task.wait().then(() => expect(task.from).toBe(urls[1]))
  expect(performance.now() - begin).toBeLessThan(30_000)
})

test('two downloads of one file take turns, and one that waits can be cancelled', async () => {
  const file = offer('shared', randomBytes(3_000_000))
  world.disturb(/shared/, { delay: 300 }, 1)
  const first = new DownloadTask(optionsOf(file))
  first.start()
  await vi.waitFor(() => expect(world.requests).toHaveLength(1))
  const impatient = new DownloadTask(optionsOf(file))
  impatient.start()
  await impatient.cancel()
  const second = new DownloadMultipleTask([optionsOf(file)])
  await second.startAndWait()
  expect(first.isDone).toBe(true)
  expect(world.requests.filter(({ headers }) => !headers.range)).toHaveLength(1)
  expect(readFileSync(first.to!)).toHaveLength(file.size)
})

test('a proxy that refuses fails a download instead of keeping it busy for ever', async () => {
  const file = offer('file')
  await expect(new DownloadTask({ ...optionsOf(file), url: 'http://missing.test/' }).startAndWait()).rejects.toThrow('Proxy response !== 200')
})

test('many files are one task, in which each file is fetched once and failures do not stop the others', async () => {
  const [a, b] = [offer('a'), offer('b')]
  const missing = { ...optionsOf(a), url: 'http://files.test/missing', destination: join(folder, 'missing') }
  const task = new DownloadMultipleTask([a, missing, b, a].map((file) => ('sha1' in file ? optionsOf(file) : file)))
  const finished: number[] = []
  task.onFinished = (index) => void finished.push(index)
  await expect(task.startAndWait()).rejects.toMatchObject({ errors: [{ statusCode: 404, destination: missing.destination }] })
  expect(finished.sort()).toEqual([0, 2, 3])
  expect(world.requests).toHaveLength(4)

  const whole = new DownloadMultipleTask([a, b].map(optionsOf))
  await whole.startAndWait()
  expect(whole).toMatchObject({ progress: 2, total: 2 })
  expect(world.requests).toHaveLength(4)
})

test('files of unknown size are complete in the end, also after a pause', async () => {
  const files = [offer('first', randomBytes(1000)), offer('second', randomBytes(1000))]
  world.disturb(/second/, { delay: 60_000 }, 1)
  const task = new DownloadMultipleTask(files.map((file) => ({ ...optionsOf(file), expectedTotal: undefined })))
  task.start()
  await vi.waitFor(() => expect(task.progress).toBe(1000))
  await task.pause()
  await task.resume()
  await task.wait()
  expect(task.total).toBe(task.progress)
})

test('with a single connection, one thread downloads all files', async () => {
  const workers = [1, 2].map(() => ({ download: vi.fn(async function* () {}), configure: async () => {} }))
  const threads = new DownloadThreads(workers as unknown as DownloadThread[], vi.fn())
  threads.configure({ connectionLimit: 1, proxy: '' })
  await threads.downloadFiles(
    ['one', 'other'].map((name) => optionsOf(offer(name))),
    new AbortController().signal,
    {} as DownloadListener,
  )
  expect(workers.map(({ download }) => download.mock.calls.length)).toEqual([1, 0])
})

test('files that are there already are no sign of a network', async () => {
  const report = {
    progress: new Map(),
    finished: [0],
    isWaiting: false,
    failed: [],
    chunkSize: 0,
    url: 'http://there.test/file',
    failedRequests: [],
    pools: {},
  }
  const thread = {
    download: async function* () {
      yield report
    },
  } as unknown as DownloadThread
  const listener = { onProgress() {}, onData() {}, onWaiting() {}, onFinished: vi.fn(), onFailed() {} }
  await new DownloadThreads([thread], vi.fn()).downloadFiles([optionsOf(offer('there'))], new AbortController().signal, listener)
  expect(listener.onFinished).toHaveBeenCalled()
  expect(getKnownServers()).not.toContain('http://there.test')
})

test('very many files are downloaded by threads, which report, stop and follow the settings', async () => {
  // These workers run on the test's own thread, but their messages are copied like those of real ones.
  const create = () => {
    const { port1, port2 } = new MessageChannel()
    serveWorker(createDownloadThread('test'), port2)
    return Object.assign(port1, { terminate: async () => port1.close() }) as unknown as Worker
  }
  const logger = { log() {}, warn() {}, error() {} }
  const workers = [1, 2].map(() =>
    createLazyWorker<DownloadThread>(create, { methods: ['download', 'abort', 'configure', 'removePool'], asyncGenerators: ['download'] }, logger),
  )
  const warn = vi.fn()
  const threads = new DownloadThreads(
    workers.map(([thread]) => thread),
    warn,
  )
  threads.configure({ connectionLimit: 4, proxy: world.proxy })
  const files = Array.from({ length: 150 }, (_, index) => offer(`many/${index}`))
  let atOnce = 0
  let most = 0
  world.on('slow.test', async ({ url }) => {
    most = Math.max(most, ++atOnce)
    await new Promise((resolve) => setTimeout(resolve, 10))
    atOnce--
    return { status: 302, headers: { location: `http://files.test${url.pathname}` } }
  })
  const list = files.map((file) => ({ ...optionsOf(file), threads, url: file.url.replace('files', 'slow') }))
  const task = new DownloadMultipleTask([...list, { ...list[0]!, url: 'http://files.test/missing', destination: join(folder, 'missing') }])
  task.onFinished = vi.fn()
  task.start()
  await vi.waitFor(() => expect(Object.keys(threads.getStatus()[0] ?? {})).toContain('http://slow.test'))
  await vi.waitFor(() => expect(most).toBe(4))
  await task.pause()
  expect(most).toBe(4)
  const before = world.requests.length
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(world.requests).toHaveLength(before)

  await task.resume()
  await vi.waitFor(() => expect(world.requests.length).toBeGreaterThan(before))
  threads.configure({ connectionLimit: 16, proxy: world.proxy })
  await expect(task.wait()).rejects.toMatchObject({ errors: [{ statusCode: 404, phase: 'get', destination: join(folder, 'missing') }] })
  expect(most).toBeGreaterThan(4)
  expect(new Set(vi.mocked(task.onFinished).mock.calls.flat()).size).toBe(150)
  expect(files.every(({ sha1 }) => existsSync(join(folder, sha1)))).toBe(true)
  expect(threads.getStatus()).toEqual([])
  expect(warn).toHaveBeenCalledWith('request:error GET http://files.test/missing ResponseError: The server answered with status 404')
  for (const [, dispose] of workers) dispose()
})
