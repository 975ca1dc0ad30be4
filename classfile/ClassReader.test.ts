/*
 * Feeds small class files, built in memory byte by byte, to the reader and checks which visitor
 * calls come out. `record` wraps a visitor in a proxy that writes down each call, and `readCode`
 * uses it for a class with one method, so that a test can compare whole sequences of calls.
 * `FieldCollector` does the same for the values of fields and for unknown attributes. The numbers
 * in the built code are raw opcodes, counts and offsets of the class file format, so the expected
 * calls can be worked out by hand.
 */
import { expect, it } from 'vitest'
import { ClassBuilder, u2, u4 } from '#tests/classfile/ClassBuilder'
import { API_LEVEL_5 } from './apiLevel.ts'
import type { Attribute } from './Attribute.ts'
import { ClassReader } from './ClassReader.ts'
import { ClassVisitor } from './ClassVisitor.ts'
import { EXPAND_ASM_INSNS, EXPAND_FRAMES, SKIP_CODE, SKIP_DEBUG, SKIP_FRAMES } from './constants.ts'
import type { Constant } from './ConstantPool.ts'
import { Label } from './Label.ts'
import { MethodVisitor } from './MethodVisitor.ts'

// Tests of single features. Those in tests/classfile/ compare the reader's results for real classes with those of Java's own tool.

/** Records the calls of a visitor. Labels are named in the order of their first call. */
function record<T extends object>(visitor: T, calls: unknown[][]): T {
  const labels: Label[] = []
  // Two arguments get the same name only if they are the same label object. `Array.from` also
  // turns the holes of a partly filled array into `undefined`, and its copy keeps the contents as
  // they were at the time of the call.
  const name = (value: unknown): unknown => {
    if (Array.isArray(value)) return Array.from(value, name)
    if (!(value instanceof Label)) return value
    if (!labels.includes(value)) labels.push(value)
    return `L${labels.indexOf(value)}`
  }
  return new Proxy(visitor, {
    get(target, key) {
      const member = Reflect.get(target, key)
      if (typeof member !== 'function') return member
      return (...args: unknown[]) => {
        // The arguments are named before the real call runs, so labels are numbered by first
        // appearance. `visitJumpInsn` is recorded as `JumpInsn`.
        calls.push([String(key).replace('visit', ''), ...args.map(name)])
        // The method runs on the visitor itself and not on the proxy, so calls that it makes on
        // itself are not recorded.
        return member.apply(target, args)
      }
    },
  })
}

/** Records the calls for the code of a class's only method. */
function readCode(builder: ClassBuilder, flags = 0): unknown[][] {
  const calls: unknown[][] = []
  class Visitor extends ClassVisitor {
    override visitMethod = () => record(new MethodVisitor(API_LEVEL_5), calls)
  }
  new ClassReader(builder.build()).accept(new Visitor(API_LEVEL_5), [], flags)
  // These calls do not depend on the instructions, so the tests leave them out of their
  // expectations.
  return calls.filter(([name]) => name !== 'Code' && name !== 'End' && name !== 'Maxs')
}

class FieldCollector extends ClassVisitor {
  readonly fields: [access: number, name: string, value: Constant][] = []
  readonly attributes: Attribute[] = []

  constructor() {
    super(API_LEVEL_5)
  }

  override visitField(access: number, name: string, _desc: string, _signature: string | undefined, value: Constant) {
    this.fields.push([access, name, value])
    // Without a visitor the reader skips the annotations and unknown attributes of the field, so
    // `attributes` holds those of the class alone.
    return undefined
  }

  override visitAttribute(attribute: Attribute) {
    this.attributes.push(attribute)
  }
}

