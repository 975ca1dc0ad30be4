import { expect, test } from 'vitest'
import { getPackVersionRange } from './packFormats.ts'

test.each([
  [undefined, '[1.11, 1.13)'],
  [{ pack_format: 4 }, '[1.13,1.14.4]'],
  [{ pack_format: 4, format: 5 }, '[1.15, 1.16.1]'],
  [{ pack_format: 10 }, '[*]'],
])('a resource pack with %j suits %s', (pack, range) => {
  expect(getPackVersionRange(pack && { description: '', ...pack })).toBe(range)
})
