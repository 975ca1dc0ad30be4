/*
 * Checks how one JVM argument is quoted in the batch file.
 */
import { expect, test } from 'vitest'
import { createStartScripts } from './startScripts.ts'

// In the third row, the last backslash is doubled, as Java would otherwise take the closing quote
// as escaped.
test.each([
  ['-Da=b & c', 'java "-Da=b & c" Main'],
  ['-Da="b&c"', 'java ^"-Da=\\^"b^&c\\^"^" Main'],
  ['-Da=C:\\b c\\', 'java "-Da=C:\\b c\\\\" Main'],
  ['-Da=Grün', 'chcp 65001 >nul\r\njava "-Da=Grün" Main'],
])('%s reaches the Java of a server on Windows as it is', (word, lines) => {
  const scripts = createStartScripts({ javaPath: 'java', extraJVMArgs: [word], mainClass: 'Main' } as never)
  expect(scripts['server.bat']).toBe(`@echo off\r\npushd "%~dp0"\r\n${lines}\r\nif errorlevel 1 pause\r\npopd\r\n`)
})
