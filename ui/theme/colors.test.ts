/*
 * Checks colour mixing, the choice of text colour and comparison.
 */
import { expect, test } from 'vitest'
import { isDark, isSameColor, layOver } from './colors.ts'

// 80 is 128/255, about half: blue becomes 255 × 0.502 + 16 × 0.498 ≈ 136, or 88 in hex.
test('a translucent colour mixes with its ground', () => {
  expect(['#ffffff', '#FFFFFFFF', '#ffffff00', '#ffffff80'].map((color) => layOver('#000010', color))).toEqual(['#ffffff', '#ffffff', '#000010', '#808088'])
})

test('white is read on dark colours', () => {
  expect(['#000000', '#101010', '#2e7d32', '#ffff66', '#ffffff'].map(isDark)).toEqual([true, true, true, false, false])
})

test('a colour without alpha is opaque', () => {
  expect([isSameColor('#ffffff', '#FFFFFFFF'), isSameColor('#ffffff', '#ffffff80')]).toEqual([true, false])
})
