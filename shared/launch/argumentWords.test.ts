/*
 * Checks that splitting, joining and repairing arguments agree on the same words. Quotes around a
 * part are removed, while those inside JSON or after a number stay.
 */
import { expect, test } from 'vitest'
import { joinArguments, repairArguments, splitArguments } from './argumentWords.ts'

test.each([
  ['--quickPlaySingleplayer  "New World"', ['--quickPlaySingleplayer', 'New World']],
  ['-XX:OnOutOfMemoryError="kill -9 %p" -Xmx2G', ['-XX:OnOutOfMemoryError=kill -9 %p', '-Xmx2G']],
  [`-javaagent:"C:\\My Games\\a.jar"=on -Duser=O'Brien`, ['-javaagent:C:\\My Games\\a.jar=on', "-Duser=O'Brien"]],
  ['-Dpack={"a":"b","c":1} -Dsize=5"', ['-Dpack={"a":"b","c":1}', '-Dsize=5"']],
  [' ', []],
])('%s are the arguments that were meant', (text, words) => {
  expect(splitArguments(text)).toEqual(words)
  expect(splitArguments(joinArguments(words))).toEqual(words)
  // Cutting at every space leaves `"New` and `World"`, which the repair must join again.
  expect(repairArguments(text.split(/\s+/).filter(Boolean))).toEqual(words)
  expect(repairArguments(words)).toEqual(words)
})

test('a list without quotes starts as it is', () => {
  expect(repairArguments(['', 'New World'])).toEqual(['', 'New World'])
})
