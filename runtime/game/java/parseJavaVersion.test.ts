import { expect, test } from 'vitest'
import { parseJavaVersion } from './parseJavaVersion.ts'

test.each([
  ['java version "1.7.0"', '1.7.0', 7, -1],
  ['openjdk version "1.8.0_302"\nOpenJDK Runtime Environment (build 1.8.0_302-b08)', '1.8.0_302', 8, 302],
  ['openjdk version "17.0.8" 2023-07-18\nOpenJDK Runtime Environment (build 17.0.8+7)', '17.0.8', 17, 8],
  ['openjdk version "21" 2023-09-19\nOpenJDK Runtime Environment (build 21+35-2513)', '21', 21, -1],
  ['java version "21" 2023-09-19 LTS', '21', 21, -1],
  ['JAVA_VERSION="21"', '21', 21, -1],
  ['Picked up JAVA_TOOL_OPTIONS: -Dproxy=10.0.0.1\nopenjdk version "17.0.8" 2023-07-18', '17.0.8', 17, 8],
])('%s', (text, version, majorVersion, patch) => {
  expect(parseJavaVersion(text)).toEqual({ version, majorVersion, patch })
})

test('other output has no version', () => {
  expect(parseJavaVersion('Usage: convert [options] file "1"-"x"')).toBeUndefined()
})