it('gives fields their constants, and flags that older compilers write as attributes', () => {
  const builder = new ClassBuilder()
  // Each field gets the descriptor `I`, whatever its constant is. The reader takes the value from
  // the constant's entry in the pool and does not look at the descriptor.
  const add = (access: number, name: string, constant: number, ...others: number[][]) => {
    builder.fields.push(builder.member(access, name, 'I', builder.attribute('ConstantValue', ...u2(constant)), ...others))
  }
  // Index 0 refers to no constant, so the value has to be `undefined`.
  add(0, 'none', 0)
  // `Synthetic` adds two flags and `Deprecated` one, so three bits join the 2 given here.
  add(2, 'hidden', builder.constant(3, ...u4(-7)), builder.attribute('Synthetic'), builder.attribute('Deprecated'))
  // A long of two words. The low one has its top bit set and must count as positive: the result is
  // 2 ** 31, not -(2 ** 31).
  add(0, 'large', builder.constant(5, ...u4(0), ...u4(0x80000000)))
  // Tag 17 is a constant that is computed at run time, so there is no value to report.
  add(0, 'computed', builder.constant(17, ...u2(0), ...u2(1)))
  // Java's modified UTF-8: a zero in two bytes, an "é", a character of two surrogates, and an incomplete character.
  add(0, 'text', builder.constant(8, ...u2(builder.text([0xc0, 0x80, 0xc3, 0xa9, 0xed, 0xa0, 0xbd, 0xed, 0xb8, 0x80, 0xe1, 0x80]))))

  const visitor = new FieldCollector()
  new ClassReader(builder.build()).accept(visitor)
  expect(visitor.fields).toEqual([
    [0, 'none', undefined],
    [2 | 0x1000 | 0x40000 | 0x20000, 'hidden', -7],
    [0, 'large', 2n ** 31n],
    [0, 'computed', undefined],
    [0, 'text', '\0é😀'],
  ])
})

it('hands on attributes that it does not know, the last one first', () => {
  const builder = new ClassBuilder()
  builder.attributes.push(builder.attribute('First', 1, 2, 3), builder.attribute('Second'))
  const visitor = new FieldCollector()
  // No attributes are passed to `accept`, so both are read by the plain `Attribute`, which copies
  // their bytes.
  new ClassReader(builder.build()).accept(visitor)
  expect(visitor.attributes.map(({ type, value }) => [type, ...value])).toEqual([['Second'], ['First', 1, 2, 3]])
})

it('reads a class in the middle of other bytes, again and again', () => {
  // The second argument is the offset at which the class starts, after the five bytes of padding.
  const reader = new ClassReader(Buffer.concat([Buffer.alloc(5), new ClassBuilder().build(), Buffer.alloc(5)]), 5)
  expect([reader.getClassName(), reader.getSuperName(), reader.getInterfaces(), reader.getAccess()]).toEqual(['a/B', '', [], 1])
  // Each call of `accept` makes its own buffer and context, so the second pass must give the same
  // calls as the first.
  for (let pass = 0; pass < 2; pass++) {
    const calls: unknown[][] = []
    reader.accept(record(new ClassVisitor(API_LEVEL_5), calls))
    expect(calls).toEqual([['', 52, 1, 'a/B', undefined, '', []], ['End']])
  }
})

it('tells what stands before a damaged field, then fails', () => {
  const builder = new ClassBuilder()
  builder.fields.push(builder.member(0, 'good', 'I'), builder.member(0, '', 'I'))
  const visitor = new FieldCollector()
  // The name is checked after the field's attributes and just before its visit, so `good` has been
  // delivered by then.
  expect(() => new ClassReader(builder.build()).accept(visitor)).toThrow('nullptr')
  expect(visitor.fields).toEqual([[0, 'good', undefined]])
})

