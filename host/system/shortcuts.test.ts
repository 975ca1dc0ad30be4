/*
 * Checks that arguments reach a program unchanged through a shortcut. On a Linux desktop, a
 * shortcut is written and started with `gio`, and the script behind it records what it got for
 * comparison. The Windows quoting is compared as text, so that test needs no Windows.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { hasLinuxDesktop } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { quoteForWindows, writeShortcut } from './shortcuts.ts'

test.runIf(hasLinuxDesktop)('a shortcut passes on what it was given, whatever signs are in it', async () => {
  const folder = createTestFolder()
  const [script, record] = [join(folder, 'record.mjs'), join(folder, 'arguments')]
  writeFileSync(script, `import { writeFileSync } from 'node:fs'; writeFileSync(${JSON.stringify(record)}, JSON.stringify(process.argv.slice(2)))`)
  vi.spyOn(process, 'argv', 'get').mockReturnValue([process.execPath, script])
  vi.spyOn(process, 'execArgv', 'get').mockReturnValue([])

  const args = ['launch', '', `/games/it's "my" $HOME \`pwd\` 100%f \\n\nExec=false`]
  // The file name becomes the entry's `Name`. Its line break must be escaped, or the rest would
  // count as a second `Exec` line.
  const shortcut = join(folder, 'Castle\nExec=false.desktop')
  expect(await writeShortcut(shortcut, { args, icon: '/games/a\\b.png' })).toBe(true)
  execFileSync('gio', ['launch', shortcut])
  await expect.poll(() => readFileSync(record, 'utf8')).toBe(JSON.stringify(args))
})

test('words for Windows stay one word each', () => {
  expect(quoteForWindows('C:\\My Games\\')).toBe('"C:\\My Games\\\\"')
  // The backslash before the first inner quote is doubled and the quote gets its own, which makes
  // three. The last quote has none before it and gets one.
  expect(quoteForWindows('say \\"hi"')).toBe('"say \\\\\\"hi\\""')
})
