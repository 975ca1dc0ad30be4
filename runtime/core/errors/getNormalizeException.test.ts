import { lookup } from 'node:dns/promises'
import { errors } from 'undici'
import { expect, test } from 'vitest'
import { CancelledError } from '../tasks/BaseTask.ts'
import { getNormalizeException } from './getNormalizeException.ts'

const exceptionOf = async (error: unknown) => (await getNormalizeException(error))?.exception
const system = (code: string, syscall: string) => Object.assign(new Error(), { errno: -1, code, syscall })

test.each([
  [system('ENOTFOUND', 'getaddrinfo'), 'NAME_NOT_RESOLVED'],
  [system('EAI_AGAIN', 'getaddrinfo'), 'NAME_NOT_RESOLVED'],
  [system('ENOTFOUND', 'open'), undefined],
  [system('ECONNRESET', 'read'), 'CONNECTION_RESET'],
  [system('ETIMEDOUT', 'connect'), undefined],
  [new errors.ConnectTimeoutError(), 'CONNECTION_TIMED_OUT'],
  [new errors.SocketError(), 'SOCKET_NOT_CONNECTED'],
  [new errors.HeadersTimeoutError(), 'TIMED_OUT'],
  [new errors.BodyTimeoutError(), 'TIMED_OUT'],
  [new errors.ProxyConnectionError(new Error()), 'PROXY_CONNECTION_FAILED'],
  [new errors.RequestAbortedError(), undefined],
  [new AggregateError([new errors.SocketError(), new errors.SocketError()]), 'SOCKET_NOT_CONNECTED'],
  [new AggregateError([new errors.SocketError(), new Error()]), undefined],
  [new AggregateError([]), undefined],
  ['text', undefined],
])('%o becomes %s', async (error, code) => {
  expect(await exceptionOf(error)).toEqual(code && { type: 'networkException', code })
})

test('real failures are recognised', async () => {
  expect(await exceptionOf(await lookup('nowhere.invalid').catch((error) => error))).toMatchObject({ code: 'NAME_NOT_RESOLVED' })
  expect(await exceptionOf(new CancelledError())).toEqual({ type: 'cancelled' })
})

test('an answer that was no success tells what was asked and answered', async () => {
  const error = new errors.ResponseError('Not found', 404, { headers: {}, body: 'nothing here' })
  const expected = { type: 'httpException', code: 'HTTP_STATUS', statusCode: 404, body: 'nothing here' }
  expect(await exceptionOf(error)).toEqual({ ...expected, method: '', url: '' })
  expect(await exceptionOf(new AggregateError([error, error]))).toMatchObject(expected)
  const busy = new errors.ResponseError('Busy', 503, { headers: {} })
  expect(await exceptionOf(new AggregateError([error, busy]))).toBeUndefined()
  const options = { method: 'GET', origin: 'http://files.test', path: '/file' }
  expect(await exceptionOf(Object.assign(error, { options }))).toEqual({ ...expected, method: 'GET', url: 'http://files.test/file' })
})
