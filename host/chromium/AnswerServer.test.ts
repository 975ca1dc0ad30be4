/*
 * Runs a real server on a port of its own for each test and fetches from it as another program on
 * this machine could. One test takes the path by URL prefix, where a mock records what was read.
 * The other follows an answer from `offer` until the first fetch or the timeout removes it.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { getPortNumber, openAnswerPort } from './answerPort.ts'
import { AnswerServer } from './AnswerServer.ts'

const ANSWER = { status: 200, headers: {}, body: 'for the page' }
const { signal } = new AbortController()

afterEach(() => void vi.useRealTimers())

async function start() {
  const port = await openAnswerPort()
  const read = vi.fn(async (_url: string) => ANSWER)
  const server = await AnswerServer.start(port, 'http://launcher.test/lasting/', read)
  onTestFinished(() => server.close())
  return { server, read, origin: `http://127.0.0.1:${getPortNumber(port)}` }
}

const getStatus = async (url: string) => (await fetch(url)).status

test('other programs of the machine get the files that never change, and nothing else of the launcher', async () => {
  const { read, origin } = await start()
  const ask = (url: string) => getStatus(`${origin}/${encodeURIComponent(url)}`)
  expect(await ask('http://launcher.test/lasting/page.js')).toBe(200)
  // The second URL contains the prefix, but not at its start, so it is looked up as a name and not
  // found.
  for (const url of ['http://launcher/v1/modrinth/user', 'http://launcher/media?http://launcher.test/lasting/']) expect(await ask(url)).toBe(404)
  expect(read.mock.calls).toEqual([['http://launcher.test/lasting/page.js']])
})

test('an answer is there once, and not for ever', async () => {
  const { server, origin } = await start()
  let address = ''
  // Only the browser can resolve the host name of these answers. The test uses the server's own address.
  const keep = (url: string) => (address = origin + new URL(url).pathname)
  await server.offer(ANSWER, async (url) => expect(await getStatus(keep(url))).toBe(200), signal)
  expect(await getStatus(address)).toBe(404)

  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // `offer` runs up to its first await at once, so its timer is already set when the clock moves
  // on.
  const unfetched = server.offer(ANSWER, async (url) => void keep(url), signal)
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
  await expect(unfetched).rejects.toThrow()
  expect(await getStatus(address)).toBe(404)
})
