/*
 * Checks the rules for exporting a modpack: which files are only referred to, which are selected
 * by default, and which version number is proposed next.
 */
import { expect, test } from 'vitest'
import { getNextVersion, isReferenced, isUsuallyExported } from './modpackFormats.ts'

/**
 * The strict option has no effect while emitModrinth is off, so this still stands for a plain
 * archive.
 */
const none = { emitModrinth: false, emitModrinthStrict: true, emitCurseforge: false, emitMcbbs: false }
const modrinth = { ...none, emitModrinth: true }
const curseforge = { projectId: 1, fileId: 2 }

test.each([
  ['of CurseForge', { curseforge, downloads: ['https://edge.forgecdn.net/a.jar'] }, { modrinth: false, lax: false, curseforge: true }],
  ['of Modrinth', { downloads: ['https://cdn.modrinth.com/a.jar'] }, { modrinth: true, lax: true, curseforge: false }],
  ['from elsewhere', { downloads: ['https://files.example/a.jar'] }, { modrinth: false, lax: true, curseforge: false }],
  ['that nobody has', {}, { modrinth: false, lax: false, curseforge: false }],
])('a file %s is named by the packs whose players can get it', (_, file, expected) => {
  // The same file is tried with several formats, as the answer depends on both.
  const isNamed = (formats: typeof none) => isReferenced({ path: 'a', hashes: {}, ...file }, formats)
  expect({
    modrinth: isNamed(modrinth),
    lax: isNamed({ ...modrinth, emitModrinthStrict: false }),
    curseforge: isNamed({ ...none, emitMcbbs: true }),
  }).toEqual(expected)
  // A plain archive refers to nothing, so even a file with a known download is included.
  expect(isNamed(none)).toBe(false)
})

test('worlds and what is switched off stay at home', () => {
  const paths = ['mods/a.jar', 'mods/b.jar.disabled', 'saves/World/level.dat', 'options.txt', 'config/a/b.txt', 'kubejs/blocks.js']
  expect(paths.filter((path) => isUsuallyExported({ path, hashes: {} }))).toEqual(['mods/a.jar', 'options.txt', 'config/a/b.txt', 'kubejs/blocks.js'])
})

// A prerelease leads to its own release, so 1.2.3-beta.1 keeps patch 3. Build text is dropped and
// does not stop the count: 1.2.3+1.20.1 gives 3 + 1.
test.each([
  ['1.2.3', '1.2.4'],
  ['', '0.0.1'],
  ['abc', '0.0.1'],
  ['1.2.3-beta.1', '1.2.3'],
  ['1.2.3+1.20.1', '1.2.4'],
])('after %j comes %s', (version, next) => {
  expect(getNextVersion(version)).toBe(next)
})
