/*
 * Checks that exceptions are recognised by their name and payload instead of their class, so that
 * plain copies still count.
 */
import { expect, test } from 'vitest'
import { isExceptionOf, LaunchException, NetworkException } from './Exception.ts'

test('an exception is still known when only its fields are left', () => {
  const exception = new LaunchException({ type: 'launchNoProperJava', javaPath: '' }, 'No Java', { cause: new Error('why') })
  expect(exception).toMatchObject({ name: 'LaunchException', message: 'No Java', cause: { message: 'why' } })
  // Spreading copies only enumerable fields. `message` and `cause` are not enumerable, so the
  // message is added by hand and the cause is lost.
  const serialized = { ...exception, message: exception.message }
  expect(serialized).toEqual({
    name: 'LaunchException',
    message: 'No Java',
    exception: { type: 'launchNoProperJava', javaPath: '' },
  })
  expect(isExceptionOf(LaunchException, serialized)).toBe(true)
})

test.each([null, 'LaunchException', { name: 'LaunchException' }, { name: 'LaunchException', exception: 'launchBadVersion' }])('%j is no exception', (value) => {
  expect(isExceptionOf(LaunchException, value)).toBe(false)
  // A payload object is not enough when the name belongs to another class.
  expect(isExceptionOf(NetworkException, { name: 'LaunchException', exception: {} })).toBe(false)
})
