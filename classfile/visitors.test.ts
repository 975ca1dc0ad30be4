/*
 * Checks what the three visitor classes have in common: they accept two API levels, pass calls on
 * to the next visitor, and refuse newer calls on level 4. The last test covers visitMethodInsn,
 * whose arguments differ between the levels.
 */
import { expect, it, vi } from 'vitest'
import { AnnotationVisitor } from './AnnotationVisitor.ts'
import { API_LEVEL_4, API_LEVEL_5 } from './apiLevel.ts'
import { ClassVisitor } from './ClassVisitor.ts'
import { MethodVisitor } from './MethodVisitor.ts'

const INVOKEVIRTUAL = 182
const INVOKESTATIC = 184
const INVOKEINTERFACE = 185

it.each([AnnotationVisitor, ClassVisitor, MethodVisitor])('%o knows two levels, and hands all calls on', (Visitor) => {
  expect(() => new Visitor(0)).toThrow()
  const last = new Visitor(API_LEVEL_5) as any
  const first = new Visitor(API_LEVEL_5, last) as any
  const names = Object.getOwnPropertyNames(Visitor.prototype).filter((name) => name !== 'constructor')
  for (const name of names) {
    // A method's length leaves out rest parameters and those from the first default on. Where it
    // is 0, five arguments are passed.
    const args = [INVOKEVIRTUAL, 2, 3, 4, true, 6, 7].slice(0, Visitor.prototype[name as 'visitEnd'].length || 5)
    // Runs before the spy exists, so the call goes through both real visitors and must also work
    // at the end of the chain.
    expect(first[name](...args)).toBeUndefined()
    const spy = vi.spyOn(last, name).mockReturnValue('result')
    first[name](...args)
    // Compares just the arguments that both sides have, as a method may pass on more or fewer than
    // it was given here.
    expect(spy.mock.calls[0].slice(0, args.length)).toEqual(args.slice(0, spy.mock.calls[0].length))
  }
})

it('refuses on the fourth level what came with the fifth', () => {
  const visitor = new MethodVisitor(API_LEVEL_4)
  expect(() => visitor.visitParameter('a', 0)).toThrow()
  expect(() => visitor.visitInsnAnnotation(0, undefined, '', true)).toThrow()
  expect(() => new ClassVisitor(API_LEVEL_4).visitTypeAnnotation(0, undefined, '', true)).toThrow()
})

it('gives an override of method calls the form of its level', () => {
  const calls: unknown[][] = []
  class Calls extends MethodVisitor {
    /**
     * The rest parameter records how many arguments arrive: five on level 5, four on level 4.
     */
    override visitMethodInsn(...args: unknown[]) {
      calls.push(args)
    }
  }
  const fifth = new Calls(API_LEVEL_5)
  fifth.visitMethodInsn(INVOKEINTERFACE, 'a', 'b', '()V')
  fifth.visitMethodInsn(INVOKEVIRTUAL, 'a', 'b', '()V')
  fifth.visitMethodInsn(INVOKESTATIC, 'a', 'b', '()V', true)
  // Crosses from level 5 to level 4: the flag is dropped, since INVOKEINTERFACE already implies
  // it.
  new MethodVisitor(API_LEVEL_5, new Calls(API_LEVEL_4)).visitMethodInsn(INVOKEINTERFACE, 'a', 'b', '()V', true)
  expect(calls).toEqual([
    [INVOKEINTERFACE, 'a', 'b', '()V', true],
    [INVOKEVIRTUAL, 'a', 'b', '()V', false],
    [INVOKESTATIC, 'a', 'b', '()V', true],
    [INVOKEINTERFACE, 'a', 'b', '()V'],
  ])
  const message = 'INVOKESPECIAL/STATIC on interfaces require ASM 5'
  // With INVOKESTATIC the opcode does not imply an interface, and the four arguments of level 4
  // cannot say so. The call must throw, with or without an override.
  expect(() => new Calls(API_LEVEL_4).visitMethodInsn(INVOKESTATIC, 'a', 'b', '()V', true)).toThrow(message)
  expect(() => new MethodVisitor(API_LEVEL_4).visitMethodInsn(INVOKESTATIC, 'a', 'b', '()V', true)).toThrow(message)
})
