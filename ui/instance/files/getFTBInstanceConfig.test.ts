/*
 * Checks how a version of an FTB modpack becomes an instance: which installed Java is chosen, and
 * where its files lie and come from. The sample contains just the properties that the function
 * reads, hence the casts.
 */
import { expect, test } from 'vitest'
import { getFTBInstanceConfig } from './getFTBInstanceConfig.ts'

const javas = [
  { path: 'a', version: '1.8.0_302', majorVersion: 8 },
  { path: 'b', version: '1.8.0_345', majorVersion: 8 },
  { path: 'c', version: '17.0.2', majorVersion: 17 },
  { path: 'd', version: '17.0.9', majorVersion: 17 },
]
const version = (java: string) => ({
  ...{ id: 2, parent: 1, name: '1.0', projectName: 'Pack', authors: [{ name: 'me' }], iconUrl: 'icon' },
  targets: [
    { name: 'minecraft', version: '1.20.1' },
    { name: 'java', version: java },
  ],
  files: [
    { path: './mods/', name: 'a.jar', sha1: 'x', size: 1, curseforge: { project: 5, file: 4567123 } },
    { path: './', name: '/options.txt', sha1: 'y', size: 2, url: 'https://a.example/b' },
  ],
})

// The nearest patch of the same major version wins: 312 is 10 away from 302 and 33 from 345, so
// "a" is chosen. "1.8.0" has patch 0 and takes the first Java 8. "17" lacks the three parts needed
// to parse it, so it finds none.
test.each([
  ['1.8.0_312', 'a'],
  ['1.8.0_340', 'b'],
  ['17.0.8', 'd'],
  ['17', ''],
  ['1.8.0', 'a'],
  ['21.0.1', ''],
])('Java %s', (target, path) => {
  expect(getFTBInstanceConfig(version(target) as never, javas as never)[0].java).toBe(path)
})

test('files lie where the modpack says, also those that only CurseForge has', () => {
  const [config, files] = getFTBInstanceConfig(version('') as never, [])
  expect(config).toMatchObject({
    name: 'Pack-1.0',
    modpackVersion: '1.0',
    runtime: { minecraft: '1.20.1' },
    upstream: { type: 'ftb-modpack', id: 1, versionId: 2 },
  })
  // The first file has no URL, so its id 4567123 is split into 4567/123 to derive one.
  expect(files.map((file) => [file.path, file.downloads![0]])).toEqual([
    ['mods/a.jar', 'https://edge.forgecdn.net/files/4567/123/a.jar'],
    ['options.txt', 'https://a.example/b'],
  ])
})
