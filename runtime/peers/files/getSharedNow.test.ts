/*
 * Runs `getSharedNow` with `findChangedFiles` as its callback, so that both halves of the
 * comparison are tested together. Each case gives one record of digests per connection; without
 * `taken`, the result must be undefined.
 */
import { expect, test } from 'vitest'
import { findChangedFiles, getSharedNow } from './getSharedNow.ts'

type Digests = Record<string, string>
/**
 * Files are matched by their "peer:" URL, so the web URL before it must be skipped.
 */
const toFiles = (digests: Digests) =>
  Object.entries(digests).map(([path, sha1]) => ({ path, hashes: { sha1 }, downloads: ['https://cdn.example/', `peer://friend/${path}`] }))

const agreed = { 'mods/a.jar': '1', 'scripts/b.js': '2', 'options.txt': '3' }
const played = { ...agreed, 'options.txt': 'new' }

// With two connections no change is accepted, but a list equal to the agreed one still is.
test.each<[name: string, shared: Digests[], taken?: Digests]>([
  ['what the game has written meanwhile', [{ ...played, 'mods/more.jar': '4' }], played],
  ['nothing of another mod', [{ ...played, 'mods/a.jar': 'new' }]],
  ['nothing of another script', [{ ...played, 'scripts/b.js': 'new' }]],
  ['nothing of another game', [{ 'options.txt': 'new' }]],
  ['nothing when the friend is away', []],
  ['no change while two go by one id', [played, {}]],
  ['what one of the two still has', [played, agreed], agreed],
])('an installation from a friend that goes on takes %s', async (_name, shared, taken) => {
  const files = await getSharedNow(toFiles(agreed), async (known) => findChangedFiles(known, shared.map(toFiles)))
  expect(files).toEqual(taken && toFiles(taken))
})
