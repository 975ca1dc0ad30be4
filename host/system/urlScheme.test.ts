/*
 * Registers a made-up URL scheme, opens an address of it through the desktop, and checks that the
 * registered program gets that address unchanged. The data, configuration and home folders all
 * point to a test folder, so the user's own settings stay as they are.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { hasLinuxDesktop } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { getSchemeRegistration } from './urlScheme.ts'

// The stubbed variables belong to the whole process and would otherwise outlast the test.
afterAll(() => vi.unstubAllEnvs())

test.runIf(hasLinuxDesktop)('the system opens the addresses of a scheme with this very program', async () => {
  const folder = createTestFolder()
  for (const name of ['XDG_DATA_HOME', 'XDG_CONFIG_HOME', 'HOME']) vi.stubEnv(name, folder)
  vi.stubEnv('XDG_CURRENT_DESKTOP', '')
  // The path contains all characters with a special meaning in a command line.
  const script = join(folder, `it's "my" $HOME \`pwd\` 100%.mjs`)
  const record = join(folder, 'opened')
  // The arguments are joined with commas, so an additional one would show up in the record.
  writeFileSync(script, `import { writeFileSync } from 'node:fs'; writeFileSync(${JSON.stringify(record)}, process.argv.slice(2).join())`)
  vi.spyOn(process, 'argv', 'get').mockReturnValue([process.execPath, script])
  vi.spyOn(process, 'execArgv', 'get').mockReturnValue([])

  const registration = getSchemeRegistration('test-launcher', 'Test', 'test-launcher')
  // The folder is still empty: both files that `isSet` reads count as empty text, which matches
  // nothing.
  expect(await registration.isSet()).toBe(false)
  expect(await registration.set()).toBe(true)
  expect(await registration.isSet()).toBe(true)

  execFileSync('gio', ['open', 'test-launcher://open/me?a=1&b=2'])
  // The script may still be starting when `gio` returns. Until the record exists, reading it
  // throws, and the poll tries again.
  await expect.poll(() => readFileSync(record, 'utf8')).toBe('test-launcher://open/me?a=1&b=2')
})
