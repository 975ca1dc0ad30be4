/*
 * Checks how types are cut out of descriptors: the kind and name at a position, the arguments of a
 * method, and equality across different texts.
 */
import { expect, it } from 'vitest'
import { Type } from './Type.ts'

it.each([
  ['I', 0, Type.INT, ''],
  ['Ljava/lang/String;', 0, Type.OBJECT, 'java/lang/String'],
  ['[[I', 0, Type.ARRAY, '[[I'],
  ['(I[Ljava/lang/Object;J)V', 2, Type.ARRAY, '[Ljava/lang/Object;'],
  ['(ILjava/lang/String;)V', 0, Type.METHOD, '(ILjava/lang/String;)V'],
])('finds the type in %s at %i', (descriptor, position, sort, internalName) => {
  expect(Type.getType(descriptor, position)).toMatchObject({ sort, internalName })
})

it('lists the arguments of a method', () => {
  const types = Type.getArgumentTypes('(I[JLjava/lang/String;[[Ljava/lang/Object;D)V')
  // Checks identity, since primitives are shared constants.
  expect(types[0]).toBe(Type.INT_TYPE)
  expect(types.map((type) => type.internalName)).toEqual(['', '[J', 'java/lang/String', '[[Ljava/lang/Object;', ''])
  expect(Type.getArgumentTypes('()V')).toEqual([])
  // '(X)V' fails despite its ')': the unknown X counts as a method type that runs to the end of
  // the text, so the loop steps over the ')'.
  for (const damaged of ['(I', '(Ljava', '([', '(X)V']) expect(() => Type.getArgumentTypes(damaged)).toThrow('cut off')
})

it('compares types, whatever text they were found in', () => {
  expect(Type.getType('(Ljava/lang/String;)V', 1).equals(Type.getObjectType('java/lang/String'))).toBe(true)
  expect(Type.getType('[I').equals(Type.getObjectType('[I'))).toBe(true)
  expect(Type.INT_TYPE.equals(Type.getObjectType(''))).toBe(false)
})
