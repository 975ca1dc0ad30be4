/*
 * Checks the conversion of texts to names for files and game folders, and the test for names that
 * Windows keeps.
 */
import { expect, test } from 'vitest'
import { isNameForWindows, toFileName, toGameFileName } from './fileNames.ts'

// The extension counts towards both limits: 96 letters and ".zip" make 100 characters, while 65
// signs of three bytes and ".zip" make 199 of 200 bytes.
test.each([
  ['con', 'con!'],
  ['COM1', 'COM1!'],
  ['console', 'console'],
  ['a/b', 'a!b'],
  ['a<>:"b', 'a!b'],
  ['..', '!'],
  ['...', '!'],
  ['../up', 'up'],
  ['line\nbreak', 'line!break'],
  ['ends. ', 'ends'],
  ['aux.txt', 'aux!.txt'],
  [' ', '!'],
  [`${'x'.repeat(120)}.zip`, `${'x'.repeat(96)}.zip`],
  ['x'.repeat(120), 'x'.repeat(100)],
  [`${'中'.repeat(90)}.zip`, `${'中'.repeat(65)}.zip`],
  // An emoji is never cut in half.
  [`${'x'.repeat(61)}${'✨🐝'.repeat(20)}`, `${'x'.repeat(61)}${'✨🐝'.repeat(13)}`],
])('the text %j gives the name %j', (text, name) => expect(toFileName(text)).toBe(name))

test.each([
  ['Wow!', 'Wow_'],
  ['.minecraft', '_minecraft'],
  ['con.pack', 'con_.pack'],
  ['✨ Sky', '✨ Sky'],
  ['What? "No"', 'What_ _No'],
  ['Gru\u0308n', 'Gr\u00fcn'],
])('a game named %j lies in the folder %j', (name, folder) => expect(toGameFileName(name)).toBe(folder))

test('names that Windows cannot keep are known', () => {
  const names = ['what?.txt', 'a:b', 'a|b', '"', '<', '*', 'ends.', 'ends ', 'AUX', 'com1.txt', 'console.txt', '.a', 'a b.c', 'Мир!']
  // A device name must end at a dot or at the end of the text, so "com1.txt" is refused but
  // "console.txt" is kept.
  expect(names.filter(isNameForWindows)).toEqual(['console.txt', '.a', 'a b.c', 'Мир!'])
})
