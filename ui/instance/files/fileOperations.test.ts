import { expect, test } from 'vitest'
import { chooseTogether } from './fileOperations.ts'

test('a mod that is not upgraded keeps its old version', () => {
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
    expect(chooseTogether(files, ['mods/own.jar'], ['mods/own.jar', version]).toSorted()).toEqual(['mods/boats-1.jar', 'mods/boats-2.jar', 'mods/own.jar'])
  }
  expect(chooseTogether(files, all, without('mods/own.jar'))).toEqual(without('mods/own.jar'))
})
