import { execFileSync } from 'node:child_process'
import { expect, onTestFinished, test } from 'vitest'
import { hasRegistry } from '#tests/support/conditions'
import { readRegistryText } from './readRegistryText.ts'

const KEY = `HKCU\\Software\\launcher-test-${process.pid}`
const NAME = '\\Jürgen & Юля’s 100% 桌面\\OneDrive - a name that goes on in the next line'

test.runIf(hasRegistry).each([
  ['REG_SZ', `D:${NAME}`, `D:${NAME}`],
  ['REG_EXPAND_SZ', `%USERPROFILE%${NAME}`, process.env.USERPROFILE + NAME],
])('a text of the kind %s is read with all its letters', async (kind, stored, expected) => {
  execFileSync('reg', ['add', KEY, '/v', 'Desktop', '/t', kind, '/d', stored, '/f'])
  onTestFinished(() => void execFileSync('reg', ['delete', KEY, '/f']))
  expect(await readRegistryText(KEY, 'Desktop')).toBe(expected)
  expect(await readRegistryText(KEY, 'Desk')).toBe('')
})
