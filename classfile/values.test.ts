/*
 * Checks the small value classes and bit conversions of the class file reader, mostly by building
 * a value and reading its parts or text back.
 */
import { expect, it } from 'vitest'
import { intBitsToFloat, longBitsToDouble } from './floatBits.ts'
import { Handle } from './Handle.ts'
import { Label } from './Label.ts'
import { TypePath } from './TypePath.ts'
import { TypeReference } from './TypeReference.ts'

it('writes handles, and takes those of interface calls for interface members', () => {
  expect(String(new Handle(6, 'a/B', 'm', '()V'))).toBe('a/B.m()V (6)')
  expect(String(new Handle(9, 'a/B', 'm', '()V'))).toBe('a/B.m()V (9 itf)')
  // An explicit false overrides the interface flag that kind 9 otherwise brings, and equality
  // takes the flag into account.
  expect(new Handle(9, 'a/B', 'm', '()V').equals(new Handle(9, 'a/B', 'm', '()V', false))).toBe(false)
})

it('reads and writes the paths of type annotations', () => {
  // The path starts at offset 1, so the 9 is not part of it. The 2 counts the steps, which follow
  // as pairs of kind and argument.
  const path = new TypePath(Uint8Array.of(9, 2, 0, 0, 3, 1), 1)
  expect([path.length, path.getStep(0), path.getStep(1), path.getStepArgument(1), String(path)]).toEqual([2, 0, 3, 1, '[1;'])
  expect([...TypePath.fromString('[1;')!.buf]).toEqual([2, 0, 0, 3, 1])
  // Parsing skips the x and the semicolon; toString writes its own semicolon after the type
  // argument 12.
  expect(String(TypePath.fromString('x12.*;'))).toBe('12;.*')
  expect(TypePath.fromString('')).toBeUndefined()
})

it('packs and unpacks what type annotations stand at', () => {
  const bound = TypeReference.newTypeParameterBoundReference(TypeReference.CLASS_TYPE_PARAMETER_BOUND, 1, 2)
  expect([bound.getSort(), bound.getTypeParameterIndex(), bound.getTypeParameterBoundIndex()]).toEqual([0x11, 1, 2])
  expect(TypeReference.newSuperTypeReference(-1).getSuperTypeIndex()).toBe(65535)
  // 300 does not fit in one byte, so this needs both middle bytes.
  expect(TypeReference.newTryCatchReference(300).getTryCatchBlockIndex()).toBe(300)
})

it('takes bits for numbers', () => {
  expect(longBitsToDouble(0xc004000000000000n)).toBe(-2.5)
  expect(longBitsToDouble(0x7ff8000000000001n)).toBeNaN()
  // These bits exceed the signed 32-bit range; setInt32 wraps them and keeps the pattern.
  expect(intBitsToFloat(0xbf800000)).toBe(-1)
})

it('has no offsets for labels', () => {
  expect(() => new Label().getOffset()).toThrow('Label offset position has not been resolved yet')
})
