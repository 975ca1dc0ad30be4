import { expect, test } from 'vitest'
import { decorateError, shouldLog } from './pluginUncaughtError.ts'

const systemError = (fields: object) => Object.assign(new Error('failed'), { errno: -1, code: 'OTHER' }, fields)

test.each([
  [{ syscall: 'getaddrinfo', code: 'ENOTFOUND' }, 'DNSLookupError'],
  [{ code: 'ECONNRESET' }, 'ConnectionResetError'],
  [{ code: 'ETIMEDOUT' }, 'ConnectionTimeoutError'],
  [{ syscall: 'watch', code: 'ECANCELED' }, 'WatchCanceledError'],
  [{ code: 'ECONNRESET', errno: undefined }, 'Error'],
  [{ code: 'ECONNRESET', name: 'Named' }, 'Named'],
  [{ message: 'This is caused by either a bug in Node.js or incorrect usage of Node.js internals.' }, 'NodeInternalError'],
])('an error with %j is named %s', (fields, name) => {
  const error = systemError(fields)
  expect(decorateError(error).name).toBe(name)
  expect(decorateError(new AggregateError([systemError(fields)])).errors[0].name).toBe(name)
  expect(shouldLog(error)).toBe(name !== 'WatchCanceledError')
})

test('what is no error has no log entry of its own', () => expect(shouldLog(decorateError('text'))).toBe(false))
