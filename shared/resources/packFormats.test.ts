/*
 * Checks how a pack's declared formats become a range of game versions, and whether a pack fits
 * one particular format.
 */
import { expect, test } from 'vitest'
import { getPackVersionRange, isMadeFor } from './packFormats.ts'

// Below format 18 only `pack_format` counts. Thus 9 with a range of 9 to 20 matches 9 and 18 but
// not 11 to 15, which gives two separate ranges.
test.each([
  [undefined, '[1.11, 1.13)'],
  [{ pack_format: 1 }, '[1.6, 1.9)'],
  [{ pack_format: 4 }, '[1.13,1.14.4]'],
  [{ pack_format: 4, format: 5 }, '[1.15, 1.16.1]'],
  [{ pack_format: 10 }, '[*]'],
  [{ pack_format: 15, supported_formats: [15, 34] }, '[1.20.0,1.21.1]'],
  [{ pack_format: 9, supported_formats: { min_inclusive: 9, max_inclusive: 20 } }, '[1.19,1.19.2],[1.20.2]'],
  [{ pack_format: 34, supported_formats: [34, 999] }, '[1.21,)'],
  [{ min_format: 69, max_format: 69 }, '[1.21.9,1.21.10]'],
  [{ pack_format: 34, supported_formats: null as never }, '[1.21,1.21.1]'],
  [{ min_format: [84, 0], max_format: [84, 0] }, '(1.21.10,)'],
  [{ min_format: [69, 0], max_format: [84, 0] }, '[1.21.9,)'],
])('a resource pack with %j suits %s', (pack, range) => {
  expect(getPackVersionRange(pack)).toBe(range)
})

// A maximum without a minor number includes all its minor versions: 69 admits [69, 1], but [69, 0]
// does not.
test.each<[packFormats: Parameters<typeof isMadeFor>[0], format: [number, number], isFitting: boolean]>([
  [{ pack_format: 9, supported_formats: [9, 20] }, [15, 0], false],
  [{ pack_format: 9, supported_formats: [9, 20] }, [18, 0], true],
  [{ pack_format: 9, supported_formats: { min_inclusive: 9, max_inclusive: 20 } }, [22, 0], false],
  [{ min_format: 65, max_format: 69 }, [69, 1], true],
  [{ min_format: 65, max_format: [69, 0] }, [69, 1], false],
])('whether a pack of %j is made for a game that wants %j: %s', (pack, format, isFitting) => {
  expect(isMadeFor(pack, format)).toBe(isFitting)
})
