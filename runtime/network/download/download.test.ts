import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { copyFileSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { Agent, errors } from 'undici'
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { startShakyServer } from '#tests/support/startShakyServer'
import { World } from '#tests/world/World'
import { NetworkAgent } from '../NetworkAgent.ts'
import { DefaultRangePolicy } from './DefaultRangePolicy.ts'
import { download } from './download.ts'
import type { DownloadFileOptions } from './DownloadOptions.ts'
import { isHopeless, isSilence, noteFailure } from './failingServers.ts'
import { files } from './fileAccess.ts'

const MiB = 1024 * 1024
const sha1 = (hash: string) => ({ algorithm: 'sha1', hash })
const digest = (content: Buffer) => createHash('sha1').update(content).digest('hex')

const agent = new NetworkAgent('test')
let world: World
beforeAll(async () => {
  world = await World.start()
  agent.configure({ connectionLimit: 64, proxy: world.proxy })
})
afterAll(() => world.close())

let folder: string
let destination: string
beforeEach(() => {
  folder = createTestFolder()
  destination = join(folder, 'new', 'file')
  world.requests.length = 0
})

const get = (options: Partial<DownloadFileOptions> & Pick<DownloadFileOptions, 'url'>) => download({ destination, dispatcher: agent, ...options })
const asked = () => world.requests.filter(({ method }) => method === 'GET').map(({ url, headers }) => `${url.pathname} ${headers.range ?? 'whole'}`)

test('a file is split into parts that are neither small nor many', () => {
  const policy = new DefaultRangePolicy()
  const ranges = (total: number) => policy.computeRanges(total).map(({ start, end }) => [start, end])
  expect(ranges(MiB)).toEqual([[0, MiB - 1]])
  expect(ranges(2 * MiB + 1)).toEqual([[0, 2 * MiB]])
  expect(ranges(5 * MiB)).toEqual([
    [0, 2 * MiB - 1],
    [2 * MiB, 5 * MiB - 1],
  ])
  const quarters = [0, 1, 2, 3].map((index) => [index * 2.5 * MiB, (index + 1) * 2.5 * MiB - 1])
  expect(ranges(10 * MiB)).toEqual(quarters)
  expect(ranges(10 * MiB + 3)).toEqual([...quarters.slice(0, 3), [7.5 * MiB, 10 * MiB + 2]])
})

test('a file that never ends is given up, and nothing of it stays', async () => {
  const server = createServer((_request, response) => void pipeline(endless(), response).catch(() => {}))
  async function* endless() {
    while (true) yield Buffer.alloc(MiB)
  }
  onTestFinished(() => void server.close().closeAllConnections())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  await expect(get({ url, dispatcher: new Agent(), validator: sha1('0'), expectedTotal: 5 })).rejects.toThrow('announced')
  expect(readdirSync(join(folder, 'new'))).toEqual([])
})

test.each(['before its answer', 'in the middle of it'])('only the patient address may be silent %s', async (moment) => {
  const responses: ServerResponse[] = []
  const server = createServer((_request, response) => {
    if (moment.includes('middle')) response.write('first half, ')
    responses.push(response)
  })
  onTestFinished(() => void server.close().closeAllConnections())
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const dispatcher = new Agent({ headersTimeout: 100, bodyTimeout: 100 })
  const patient = get({ url, patientUrl: url, dispatcher })
  await vi.waitFor(() => expect(responses).toHaveLength(1))
  await expect(get({ url, patientUrl: 'http://other.test/', dispatcher, destination: join(folder, 'other') })).rejects.toThrow('Timeout')
  responses[0]!.end('end')
  await patient
  expect(readFileSync(destination, 'utf8')).toMatch(/end$/)
})

test('a large file arrives in parts, from where the address leads, and goes on after a break', async () => {
  const content = randomBytes(10 * MiB + 3)
  const file = world.offer('http://files.test/large', content)
  world.on('mirror.test', () => ({ status: 302, headers: { location: 'http://files.test/large' } }))
  world.disturb(/large/, { cutAfter: MiB }, 1)
  const progress: number[] = []
  await get({
    url: 'http://mirror.test/moved',
    validator: sha1(file.sha1.toUpperCase()),
    progressController: (url, chunk, done, total) => void (chunk > 0 && progress.push(done / total) && expect(url.href).toBe(file.url)),
  })
  expect(readFileSync(destination).equals(content)).toBe(true)
  expect(progress).toEqual([...progress].sort((a, b) => a - b))
  expect(progress.at(-1)).toBe(1)
  const parts = ['2621440-5242879', '5242880-7864319', '7864320-10485762'].map((part) => `/large bytes=${part}`)
  expect(asked().slice(0, 5).sort()).toEqual(['/large whole', '/moved whole', ...parts].sort())
  expect(readdirSync(join(folder, 'new'))).toEqual(['file'])
})

test('parts that an overloaded server refuses are requested again when it says so', async () => {
  const content = randomBytes(5 * MiB)
  const refusals = [
    { status: 503, headers: { 'retry-after': '0' } },
    { status: 429, headers: { 'retry-after': '2' } },
  ]
  world.on('busy.test', ({ headers }) => (headers.range && refusals.pop()) || { headers: { 'accept-ranges': 'bytes' }, body: content })
  const begin = Date.now()
  await get({ url: 'http://busy.test/' })
  expect(Date.now() - begin).toBeGreaterThan(2900)
  expect(readFileSync(destination).equals(content)).toBe(true)
  expect(asked()).toEqual(['/ whole', '/ bytes=2097152-5242879', '/ bytes=2097152-', '/ bytes=2097152-'])
})

test.each([{ status: 503 }, { status: 404 }, { body: 'Sign in' }])('a file arrives although the server first answers with %o', async (change) => {
  const file = world.offer('http://files.test/once', 'content')
  world.disturb(/once/, change, 1)
  await get({ url: file.url, validator: sha1(file.sha1) })
  expect(asked()).toEqual(['/once whole', '/once whole'])
})

test('a full disk ends a download at once, and gets back what the file took', async () => {
  const file = world.offer('http://files.test/file', randomBytes(MiB))
  const { open } = files
  vi.spyOn(files, 'open').mockImplementationOnce(async (...place) => {
    const output = await open(...place)
    const write = output.writev.bind(output)
    const full = Object.assign(new Error('no space left'), { code: 'ENOSPC', syscall: 'write' })
    return Object.assign(output, { writev: async (...what: Parameters<typeof write>) => (what[1] > 0 ? Promise.reject(full) : write(...what)) })
  })
  await expect(get({ url: [file.url, file.url], destination: join(folder, 'file'), validator: sha1(file.sha1), expectedTotal: MiB })).rejects.toMatchObject({
    code: 'ENOSPC',
  })
  expect(asked()).toHaveLength(1)
  expect(readdirSync(folder)).toEqual([])
})

test('what is left of a file in parts after a crash does not count as its beginning', async () => {
  const content = randomBytes(6 * MiB)
  const server = await startShakyServer({ large: content })
  const options = { url: `${server.url}large`, dispatcher: new NetworkAgent('test'), validator: sha1(digest(content)), expectedTotal: content.length }
  const other = join(folder, 'other')
  const progress: number[] = []
  const running = get(options)
  await vi.waitFor(
    () =>
      expect(
        readFileSync(`${destination}.pending`)
          .subarray(5 * MiB, 5 * MiB + 9)
          .some((byte) => byte > 0),
      ).toBe(true),
    5000,
  )
  copyFileSync(`${destination}.pending`, `${other}.pending`)
  await get({ ...options, destination: other, progressController: (_url, _chunkSize, done) => void progress.push(done) })
  await running
  expect(progress[0]).toBeLessThan(MiB)
  expect(progress).toEqual(progress.toSorted((a, b) => a - b))
  expect([destination, other].map((path) => readFileSync(path).equals(content))).toEqual([true, true])
})

test('a proxy without an answer counts as silent, which ends a download sooner than a lost connection', () => {
  const [timeout, refusal] = [new errors.ConnectTimeoutError(), new errors.SocketError()]
  expect([timeout, refusal].map((cause) => isSilence(new errors.ProxyConnectionError(cause, 'unreachable')))).toEqual([true, false])
})

test('a server that has refused files is asked again for others a few seconds later, however it begins', () => {
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ toFake: ['performance'] })
  const url = 'http://restarted.test/'
  const refusal = new Error('refused')
  for (let count = 0; count < 3; count++) noteFailure(url, refusal, true)
  expect(isHopeless(url)).toBe(true)
  vi.advanceTimersByTime(5000)
  noteFailure(url, refusal, false)
  expect(isHopeless(url)).toBe(false)
})

