import { expect, test } from 'vitest'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { pairFiles } from './pairFiles.ts'

/** Creates files from their names: "red-1@red" is a mod of the market's project "red". */
const list = (text: string) =>
  text.split(' ').map((name): InstanceFile => {
    const [file, projectId] = name.split('@')
    return { path: `mods/${file}.jar`, hashes: {}, ...(projectId && { modrinth: { projectId, versionId: '' } }) }
  })

test.each([
  ['of its name', 'bees-1.20-1 cows-1', 'cows-2 bees-1.21-2', { 'bees-1.20-1': 'bees-1.21-2', 'cows-1': 'cows-2' }],
  ['with other words in its version', 'ae2-0.4-beta3-1.20 be2-1', 'be2-2 ae2-0.5-1.21', { 'ae2-0.4-beta3-1.20': 'ae2-0.5-1.21', 'be2-1': 'be2-2' }],
  ['of its project, whatever its name', 'sky@sky', 'new-sky@sky', { sky: 'new-sky' }],
  ['of a project with several mods', 'core-1@red light-1@red', 'light-2@red core-2@red', { 'core-1': 'core-2', 'light-1': 'light-2' }],
  ['when another mod of its project is new', 'light-1@red', 'core-2@red light-2@red', { 'light-1': 'light-2' }],
  ['unless it belongs to another project', '1.20@sky', '1.21@sea', { '1.20': undefined }],
])('a mod is followed by the one %s', (_, before, now, expected) => {
  const getName = (file?: InstanceFile) => file?.path.slice('mods/'.length, -'.jar'.length)
  const pairs = pairFiles(list(before), list(now)).filter((pair) => pair.before)
  expect(Object.fromEntries(pairs.map((pair) => [getName(pair.before), getName(pair.now)]))).toEqual(expected)
})
