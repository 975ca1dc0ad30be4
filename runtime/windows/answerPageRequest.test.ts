/*
 * Checks which page requests are answered from the page folder, which are refused, and who may
 * read the other answers. `ask` sends a request through the real `answerPageRequest`, with a
 * temporary page folder and a mocked protocol handler that gives the same answer to each call. The
 * tests share that mock, so its recorded calls carry over from one test to the next.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { beforeAll, expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { answerPageRequest } from './answerPageRequest.ts'

let folder: string
beforeAll(async () => {
  folder = createTestFolder()
  await mkdir(join(folder, 'renderer'))
  await writeFile(join(folder, 'renderer', 'my page.html'), 'hello')
  await writeFile(join(folder, 'secret.html'), 'secret')
})

/**
 * The mixed-case name shows whether header names are converted, and the value, which is not `*`,
 * whether the permission was kept or overwritten.
 */
const handle = vi.fn(async (_request: object) => ({ status: 200, headers: { 'Access-Control-Allow-Origin': 'https://a.org' } }))
const app = { protocol: { handle }, userAgent: 'launcher/1' } as any
const ask = (url: string, isFromWindow = true) =>
  answerPageRequest(app, join(folder, 'renderer'), { url, method: 'GET', headers: { 'User-Agent': 'browser' }, isFromWindow })

test("the launcher's own pages come from their folder, and nothing else does", async () => {
  const answer = await ask('http://tarq.runtime/my%20page.html?from=here')
  expect(answer).toMatchObject({ status: 200, headers: { 'content-type': 'text/html' } })
  expect(await text(answer.body as Readable)).toBe('hello')
  expect(await ask('http://tarq.runtime/')).toMatchObject({ status: 404 })
  // With `%2f`, the URL parser sees a single path segment and leaves the `..` in place. Decoding
  // then gives `./../secret.html`, which lies beside `renderer`.
  await expect(ask('http://tarq.runtime/..%2fsecret.html')).rejects.toThrow('outside')
})

test.each([
  ['http://launcher/media?path=/a.png', true, '*'],
  ['http://launcher/media?path=/a.png', false, 'https://a.org'],
  ['http://localhost:8080/', false, 'https://a.org'],
  ['http://192.168.0.1/', false, 'https://a.org'],
  ['http://[::1]/', false, 'https://a.org'],
  ['https://cdn.example.org/', false, '*'],
])('who may read %s, asked by the window itself: %s', async (url, isFromWindow, expected) => {
  expect((await ask(url, isFromWindow)).headers).toEqual({ 'access-control-allow-origin': expected })
  expect(handle).toHaveBeenLastCalledWith(expect.objectContaining({ headers: { 'user-agent': 'browser launcher/1' } }))
})

test('only the window itself reaches the markets, where the user may be signed in', async () => {
  // Earlier tests have called the mock, and their calls would fail the check that the refusal
  // comes before any handler runs.
  handle.mockClear()
  expect(await ask('http://launcher/v1/modrinth/user', false)).toEqual({ status: 403, headers: {} })
  expect(handle).not.toHaveBeenCalled()
  expect(await ask('http://launcher/v1/modrinth/user')).toMatchObject({ status: 200 })
})
