import { chmodSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { hasFileModes } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { findBrowser } from './findBrowser.ts'

const folder = createTestFolder()

function createProgram(name: string, mode = 0o755): string {
  const path = join(folder, name)
  writeFileSync(path, '')
  chmodSync(path, mode)
  return path
}

test.runIf(hasFileModes)('the named browser comes before the installed ones, and only a program will do', () => {
  expect(() => findBrowser({ PATH: folder }, 'linux')).toThrow(/please install Chromium, Google Chrome or Microsoft Edge/)
  createProgram('chromium', 0o644)
  const chrome = createProgram('google-chrome')
  expect(findBrowser({ PATH: `/nowhere:${folder}` }, 'linux')).toBe(chrome)
  const own = createProgram('my-browser')
  expect(findBrowser({ PATH: folder, TARQ_BROWSER: own }, 'linux')).toBe(own)
  expect(() => findBrowser({ PATH: folder, TARQ_BROWSER: join(folder, 'gone') }, 'linux')).toThrow(/TARQ_BROWSER/)
})