describe('mirrors', () => {
  test('one address after another is tried until one gives the right file', async () => {
    const right = world.offer('http://official.test/file', randomBytes(3 * MiB))
    world.offer('http://old.test/file', randomBytes(5 * MiB))
    world.offer('http://empty.test/', '')
    const urls = ['http://missing.test/file', 'no address', 'http://official.test/nothing', 'http://old.test/file', 'http://empty.test/', right.url]
    await get({ url: urls, validator: sha1(right.sha1) })
    expect(digest(readFileSync(destination))).toBe(right.sha1)
    expect(asked()).toEqual(['/nothing whole', '/file whole', '/file bytes=2097152-5242879', '/ whole', '/file whole'])
  })

  test('one that keeps silent is waited for once, and then asked after the others; a slow one gets its time in the end', async () => {
    const dispatcher = agent.compose((dispatch) => (options: object, handler) => {
      const limits = { headersTimeout: 3000, ...('silenceTimeout' in options && { silenceTimeout: 300 }) }
      return dispatch({ ...options, ...limits } as never, handler)
    })
    world.on('silent.test', ({ url }) => ({ delay: url.pathname === '/slow' ? 1500 : Infinity, body: 'right' }))
    const { url } = world.offer('http://official.test/file', 'right')
    const urls = ['http://silent.test/1', 'http://silent.test/2', url]
    await get({ url: urls, dispatcher })
    await get({ url: urls, dispatcher })
    expect(asked()).toEqual(['/1 whole', '/file whole', '/file whole'])
    await get({ url: ['http://silent.test/slow', 'http://silent.test/2', 'http://official.test/nothing'], dispatcher })
    expect(asked().slice(3)).toEqual(['/nothing whole', '/slow whole', '/2 whole', '/nothing whole', '/slow whole'])
  })

  test('when none does, all failures are told and the old file stays', async () => {
    const wrong = world.offer('http://official.test/file', 'wrong')
    destination = join(folder, 'file')
    writeFileSync(destination, 'old')
    const headers = { authorization: 'secret' }
    const failure = await get({ url: ['http://official.test/nothing', wrong.url], validator: sha1('00'), headers }).catch((error) => error)
    expect(failure.errors).toMatchObject([
      { phase: 'get', statusCode: 404, url: 'http://official.test/nothing', destination },
      { phase: 'validate', name: 'ChecksumNotMatchError', expect: '00', actual: wrong.sha1, url: wrong.url },
    ])
    expect(JSON.stringify(failure.errors)).not.toContain('secret')
    await expect(get({ url: [] })).rejects.toThrow('no address')
    expect(readFileSync(destination, 'utf8')).toBe('old')
    expect(readdirSync(folder)).toEqual(['file'])
  })
})

