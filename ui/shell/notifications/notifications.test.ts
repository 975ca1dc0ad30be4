import { expect, test, vi } from 'vitest'
import { LaunchException, NetworkException } from '#shared/exceptions/Exception'
import { describeError } from './describeError.ts'
import { handleRejection, type ExceptionHandlers } from './useExceptionHandlers.ts'

const network = (exception: object) => ({ name: 'NetworkException', message: 'fetch failed', exception })
const http = (statusCode: number) => network({ type: 'httpException', code: 'HTTP_STATUS', statusCode, body: 'busy' })

test.each([
  [undefined, ''],
  [network({ type: 'networkException', code: 'CONNECTION_TIMED_OUT' }), '[errors.ConnectTimeoutError]'],
  [network({ type: 'networkException', code: 'NAME_NOT_RESOLVED' }), '[errors.DNSNotFoundError]'],
  [network({ type: 'networkException', code: 'PROXY_CONNECTION_FAILED' }), '[errors.NoNetwork]'],
  [http(404), '[errors.NotFoundError]'],
  [http(503), 'HTTP_STATUS 503 "busy"'],
  [new Error('The disk is gone'), 'The disk is gone'],
  [[{ message: 'Failed', statusCode: 500, url: 'http://a/b' }, new Error('Late'), new Error('Late')], 'Failed 500 a\nLate'],
  [{ files: ['a', 'b', 'c', 'd'], reason: http(503) }, 'a\nb\nc\n…\nHTTP_STATUS 503 "busy"'],
  [{ reason: 7 }, '{\n    "reason": 7\n}'],
])('%j reads as %j', (error, text) => {
  expect(describeError(error, (key) => `[${key}]`)).toBe(text)
})

test('an unhandled failure goes to the handlers of its kind, and only what none of them takes to the general ones', () => {
  const heard: unknown[] = []
  const handlers: ExceptionHandlers = {
    exceptionHandlers: new Map([
      ['NetworkException', { kind: NetworkException, handlers: [(exception) => heard.push(exception), () => heard.push('second')] }],
      ['LaunchException', { kind: LaunchException, handlers: [] }],
    ]),
    errorHandlers: [() => false, (error) => error?.claimed, vi.fn(() => true)],
  }
  const exception = { type: 'networkException', code: 'TIMED_OUT' }

  expect(handleRejection(handlers, network(exception))).toBe(true)
  expect(heard).toEqual([exception, 'second'])

  expect(handleRejection(handlers, { name: 'LaunchException', exception: {}, claimed: true })).toBe(true)
  expect(handlers.errorHandlers[2]).not.toHaveBeenCalled()
  expect(handleRejection({ ...handlers, errorHandlers: [] }, undefined)).toBe(false)
})
