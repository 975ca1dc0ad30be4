/*
 * Checks which file of a Modrinth version gets installed, and which URLs are tried for a
 * CurseForge file without a download URL.
 */
import { expect, test } from 'vitest'
import { getModrinthPrimaryFile, guessCurseforgeFileUrl } from './marketFiles.ts'

// The second column lists file names separated by spaces; a star marks a file as primary.
test.each([
  ['the first', 'a.jar b.jar', 'a.jar'],
  ['the marked one', 'a.jar b.jar*', 'b.jar'],
  ['a mod before an archive of extras', 'a.zip b.jar', 'b.jar'],
  ['a modpack before an archive of extras', 'a.zip* b.mrpack*', 'b.mrpack'],
  ['a mod before any other file', 'a.txt b.jar', 'b.jar'],
  ['an archive among other kinds', 'a.zip b.txt', 'a.zip'],
  ['none', '', undefined],
])('the file to install is %s', (_case, names, expected) => {
  // Splitting an empty text yields one empty name, which the filter removes, so the last case has
  // no files.
  const files = names
    .split(' ')
    .filter(Boolean)
    .map((name) => ({ filename: name.replace('*', ''), primary: name.endsWith('*') }))
  expect(getModrinthPrimaryFile({ files: files as never })?.filename).toBe(expected)
})

// Id 2518031 splits into 2518 and 031, and two spellings of the folder on two hosts make four
// URLs.
test('a file of CurseForge lies below its id, written as two numbers', () => {
  expect(guessCurseforgeFileUrl(2518031, 'a b.jar')).toEqual([
    'https://edge.forgecdn.net/files/2518/31/a%20b.jar',
    'https://mediafilez.forgecdn.net/files/2518/31/a%20b.jar',
    'https://edge.forgecdn.net/files/2518/031/a%20b.jar',
    'https://mediafilez.forgecdn.net/files/2518/031/a%20b.jar',
  ])
  // Here 131 has no leading zero, so both spellings are the same folder and one URL per host
  // remains.
  expect(guessCurseforgeFileUrl(2518131, 'a.jar')).toHaveLength(2)
})
