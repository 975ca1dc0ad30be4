/*
 * Checks that a click on one file of a mod also selects or deselects its other version, and
 * nothing else. The helper pairs old and new files with the real `pairFiles`, turns the pairs into
 * updates and passes them to the function under test, so the tests cover both together.
 */
import { expect, test } from 'vitest'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { pairFiles } from '../../../runtime/instances/install/pairFiles.ts'
import * as operations from './fileOperations.ts'

/** Calls the function under test with the old files of a modpack before the new ones. */
function chooseTogether(files: InstanceFile[], before: string[], after: string[]) {
  // Tells new files by their paths alone, so a file added to these tests needs a fitting name.
  // "mods/bees2.jar" counts as new, too, because it contains "2.".
  const isNew = ({ path }: InstanceFile) => /2\.|next|1\.1/.test(path)
  const pairs = pairFiles(
    files.filter((file) => !isNew(file)),
    files.filter(isNew),
  )
  // Both files of a pair get its index as their mod. The first pair has index 0, which has to
  // count as a mod, too.
  const updates = pairs.flatMap((pair, mod) => Object.values(pair).flatMap((file) => (file ? [{ file, mod, operation: 'add' as const }] : [])))
  return operations.chooseTogether(updates, before, after)
}

test('a mod that is not upgraded keeps its old version', () => {
  // The two versions have only the CurseForge project in common, as the new one names no Modrinth
  // project.
  const boats = { modrinth: { projectId: 'boats', versionId: '' }, hashes: {} }
  const files = [
    { path: 'mods/boats-1.jar', ...boats, curseforge: { projectId: 7, fileId: 1 } },
    { path: 'mods/boats-2.jar', hashes: {}, curseforge: { projectId: 7, fileId: 2 } },
    { path: 'mods/own.jar', hashes: {} },
    { path: 'config/own.txt', hashes: {} },
  ]
  const all = files.map(({ path }) => path)
  const without = (path: string) => all.filter((each) => each !== path)
  for (const version of ['mods/boats-1.jar', 'mods/boats-2.jar']) {
    expect(chooseTogether(files, all, without(version))).toEqual(['mods/own.jar', 'config/own.txt'])
    // Sorted, because the clicked version comes before the one that is added with it.
    expect(chooseTogether(files, ['mods/own.jar'], ['mods/own.jar', version]).toSorted()).toEqual(['mods/boats-1.jar', 'mods/boats-2.jar', 'mods/own.jar'])
  }
  expect(chooseTogether(files, all, without('mods/own.jar'))).toEqual(without('mods/own.jar'))
})

test('a mod of a modpack, which names no project, keeps its old version too', () => {
  const address = 'https://cdn.modrinth.com/data/bees/versions'
  // The new bees name their project only in the download URL, and the packed mod has nothing but
  // similar file names. "bees2" belongs to another project, so it must stay when the bees go.
  const files = [
    { path: 'mods/bees.jar', hashes: {}, modrinth: { projectId: 'bees', versionId: '' } },
    { path: 'mods/bees-next.jar', hashes: {}, downloads: [`${address}/2/bees-next.jar`] },
    { path: 'mods/packed-1.0.jar', hashes: {} },
    { path: 'mods/packed-1.1.jar', hashes: {} },
    { path: 'mods/bees2.jar', hashes: {}, modrinth: { projectId: 'others', versionId: '' } },
    { path: 'config/1.txt', hashes: {} },
    { path: 'config/2.txt', hashes: {} },
  ]
  const all = files.map(({ path }) => path)
  const leaveOut = (name: string) =>
    chooseTogether(
      files,
      all,
      all.filter((path) => path !== name),
    )
  expect(leaveOut('mods/bees-next.jar')).toEqual(all.slice(2))
  expect(leaveOut('mods/packed-1.1.jar')).toEqual([...all.slice(0, 2), ...all.slice(4)])
  // Files in "config" are not versions of each other, however similar their names are.
  expect(leaveOut('config/1.txt')).toEqual(all.filter((path) => path !== 'config/1.txt'))
})
