import { expect, test } from 'vitest'
import { LaunchException } from '#shared/exceptions/Exception'
import { hasFailed } from '#shared/launch/hasFailed'
import { explainLaunchFailure } from './explainLaunchFailure.ts'

test('only games that ended badly by themselves have failed', () => {
  const exits = [{ code: 0 }, { code: 1 }, { code: -1073741819 }, { code: 143 }, { signal: 'SIGTERM' }, { signal: 'SIGSEGV' }]
  expect(exits.filter(hasFailed)).toEqual([{ code: 1 }, { code: -1073741819 }, { signal: 'SIGSEGV' }])
})

test('every failed launch is explained, by its kind where it has one', () => {
  const explain = (error: unknown) => {
    const { reason, args, details } = explainLaunchFailure(error)
    return [reason, args, details]
  }
  expect(explain(new LaunchException({ type: 'launchInvalidJavaPath', javaPath: '/java' }))).toEqual(['launchInvalidJavaPath', { javaPath: '/java' }, ''])
  // The player can install one.
  expect(explain(new LaunchException({ type: 'launchNoProperJava', javaPath: '' }))[0]).toBe('launchWithoutJava')
  const failedCommand = new LaunchException({ type: 'launchPreExecuteCommandFailed', command: 'mount', error: 'No such disk' })
  expect(explain(failedCommand)).toEqual(['launchGeneralException', undefined, 'mount\nNo such disk'])
  expect(explain({ name: 'DirectLaunchError', reason: 'shortcutWithoutVersion' })).toEqual(['shortcutWithoutVersion', undefined, ''])
  expect(explain({ name: 'DirectLaunchError', reason: 'shortcutWithEndedSignIn', account: 'Alex' })[1]).toEqual({ name: 'Alex' })
  expect(explain({ name: 'Error', message: 'No memory' })).toEqual(['launchGeneralException', undefined, 'No memory'])
  expect(explain('No memory')).toEqual(['launchGeneralException', undefined, 'No memory'])
})
