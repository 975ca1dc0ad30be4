import { spawnSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { isWindows } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { isWine } from '#tests/wine/driver'
import { toShellCommand } from './batchFile.ts'

test.runIf(isWindows)('a batch file in front of the game gets every word as it is', () => {
  const folder = createTestFolder()
  const file = join(folder, 'my wrapper.bat')
  writeFileSync(join(folder, 'tell.cjs'), 'console.log(JSON.stringify([process.env.CLASSPATH, ...process.argv.slice(2)]))')
  writeFileSync(file, `@"${process.execPath}" "%~dp0tell.cjs" %*\r\n`)
  // Wine's command interpreter expands the content of variables, too.
  const words = ['java', 'C:\\My Games\\', 'a&b', 'say "hi" & echo no', '{}', 'a=b;c', ...(isWine ? [] : ['100%', '%PATH%'])]
  const { command, variables } = toShellCommand([file, ...words, '-cp', 'a.jar;b.jar', 'Main'])
  const { stdout } = spawnSync('cmd.exe', command, { env: { ...process.env, ...variables }, windowsVerbatimArguments: true, encoding: 'utf8' })
  expect(JSON.parse(stdout)).toEqual(['a.jar;b.jar', ...words, 'Main'])
})
