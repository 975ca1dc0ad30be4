import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { request } from 'undici'
import { expect, test } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { pluginHttpClientLogger } from './pluginHttpClientLogger.ts'

test('the log tells each step of a request, without its secrets', async () => {
  const server = createServer((_request, response) => response.writeHead(200, { 'Set-Cookie': 'secret' }).end('ok'))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const { app, logger } = createTestApp()
  pluginHttpClientLogger(app)
  await (await request(`http://127.0.0.1:${port}/file`)).body.text()
  await request('http://127.0.0.1:1/').catch(() => {})
  server.close().closeAllConnections()

  const file = `GET http://127.0.0.1:${port}/file`
  expect(logger.log.mock.calls.map(([line]) => line.replace(/(, (Date|Connection|Keep-Alive|Content-Length),.*)/, ''))).toEqual([
    `request:create ${file}`,
    `client:beforeConnect http:127.0.0.1:${port} null`,
    `client:connected http://127.0.0.1:${port} null -> 127.0.0.1`,
    `client:sendHeaders ${file} 127.0.0.1`,
    `request:bodySent ${file}`,
    `request:headers ${file} 200 Set-Cookie, ***`,
    `request:trailers ${file} `,
    'request:create GET http://127.0.0.1:1/',
    'client:beforeConnect http:127.0.0.1:1 null',
  ])
  const failure = expect.objectContaining({ code: 'ECONNREFUSED' })
  expect(logger.warn.mock.calls).toEqual([
    ['client:connectError http:127.0.0.1:1 null %O', failure],
    ['request:error GET http://127.0.0.1:1/: %O', failure],
  ])
})