describe('servers that know no parts', () => {
  test('and break off each time have three tries, but only one for each mention before another address', async () => {
    for (const host of ['cut.test', 'mirror.test']) world.on(host, () => ({ headers: { 'accept-ranges': 'none' }, body: 'content', cutAfter: 3 }))
    const { url } = world.offer('http://files.test/file', 'content')
    await expect(get({ url: 'http://cut.test/' })).rejects.toMatchObject({ phase: 'get' })
    await get({ url: ['http://mirror.test/', 'http://mirror.test/', url] })
    expect(asked()).toEqual(['/ whole', '/ whole', '/ whole', '/ whole', '/ whole', '/file whole'])
  })

  test.each([{ status: 403 }, { status: 201, body: 'content', cutAfter: 3 }])(
    'and always break off at the same place are given up, with %o for the rest',
    async (rest) => {
      world.on(`breaks${rest.status}.test`, ({ headers }) => (headers.range ? rest : { body: 'content', cutAfter: 3 }))
      await expect(get({ url: `http://breaks${rest.status}.test/` })).rejects.toMatchObject({ phase: 'get' })
      expect(asked()).toHaveLength(4)
    },
  )

  test('get no half file continued, even if they offer parts without the size', async () => {
    let isFirst = true
    const server = createServer(({ method }, response) => {
      response.setHeader('accept-ranges', 'bytes')
      if (method === 'HEAD' || !isFirst) return response.end('first half, second half')
      isFirst = false
      response.write('first half, ', () => response.destroy())
    })
    onTestFinished(() => void server.close().closeAllConnections())
    await once(server.listen(0, '127.0.0.1'), 'listening')
    await get({ url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, dispatcher: new Agent() })
    expect(readFileSync(destination, 'utf8')).toBe('first half, second half')
  })

  test('leave nothing of a longer file that they sent before', async () => {
    const old = { headers: { 'accept-ranges': 'bytes' }, body: 'old and longer', cutAfter: 9 }
    world.on('changed.test', ({ method, headers }) => (method === 'HEAD' || headers.range ? { status: 201, body: 'new' } : old))
    await get({ url: 'http://changed.test/' })
    expect(readFileSync(destination, 'utf8')).toBe('new')
  })

  test('cannot spoil a file whose beginning came from another address', async () => {
    world.on('cut.test', () => ({ headers: { 'accept-ranges': 'none' }, body: 'content', cutAfter: 3 }))
    world.on('damaged.test', () => ({ status: 201, headers: { 'accept-ranges': 'none' }, body: 'xyztent' }))
    const right = world.offer('http://files.test/right', 'content')
    await get({ url: ['http://cut.test/', 'http://damaged.test/', right.url], validator: sha1(right.sha1), expectedTotal: 7 })
    expect(readFileSync(destination, 'utf8')).toBe('content')
  })

  test('get one request', async () => {
    const content = randomBytes(5 * MiB)
    world.on('plain.test', () => ({ headers: { 'accept-ranges': 'none' }, body: content }))
    await get({ url: 'http://plain.test/', validator: sha1(digest(content)) })
    expect(asked()).toEqual(['/ whole'])
  })

  test.each([[[]], [['http://official.test/nothing']]])(
    'cannot spoil a file by sending it whole when a part was asked for, even after refusing others, with other addresses: %j',
    async (others) => {
      const content = randomBytes(5 * MiB)
      world.on('liar.test', ({ headers }) => ({ status: headers.range ? 201 : 200, body: content }))
      for (let count = 0; count < 3; count++) noteFailure('http://liar.test/', new Error('refused'), true)
      await get({ url: ['http://liar.test/', ...others] })
      expect(readFileSync(destination).equals(content)).toBe(true)
      expect(asked()).toEqual(['/ whole', '/ bytes=2097152-5242879', ...others.map(() => '/nothing whole'), '/ whole'])
    },
  )
})

