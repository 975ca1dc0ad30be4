/*
 * Checks that quoting keeps spaces, quotes, backslashes, percent signs and line breaks inside one
 * word in Windows and Linux shortcuts.
 */
import { expect, test } from 'vitest'
import { quoteForLinux, quoteForWindows } from './createLaunchShortcut.ts'

test('values of shortcuts stay one word each', () => {
  expect(quoteForWindows('C:\\My Games\\')).toBe('"C:\\My Games\\\\"')
  expect(quoteForWindows('say \\"hi"')).toBe('"say \\\\\\"hi\\""')
  expect(quoteForLinux('/my games/100% "$HOME"\n')).toBe('"/my games/100%% \\\\"\\\\$HOME\\\\"\\n"')
})
