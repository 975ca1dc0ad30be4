import { expect, test } from 'vitest'
import { getFileSize } from './getFileSize.ts'

test.each([
  [0, 'B', '0.00KB'],
  [-1536, 'B', '1.50KB'],
  [1024 ** 2, 'B', '1024.00KB'],
  [1024 ** 2 + 1, 'B', '1.00MB'],
  [5 * 1024 ** 4, 'B', '5120.00GB'],
  [1_234_567, '', '1.18M'],
])('%d in "%s" is %s', (amount, unit, text) => {
  expect(getFileSize(amount, unit)).toBe(text)
})
