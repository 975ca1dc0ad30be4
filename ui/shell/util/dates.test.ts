import { expect, test, vi } from 'vitest'
import { getLocalDateString, TimeUnit, toDurationParts, useDateString } from './dates.ts'

vi.mock('vue-i18n', () => ({ useI18n: () => ({ t: (key: string, { duration }: { duration: number }) => `${key} ${duration}` }) }))

test.each([
  [59_999, '60.00', TimeUnit.Second],
  [60_000, '1.00', TimeUnit.Minute],
  [36 * TimeUnit.Hour, '1.50', TimeUnit.Day],
  [-5000, '-5.00', TimeUnit.Second],
])('%d ms is %s of a unit of %d ms', (milliseconds, text, unit) => {
  expect(toDurationParts(milliseconds)).toEqual([text, milliseconds / unit, unit])
})

test('a date of the last days is told by its age, and one that a wrong clock has made is written out', () => {
  vi.useFakeTimers({ now: 100 * TimeUnit.Day })
  const { getDateString } = useDateString()
  const getText = (age: number) => getDateString(Date.now() - age)
  expect([2 * TimeUnit.Hour, 0, -3 * TimeUnit.Second].map(getText)).toEqual(['ago.hour 2', 'ago.second 0', 'ago.second 0'])
  for (const age of [30 * TimeUnit.Day, -2 * TimeUnit.Hour]) expect(getText(age)).toBe(getLocalDateString(Date.now() - age))
})
