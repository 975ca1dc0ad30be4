import { expect, test } from 'vitest'
import { LaunchException } from '#shared/exceptions/Exception'
import { hasFailed } from '#shared/launch/hasFailed'
import { explainLaunchFailure } from './explainLaunchFailure.ts'
import { findAdvice } from './findAdvice.ts'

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

const missing = 'Mod §ewaystones§r requires §6balm§r §o7.0.0 or above§r\n\t\t§7Currently, §6balm§r§7 is §onot installed'
const loadingFailure = (message: string) =>
  `-- MOD --\nDetails:\n\tMod File: /mods/a.jar\n\tFailure message: ${message}\n\tMod Version: 1.0\n\tException message: none\n`

test.each([
  ['java.lang.OutOfMemoryError: Java heap space', 'memory', ''],
  ['# There is insufficient memory for the Java Runtime Environment to continue.', 'noMemory', ''],
  ['Error occurred during initialization of VM\nCould not reserve enough space for 8388608KB object heap', 'noMemory', ''],
  ['# A fatal error has been detected by the Java Runtime Environment:\n# C  [atio6axx.dll+0x1bc40]', 'driver', ''],
  [
    loadingFailure(missing) + loadingFailure('Mill (mill) has failed'),
    'mods',
    'Mod waystones requires balm 7.0.0 or above\nCurrently, balm is not installed\nMill (mill) has failed',
  ],
  [`Could not execute entrypoint stage 'main' due to errors, provided by 'mill' at 'com.example.Mill'!`, 'mods', 'mill'],
  ['InjectionError: Critical injection failure [Applicator Phase -> mill.mixins.json:PlayerMixin from mod mill -> Inject]', 'mods', 'mill'],
  ['InjectionError: Critical injection failure: Redirector tick in mill.mixins.json:PlayerMixin from mod mill failed injection check, (0/1)', 'mods', 'mill'],
])('who reads no crash reports learns what helps: %s', (report, key, mods) => {
  expect(findAdvice(`---- Minecraft Crash Report ----\n${report}`)).toEqual({ key, mods })
})

test('a crash that nobody can explain is blamed on no one', () => {
  const conflict = 'Method overwrite conflict for tick in mill.mixins.json:PlayerMixin from mod mill, previously written by com.example.Pond. Skipping method.'
  expect(findAdvice(`${conflict}\n---- Minecraft Crash Report ----\njava.lang.IllegalStateException: Buffer is closed\n\tMemory: 20 bytes`)).toBeUndefined()
})
