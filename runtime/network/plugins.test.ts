import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { gzipSync } from 'node:zlib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { LauncherProtocolHandler } from '../core/protocol/LauncherProtocolHandler.ts'
import { pluginCommonProtocol } from './pluginCommonProtocol.ts'
import { detectRegion } from './pluginGFW.ts'

const server = createServer(async (request, response) => {
  if (request.url === '/moved') return void response.writeHead(302, { location: '/' }).end()
  response.writeHead(201, { 'content-encoding': 'gzip', 'x-answer': 'yes' })
  response.end(gzipSync([request.method, request.headers['x-question'], await text(request)].join(' ')))
})
let origin: string
beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening')
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())

test('what a page asks of other sites goes there and back as it is', async () => {
  const { app } = createTestApp()
  const protocol = new LauncherProtocolHandler()
  pluginCommonProtocol(Object.assign(app, { protocol, fetch }))
  const ask = async (request: object, path = '/') => {
    const { status, headers, body } = await protocol.handle({ url: origin + path, ...request })
    return { status, answer: headers['x-answer'], encoding: headers['content-encoding'], body: await text(body as Readable) }
  }
  const headers = { 'x-question': 'what', host: 'page', 'content-length': '99' }
  const expected = { status: 201, answer: 'yes', encoding: undefined }
  expect(await ask({ method: 'POST', headers, body: Readable.from(['a', 'b']) })).toEqual({ ...expected, body: 'POST what ab' })
  expect(await ask({ headers }, '/moved')).toEqual({ ...expected, body: 'GET what ' })

  await expect(protocol.handle({ url: 'http://127.0.0.1:1/' })).rejects.toThrow()
  expect(await protocol.handle({ url: 'http://launcher/unknown' })).toEqual({ status: 404, headers: {} })
  protocol.registerHandler('http', ({ response }) => void (response.status = 202))
  expect(await protocol.handle({ url: origin })).toEqual({ status: 202, headers: {} })
})

test('the site that answers first tells the region; without a network it is the world', async () => {
  const silent = createServer(() => {})
  await once(silent.listen(0, '127.0.0.1'), 'listening')
  const far = `http://127.0.0.1:${(silent.address() as AddressInfo).port}`
  const closed = 'http://127.0.0.1:1'
  expect(await detectRegion(origin, [far, far])).toBe('cn')
  expect(await detectRegion(far, [far, origin])).toBe('global')
  expect(await detectRegion(closed, [far])).toBe('global')
  silent.closeAllConnections()
  silent.close()
})
