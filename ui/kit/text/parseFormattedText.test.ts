import { expect, test } from 'vitest'
import { getTextStyle, parseFormattedText, readTextComponent, type TextComponent } from './parseFormattedText.ts'

const styles = (text: string) => parseFormattedText(text).extra?.map((run) => [run.text, ...Object.values(getTextStyle(run)).filter((value) => value)])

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

const join = ({ text, extra = [] }: TextComponent): string => text + extra.map(join).join('')
const count = ({ extra = [] }: TextComponent): number => extra.reduce((sum, run) => sum + count(run), 1)

test('a text in parts is shown whatever the parts are, as far as anybody could read it', () => {
  expect(join(readTextComponent(['A', { text: 'B', extra: ['§cC', null, 4, { text: { a: 1 } }] }]))).toBe('ABC4')
  // A number is not a list of parts. Vue's `v-for` would repeat a part that often.
  expect(readTextComponent({ text: 'A', extra: 1e9 })).toEqual({ text: 'A', extra: [] })
  const nest = (depth: number) => Array.from({ length: depth }).reduce<object>((inner) => ({ text: 'A', extra: [inner, inner] }), {})
  for (const endless of [nest(200), { extra: new Array(1e6).fill('§ax§bx') }, ['§ax'.repeat(1e5)]]) {
    expect(count(readTextComponent(endless))).toBeLessThan(3000)
  }
})
