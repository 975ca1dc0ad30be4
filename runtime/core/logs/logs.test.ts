import { mkdir, readdir, readFile, utimes, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { inspect } from 'node:util'
import { afterEach, expect, test, vi } from 'vitest'
import { LaunchException } from '#shared/exceptions/Exception'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { open, readAllEntries, readEntry } from '../../files/zip.ts'
import { installStackFormat } from '../stackFormat.ts'
import { formatLogMessage, getMessageFromError } from './formatLog.ts'
import { kLogRoot } from './keys.ts'
import { createLogger, LogEmitter } from './Logger.ts'
import { LogSink } from './LogSink.ts'
import { maskSecrets } from './maskSecrets.ts'
import { pluginLogConsumer } from './pluginLogConsumer.ts'

afterEach(() => vi.useRealTimers())

async function start(folder = createTestFolder()) {
  const { app, disposers } = createTestApp()
  const logEmitter = new LogEmitter()
  const getLogger = (tag: string, destination = 'main') => createLogger(logEmitter, tag, destination)
  Object.assign(app, { appDataPath: folder, logEmitter, getLogger })
  getLogger('Early').log('before the files')
  pluginLogConsumer(app)
  const root = await app.registry.get(kLogRoot)
  const quit = () => Promise.all(disposers.map((dispose) => dispose()))
  const read = async (name: string) => (await readFile(join(root, `${name}.log`), 'utf8')).replace(/^(\[[A-Z]+\]) \[[^\]]+\]/gm, '$1')
  return { getLogger, root, quit, read }
}

test('each destination has a file with its lines in order, from the first record on', async () => {
  const { getLogger, root, quit, read } = await start()
  getLogger('X', 'custom').log('a %o of %s', { b: 1 }, 'c', new Date(0))
  getLogger('X').warn('100%')
  await quit()
  getLogger('X').log('too late')
  expect(await read('main')).toBe(`[INFO] [Early] before the files\n[INFO] [LogConsumer] Set log root to ${root}\n[WARN] [X] 100%\n`)
  expect(await read('custom')).toBe('[INFO] [X] a { b: 1 } of c 1970-01-01T00:00:00.000Z\n')
  expect(await readdir(root)).toHaveLength(2)
})

test('a run with an error keeps its logs, and the next run begins new ones', async () => {
  const folder = createTestFolder()
  const first = await start(folder)
  first.getLogger('X').error(new Error('broken'), 'Scope')
  first.getLogger('X', 'other').log('more')
  await first.quit()
  expect(await first.read('main')).toContain('[ERROR] [Scope] Error: broken\n    at ')

  const archive = (await readdir(first.root)).find((name) => /^\d{4}-\d\d-\d\dT\d\d!\d\d!\d\d\.\d{3}Z\.zip$/.test(name))!
  const zip = await open(join(first.root, archive))
  const entries = await readAllEntries(zip)
  expect(entries.map((entry) => entry.fileName)).toEqual(['logs/main.log', 'logs/other.log'])
  expect(String(await readEntry(zip, entries[0]))).toContain('broken')
  zip.close()

  const second = await start(folder)
  await second.quit()
  expect(await second.read('main')).not.toContain('broken')
})

test('a log that has grown too long begins anew, and the part before is kept', async () => {
  const folder = createTestFolder()
  const sink = new LogSink('game', 100)
  await sink.init(Promise.resolve(folder))
  for (const line of ['one', 'two', 'three']) {
    sink.write('INFO', line.repeat(30))
    await sink.flush()
  }
  sink.write('INFO', 'last')
  await sink.dispose()
  expect(await readFile(join(folder, 'game.older.log'), 'utf8')).toMatch(/^\[INFO\] \[.*\] (three){30}\n$/)
  expect(await readFile(join(folder, 'game.log'), 'utf8')).toMatch(/^\[INFO\] \[.*\] last\n$/)
})

test('old archives are deleted a minute after the start', async () => {
  const folder = createTestFolder()
  const logs = join(folder, 'logs')
  await mkdir(logs)
  for (const [name, days] of [
    ['old.zip', 8],
    ['new.zip', 6],
    ['old.txt', 8],
  ] as const) {
    await writeFile(join(logs, name), '')
    const time = Date.now() / 1000 - days * 24 * 60 * 60
    await utimes(join(logs, name), time, time)
  }
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const { quit } = await start(folder)
  vi.advanceTimersByTime(60_000)
  await vi.waitFor(async () => expect(await readdir(logs)).toEqual(['main.log', 'new.zip', 'old.txt']))
  await quit()
})

