import { expect, test } from 'vitest'
import { LaunchException } from '#shared/exceptions/Exception'
import { hasFailed } from '#shared/launch/hasFailed'
import { explainLaunchFailure } from './explainLaunchFailure.ts'
import { findCause } from './findCause.ts'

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
  // This failure has its own explanation, as the user can install a Java.
  expect(explain(new LaunchException({ type: 'launchNoProperJava', javaPath: '' }))[0]).toBe('launchWithoutJava')
  const failedCommand = new LaunchException({ type: 'launchPreExecuteCommandFailed', command: 'mount', error: 'No such disk' })
  expect(explain(failedCommand)).toEqual(['launchGeneralException', undefined, 'mount\nNo such disk'])
  expect(explain({ name: 'DirectLaunchError', reason: 'shortcutWithoutVersion' })).toEqual(['shortcutWithoutVersion', undefined, ''])
  expect(explain({ name: 'DirectLaunchError', reason: 'shortcutWithEndedSignIn', account: 'Alex' })[1]).toEqual({ name: 'Alex' })
  expect(explain({ name: 'Error', message: 'No memory' })).toEqual(['launchGeneralException', undefined, 'No memory'])
  expect(explain('No memory')).toEqual(['launchGeneralException', undefined, 'No memory'])
})

test.each([
  '\tFailure message: Mod waystones requires balm 7.0.0 or above',
  "java.lang.RuntimeException: Could not execute entrypoint stage 'main' due to errors, provided by 'mill' at 'com.example.Mill'!",
  'Caused by: InjectionError: Critical injection failure [Applicator Phase -> mill.mixins.json:PlayerMixin from mod mill -> Inject]',
  'InjectionError: Critical injection failure: Redirector tick in mill.mixins.json:PlayerMixin from mod mill failed injection check, (0/1)',
])('a crash report is opened at the mod to blame: %s', (line) => {
  const conflict =
    'Method overwrite conflict for tick in pond.mixins.json:PlayerMixin from mod pond, previously written by com.example.Mill. Skipping method.\n'
  const begin = `${conflict}---- Minecraft Crash Report ----\nTime: today\n`
  expect(findCause(`${begin}${line}\n\tMod version: 1.0`, true)).toBe(begin.length)
  expect(findCause(begin, true)).toBe(0)
})

test('what a game wrote without a crash report is opened at its last error, or else at its end', () => {
  const begin = '[main/ERROR]: No sound\n[main/INFO]: Loading\n'
  const trace = '\tat com.example.LoadingException.of(LoadingException.java:51)\nCaused by: java.io.IOException\n\t... 2 more\n'
  expect(findCause(`${begin}com.example.LoadingException: Lanterns needs Glow\n${trace}`, false)).toBe(begin.length)
  expect(findCause('Loading\nLoading more', false)).toBe(20)
})
