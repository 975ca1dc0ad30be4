/*
 * Checks the choice of the next and previous track, and where playback continues after the list
 * has changed.
 */
import { expect, test } from 'vitest'
import { chooseNextTrack, choosePreviousTrack, findTrackAfterChange } from './chooseTrack.ts'

test('goes through the tracks in a circle', () => {
  expect([chooseNextTrack(0, 3, false), chooseNextTrack(2, 3, false), choosePreviousTrack(0, 3)]).toEqual([1, 0, 2])
  expect([chooseNextTrack(0, 1, true), choosePreviousTrack(0, 1)]).toEqual([0, 0])
})

test('shuffled, every track but the current one can follow', () => {
  const chosen = Array.from({ length: 200 }, () => chooseNextTrack(1, 3, true))
  expect([...new Set(chosen)].sort()).toEqual([0, 2])
})

// Each row has the current index in "abc", the new list and the expected index: "c" moves from 2
// to 1 when "a" goes.
test.each([
  ['one before it goes', 2, 'bc', 1],
  ['it goes', 1, 'ac', 1],
  ['it goes, and was the last', 2, 'ab', 0],
  ['one is added', 0, 'abcd', 0],
  ['all go', 1, '', 0],
])('a track plays on when %s', (_, current, now, place) => expect(findTrackAfterChange(current, [...'abc'], [...now])).toBe(place))