test('an error tells its causes, a group its members, an exception what it carries', () => {
  const cause = new Error('one', { cause: new Error('two', { cause: new Error('three') }) })
  expect(getMessageFromError(cause).match(/^(Caused by: )?Error: \w+$/gm)).toEqual(['Error: one', 'Caused by: Error: two', 'Caused by: Error: three'])
  const group = getMessageFromError(new AggregateError([new Error('a'), new Error('b')], 'both'))
  expect(group.match(/^\w+: \w+$/gm)).toEqual(['Error: a', 'Error: b'])
  expect(getMessageFromError(new LaunchException({ type: 'launchBadVersion', version: '1.7' }))).toContain('"version":"1.7"')
  expect(getMessageFromError(undefined)).toBe('undefined')
})

test('a stack does not tell where the program and its packages are installed', () => {
  const before = Error.prepareStackTrace
  installStackFormat(7)
  const [head, ...frames] = new TypeError('wrong').stack!.split('\n')
  Error.prepareStackTrace = before
  expect([head, frames[0]]).toEqual(['TypeError: wrong', expect.stringMatching(/^    at \/7\/runtime\/core\/logs\/logs\.test\.ts:\d+:\d+$/)])
  expect(frames.join()).toContain('/7/node_modules/')
  expect(frames.join()).not.toContain(process.cwd())
})

test('no secret gets into a log, however it is written', () => {
  const body = JSON.stringify({ accessToken: 'SECRET"SECRET', user: 'name' })
  const texts = [
    inspect({ headers: { Authorization: 'Bearer SECRET', COOKIE: 'a=SECRET; b=SECRET', 'x-api-key': 'SECRET', accept: 'name' } }),
    inspect({ 'set-cookie': ['a=SECRET', 'b=SECRET'], etag: 'name' }),
    inspect(['authorization', 'SECRET', 'user', 'name']),
    String(['set-cookie', 'a=SECRET; Path=/', 'user', 'name']),
    `authorization: Bearer SECRET\r\nuser: name`,
    body,
    JSON.stringify({ body }),
    'grant=name&refresh_token=SECRET',
    'GET https://name.org/path?code=SECRET&state=SECRET',
    'proxy http://SECRET:SECRET@name.org:80',
    'java --accessToken SECRET --username name',
    'x://SECRET@microsoft of name',
    'jürgen.SECRET@mail.example, name',
    'name/users/SECRET%40mail.example',
  ]
  for (const text of texts) {
    expect(maskSecrets(text)).not.toContain('SECRET')
    expect(maskSecrets(text)).toContain('name')
  }
  expect(maskSecrets(`GET https://name.org/session/profile/${'a1'.repeat(16)}/skin`)).toBe('GET https://name.org/session/profile/***/skin')
  for (const text of ['Authorization failed', 'What? a=b', 'https://name.org/?flag', 'icon@2x.png', 'lib@1.2.jar']) expect(maskSecrets(text)).toBe(text)
})

test.each([
  ['password="', '\\'],
  ['', 'cookie:[&'],
  ['', 'a://b'],
  ['', 'a%40b.'],
])('no address can keep the log busy: %s%s', (start, part) => {
  const began = performance.now()
  maskSecrets(start + part.repeat(100_000))
  expect(performance.now() - began).toBeLessThan(1000)
})

test('of an error, neither a log nor its argument shows more than a few known fields', () => {
  const cause = Object.assign(new Error('spawn EMFILE'), { code: 'EMFILE', syscall: 'spawn java', spawnargs: ['SECRET'] })
  const error = Object.assign(new Error('no game of alex@mail.example', { cause }), { options: { headers: { name: 'SECRET' } } })
  const exception = new LaunchException({ type: 'launchPreExecuteCommandFailed', command: 'SECRET', error: 'SECRET' })
  const texts = [getMessageFromError(error), formatLogMessage('failed: %O', [error]), formatLogMessage(error, []), formatLogMessage('', [error])]
  for (const text of texts) {
    expect(text).toContain('Error: no game of ***\n')
    expect(text).toMatch(/Caused by: Error: spawn EMFILE\n[^]*"code":"EMFILE"/)
    expect(text).not.toContain('SECRET')
  }
  expect(getMessageFromError(exception)).toMatch(/^[^{]*{"type":"launchPreExecuteCommandFailed"}/)
})