it('reports jumps that are too far for two bytes as ordinary ones, or as they are', () => {
  const GOTO_W = 200
  const FAR_IFEQ = 202
  const builder = new ClassBuilder()
  // The wide goto at offset 0 jumps by 5 to the far jump, which jumps by 3 to the return
  // instruction at offset 8.
  builder.method('jump', '()V', [GOTO_W, ...u4(5), FAR_IFEQ, ...u2(3), 177])
  expect(readCode(builder)).toEqual([
    ['JumpInsn', 167, 'L0'],
    ['Label', 'L0'],
    // The opposite condition jumps over the wide jump.
    ['JumpInsn', 154, 'L1'],
    ['JumpInsn', GOTO_W, 'L2'],
    ['Label', 'L1'],
    ['Label', 'L2'],
    ['Insn', 177],
  ])
  // With this flag the code starts with a whole frame, whose 8 is the method's number of local
  // variables, and the wide goto keeps its opcode.
  expect(readCode(builder, EXPAND_ASM_INSNS).slice(0, 2)).toEqual([
    ['Frame', -1, 8, undefined, 0, undefined],
    ['JumpInsn', GOTO_W, 'L0'],
  ])
})

it('reports stack maps as changes or as a whole, and leaves out what is not wanted', () => {
  const NOP = 0
  const builder = new ClassBuilder()
  // Two frames. 253 adds two locals of the types 1 and 2 at offset 1. 250 removes one local, and
  // its distance of 0 means the offset right after, which is 2.
  const frames = builder.attribute('StackMapTable', ...u2(2), 253, ...u2(1), 1, 2, 250, ...u2(0))
  // Both lines, 10 and 11, belong to the same offset 1.
  const lines = builder.attribute('LineNumberTable', ...u2(2), ...u2(1), ...u2(10), ...u2(1), ...u2(11))
  builder.method('<init>', '(J[I)V', [NOP, NOP, NOP], frames, lines)
  // The array of locals can be longer than the frame, so it is cut to the reported count.
  const framesOf = (flags: number) =>
    readCode(builder, flags)
      .filter(([name]) => name === 'Frame')
      .map(([, type, count, locals]) => [type, count, (locals as unknown[]).slice(0, count as number)])
  expect(framesOf(0)).toEqual([
    [1, 2, [1, 2]],
    [2, 1, [1]],
  ])
  // A whole frame also lists what the method starts with: the object under construction (6), the
  // long (4) and the array. That makes 3 + 2 locals, then one fewer.
  expect(framesOf(EXPAND_FRAMES)).toEqual([
    [-1, 5, [6, 4, '[I', 1, 2]],
    [-1, 4, [6, 4, '[I', 1]],
  ])
  expect(readCode(builder, SKIP_FRAMES).filter(([name]) => name !== 'Insn')).toEqual([
    ['Label', 'L0'],
    ['LineNumber', 10, 'L0'],
    ['LineNumber', 11, 'L0'],
  ])
  // Without the line table nothing asks for a label, so only the three instructions are left.
  expect(readCode(builder, SKIP_FRAMES | SKIP_DEBUG).map(([name]) => name)).toEqual(['Insn', 'Insn', 'Insn'])
  expect(readCode(builder, SKIP_CODE)).toEqual([])
})

it('refuses damage that would take endless time or memory', () => {
  const TABLESWITCH = 170
  const hugeSwitch = new ClassBuilder()
  // The table would have 0x7fffffff targets, more than 8 GB, so the size must be checked before
  // the first target is read.
  hugeSwitch.method('a', '()V', [TABLESWITCH, 0, 0, 0, ...u4(0), ...u4(0), ...u4(0x7ffffffe)])
  expect(() => readCode(hugeSwitch)).toThrow('a switch is larger than its method')

  const deep = new ClassBuilder()
  // Each level is an array with one element, which is again an array. The counts before it in the
  // attribute lead to a single annotation with a single value.
  const nested = Array.from({ length: 1000 }, () => ['['.charCodeAt(0), ...u2(1)]).flat()
  deep.attributes.push(deep.attribute('RuntimeVisibleAnnotations', ...u2(1), ...u2(1), ...u2(1), ...u2(1), ...nested))
  // `readCode` gives the class visitor no method for annotations, so this also shows that the
  // limit holds for values that are merely skipped.
  expect(() => readCode(deep)).toThrow('nested without end')
})
