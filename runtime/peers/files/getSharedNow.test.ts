import { expect, test } from 'vitest'
import { findChangedFiles, getSharedNow } from './getSharedNow.ts'

const toFile = (path: string, sha1: string) => ({ path, hashes: { sha1 }, downloads: ['https://cdn.example/', `peer://friend/${path}`] })

test('files of a friend are as the friend shares them now, unless that is another game', async () => {
  const shared = [toFile('a', '1'), toFile('b', 'new'), toFile('c', '3')]
  const getNow = (files: ReturnType<typeof toFile>[]) => getSharedNow(files, async (known) => findChangedFiles(known, shared))
  expect(await getNow([toFile('b', 'old'), toFile('a', '1')])).toEqual([toFile('b', 'new'), toFile('a', '1')])
  expect(await getNow([toFile('a', '1'), toFile('gone', '2')])).toBeUndefined()
  expect(await getSharedNow([toFile('a', '1')], async () => undefined)).toBeUndefined()
})
