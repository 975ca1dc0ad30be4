/*
 * Checks quoting with spaces, quotes, backslashes and line breaks.
 */
import { expect, test } from 'vitest'
import { quoteForDesktopEntry } from '#shared/util/quoteForDesktopEntry'
import { quoteForWindows } from './createLaunchShortcut.ts'

test('values of shortcuts stay one word each', () => {
  // The last backslash is doubled, as it would otherwise escape the closing quote.
  expect(quoteForWindows('C:\\My Games\\')).toBe('"C:\\My Games\\\\"')
  expect(quoteForWindows('say \\"hi"')).toBe('"say \\\\\\"hi\\""')
  expect(quoteForDesktopEntry('/my games/100% "$HOME"\n')).toBe('"/my games/100%% \\\\"\\\\$HOME\\\\"\\n"')
})
