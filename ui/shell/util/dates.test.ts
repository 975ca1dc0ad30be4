import { expect, test } from 'vitest'
import { TimeUnit, toDurationParts } from './dates.ts'

test.each([
  [59_999, '60.00', TimeUnit.Second],
  [60_000, '1.00', TimeUnit.Minute],
  [36 * TimeUnit.Hour, '1.50', TimeUnit.Day],
  [-5000, '-5.00', TimeUnit.Second],
])('%d ms is %s of a unit of %d ms', (milliseconds, text, unit) => {
  expect(toDurationParts(milliseconds)).toEqual([text, milliseconds / unit, unit])
})
