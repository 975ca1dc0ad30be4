import { expect, test } from 'vitest'
import { getTextStyle, parseFormattedText } from './parseFormattedText.ts'

const styles = (text: string) =>
  parseFormattedText(text).extra?.map((run) => [run.text, ...Object.values(getTextStyle(run)).filter((value) => value)])

test.each([
  ['plain', 'plain', undefined],
  ['A§cB§LC§rD', 'A', [['B', '#FF5555'], ['C', '#FF5555', 'bold'], ['D']]],
  ['§m§nX', '', [['X', 'underline']]],
  ['§zX', '', [['X']]],
  ['§§cX', '', [['cX']]],
  ['X§', 'X', [['§']]],
])('"%s" is "%s" and then %j', (text, start, runs) => {
  expect(parseFormattedText(text).text).toBe(start)
  expect(styles(text)).toEqual(runs)
})
