/*
 * Fills an imitation of the local storage with paths below one folder, moves that folder, and
 * compares the entries with those that `store` builds for the new folder.
 */
import { expect, test } from 'vitest'
import { updateStoredPaths } from './updateStoredPaths.ts'

/**
 * These methods are on the prototype of `entries`, so that `Object.keys` and the spread below find
 * only stored entries. They read the variable when called, so each case has to assign it first.
 */
const storageMethods = {
  getItem: (key: string) => entries[key],
  setItem: (key: string, text: string) => void (entries[key] = text),
  removeItem: (key: string) => void delete entries[key],
}
let entries: Record<string, string>

test.each([
  ['/games', '/games/new', '/'],
  ['C:\\games', 'D:\\new', '\\'],
  ['C:\\games', '/games', '/'],
])('what is stored about instances follows the folder from %s to %s', (from, to, newSeparator) => {
  const oldSeparator = from.includes('\\') ? '\\' : '/'
  // Builds the same entries for either folder, except that `other` stays as it is.
  const store = (folder: string, separator: string) => {
    const a = `${folder}${separator}a`
    return {
      selectedInstancePath: a,
      instanceGroup: JSON.stringify([a, { id: 'f', instances: [`${folder}${separator}b`] }]),
      instanceJavaBypass: JSON.stringify({ [a]: `${folder}${separator}jre` }),
      [`instanceDefaultSource?instance=${a}`]: 'curseforge',
      [`modsUpgradePolicy:${a}`]: 'curseforge',
      // This path is outside the moved folder, but begins with the same letters.
      other: `${from}2${oldSeparator}a`,
      selectedUserId: '1e3',
      streamerMode: 'false',
    }
  }
  entries = Object.create(storageMethods, Object.getOwnPropertyDescriptors(store(from, oldSeparator)))
  updateStoredPaths(entries as never, from, to)
  expect({ ...entries }).toEqual(store(to, newSeparator))
})