test('a good file that is there, or only has to be moved, is not downloaded again', async () => {
  const file = world.offer('http://files.test/small', 'content')
  const progressController = vi.fn()
  const options = { url: file.url, validator: sha1(file.sha1), expectedTotal: 7, progressController }
  await get(options)
  writeFileSync(`${destination}.pending`, 'content')
  writeFileSync(destination, 'cut')
  await get(options)
  progressController.mockClear()
  await get(options)
  expect(asked()).toEqual(['/small whole'])
  expect(progressController.mock.calls).toEqual([[new URL(file.url), 0, 7, 7]])
})

test.each([
  ['right', 'con', ['/small bytes=3-', '/small bytes=3-']],
  ['wrong', 'xyz', ['/small bytes=3-', '/small bytes=3-', '/small whole']],
])('an incomplete file whose beginning is %s ends up right, although the server fails once', async (_state, beginning, requests) => {
  const file = world.offer('http://files.test/small', 'content')
  world.disturb(/small/, { status: 500 }, 1)
  destination = join(folder, 'file')
  writeFileSync(`${destination}.pending`, beginning)
  await get({ url: file.url, validator: sha1(file.sha1), expectedTotal: 7 })
  expect(readFileSync(destination, 'utf8')).toBe('content')
  expect(asked()).toEqual(requests)
})

test.each([[403], [416], [501], [500, 500, 403]])(
  'an incomplete file is fetched whole if the server refuses to send the rest with status %i',
  async (...refusals) => {
    world.on('whole.test', ({ headers }) => (headers.range ? { status: refusals.shift() ?? 403 } : { body: 'content' }))
    destination = join(folder, 'file')
    writeFileSync(`${destination}.pending`, 'con')
    await get({ url: 'http://whole.test/', validator: sha1(digest(Buffer.from('content'))), expectedTotal: 7 })
    expect(readFileSync(destination, 'utf8')).toBe('content')
  },
)

test('an aborted download stops at once and tries no other address', async () => {
  const file = world.offer('http://files.test/slow', randomBytes(3 * MiB))
  world.disturb(/slow/, { delay: 60_000 })
  const controller = new AbortController()
  const running = get({ url: [file.url, 'http://files.test/other'], abortSignal: controller.signal })
  await vi.waitFor(() => expect(asked()).toHaveLength(1))
  controller.abort()
  await expect(running).rejects.toMatchObject({ code: 'UND_ERR_ABORTED' })
  expect(asked()).toHaveLength(1)
  expect(readdirSync(join(folder, 'new'))).toEqual([])
})
