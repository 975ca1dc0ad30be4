import { expect, test } from 'vitest'
import { decode, encode } from './copying.ts'

const shared = { name: 'one' }
const circle: Record<string, unknown> = {}
circle.self = circle

test.each([
  ['plain records', { list: [1, 'two', true, null, { deep: [{}] }], text: '=[]' }],
  ['keys without a value', { absent: undefined, list: [{ a: undefined, b: 1 }, { c: { d: undefined } }] }],
  ['lists with gaps', { list: [undefined, 1], nothing: [NaN, -0, Infinity] }],
  ['what JSON does not know', { date: new Date(5), map: new Map([['a', undefined]]), bytes: new Uint8Array([1, 2]), big: 5n }],
  ['a single value', 'text'],
  ['nothing', undefined],
])('%s arrive as they were', (_name, value) => {
  expect(decode(encode(value))).toStrictEqual(value)
})

test('what stands in two places is still one thing, and a name from outside changes no prototype', () => {
  const [first, second] = decode(encode([shared, shared]))
  expect(first).toBe(second)
  const copy = decode(encode(circle))
  expect(copy.self).toBe(copy)
  const trap = decode(encode(JSON.parse('{"__proto__": {"isAdmin": true}, "a": 1}')))
  expect([Object.keys(trap), trap.isAdmin]).toEqual([['a'], undefined])
  expect(() => decode('=[{}, [["__proto__", "toString"]]]')).toThrow('__proto__')
})
