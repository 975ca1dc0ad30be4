/*
 * Turns a class file into lines of text by letting ClassReader call a tree of visitors.
 * ClassDescriber passes its `lines` array on to a MethodDescriber for each field and method, while
 * AnnotationDescriber returns its finished text through a callback. Headings, instructions,
 * handlers and frames keep the order in which they are visited; attributes are collected apart and
 * sorted, so their order in the file does not matter. The constants that are values come last,
 * read straight from the constant pool.
 */
import { AnnotationVisitor } from '#classfile/AnnotationVisitor'
import { API_LEVEL_5 } from '#classfile/apiLevel'
import { ClassReader } from '#classfile/ClassReader'
import { ClassVisitor } from '#classfile/ClassVisitor'
import type { Constant } from '#classfile/ConstantPool'
import type { FrameElement } from '#classfile/Context'
import type { FieldVisitor } from '#classfile/FieldVisitor'
import { Handle } from '#classfile/Handle'
import type { Label } from '#classfile/Label'
import { MethodVisitor } from '#classfile/MethodVisitor'
import { Type } from '#classfile/Type'
import { TypePath } from '#classfile/TypePath'
import { TypeReference } from '#classfile/TypeReference'
import { OPCODES, PRIMITIVE_ARRAYS, quote } from './texts.ts'

/** Describes a class as the launcher's class reader sees it, in the same format as `describeWithJavap`. */
export function describeClass(bytes: Uint8Array): string[] {
  const reader = new ClassReader(bytes)
  const describer = new ClassDescriber()
  reader.accept(describer)

  const buffer = new Uint16Array(reader.getMaxStringLength())
  const constants: string[] = []
  // Index 0 of a constant pool is never used. Long and Double take up two indexes, so not every
  // index has an item; the check of the offset passes over those without one. An item's tag is the
  // byte just before its offset.
  for (let index = 1; index < reader.getItemCount(); index++) {
    const offset = reader.getItem(index)
    if (offset > 0 && CONSTANT_TAGS.includes(reader.readByte(offset - 1))) {
      constants.push(`#${index} ${showConstant(reader.readConst(index, buffer))}`)
    }
  }
  return [...describer.lines, ...constants]
}

/** Tags of constants in a class file that are values: Integer, Float, Long, Double, Class, String, MethodHandle, MethodType and Dynamic. */
const CONSTANT_TAGS = [3, 4, 5, 6, 7, 8, 15, 16, 17]

/** Java's one-letter codes for the primitive types, by the number that the class reader gives each type. */
const PRIMITIVES = 'VZCBSIFJD'

/**
 * The suffix `n` keeps a long 5 apart from an int 5, and -0 needs its own case because a template
 * string would write it as 0. What is left at the end is a Type: without an internal name it is
 * shown by its letter, so sort 5 gives `I`.
 */
function showConstant(constant: Constant): string {
  if (constant === undefined) return 'computed'
  if (typeof constant === 'string') return quote(constant)
  if (typeof constant === 'bigint') return `${constant}n`
  if (typeof constant === 'number') return Object.is(constant, -0) ? '-0' : `${constant}`
  if (constant instanceof Handle) return `handle ${constant}`
  return `${constant.sort === Type.METHOD ? 'type' : 'class'} ${constant.internalName || PRIMITIVES[constant.sort]}`
}

class ClassDescriber extends ClassVisitor {
  readonly lines: string[] = []
  readonly #attributes: string[] = []

  constructor() {
    super(API_LEVEL_5)
  }

  override visit(version: number, access: number, name: string, signature: string | undefined, superName: string, interfaces: string[]) {
    this.lines.push(`class ${name} extends ${superName} with ${interfaces.length} interfaces`)
    // The low 16 bits hold the major version and the high ones the minor version: 0x0003002D gives
    // 45.
    this.lines.push(`version ${version & 0xffff}, flags ${access}`)
    if (signature) this.#attributes.push(`signature ${signature}`)
  }

  override visitSource(source: string | undefined) {
    if (source !== undefined) this.#attributes.push(`source ${source}`)
  }

  override visitOuterClass(owner: string, name = '', desc = '') {
    this.#attributes.push(`inside ${owner}.${name}${desc}`)
  }

  override visitInnerClass(name: string, outerName: string, innerName: string) {
    this.#attributes.push(`inner class ${innerName} = ${name} of ${outerName}`)
  }

  override visitAnnotation(desc: string, visible: boolean) {
    return describeAnnotation(desc, (text) => this.#attributes.push(`${visible}: ${text}`))
  }

  override visitTypeAnnotation(typeRef: number, typePath: TypePath | undefined, desc: string, visible: boolean) {
    return describeAnnotation(desc, (text) => this.#attributes.push(`${visible}: ${text} at ${showTarget(typeRef, typePath)}`))
  }

  override visitField(access: number, name: string, desc: string, signature: string | undefined, value: Constant): FieldVisitor {
    // The comparison with undefined matters: a constant of 0 or an empty string is still written.
    this.lines.push(`field ${name} ${desc}, flags ${access}${value === undefined ? '' : ` = ${showConstant(value)}`}`)
    // Visitors of fields and methods get annotations in the same way.
    return new MethodDescriber(this.lines, signature)
  }

  override visitMethod(access: number, name: string, desc: string, signature: string | undefined, exceptions: string[] = []) {
    this.lines.push(`method ${name}${desc}, flags ${access}`)
    // The method adds its own lines to the shared array in its `visitEnd`, so they stand below
    // this heading as long as that runs before the next member is visited.
    return new MethodDescriber(this.lines, signature, exceptions)
  }

  override visitEnd() {
    this.lines.push(...this.#attributes.sort())
  }
}

/**
 * Gathers the text of one field or method in three lists and writes nothing to the shared `lines`
 * before `visitEnd`. Positions are numbers of instructions, counted from 0, rather than byte
 * offsets.
 */
class MethodDescriber extends MethodVisitor {
  readonly #attributes: string[] = []
  /**
   * Holds exception handlers and stack frames together, in the order visited. They are functions
   * for the same reason as those in `#code`.
   */
  readonly #handlers: (() => string)[] = []
  /** Functions that describe the method's instructions. They are called at the end, as jumps may lead to labels further down. */
  readonly #code: (() => string)[] = []
  /**
   * Maps each label to the number of the instruction that follows it.
   */
  readonly #places = new Map<Label, number>()
  #instructions = 0

  constructor(
    readonly lines: string[],
    signature: string | undefined,
    exceptions: string[] = [],
  ) {
    super(API_LEVEL_5)
    if (signature) this.#attributes.push(`signature ${signature}`)
    if (exceptions.length > 0) this.#attributes.push(`throws ${exceptions.join(', ').replaceAll('/', '.')}`)
  }

  override visitParameter(name: string) {
    this.#attributes.push(`parameter ${name || '<no name>'}`)
  }

  override visitAnnotationDefault() {
    // A default value has no name of its own, hence the unnamed describer.
    return new AnnotationDescriber(false, (text) => this.#attributes.push(`default ${text}`))
  }

  override visitAnnotation(desc: string, visible: boolean) {
    return describeAnnotation(desc, (text) => this.#attributes.push(`${visible}: ${text}`))
  }

  override visitTypeAnnotation(typeRef: number, typePath: TypePath | undefined, desc: string, visible: boolean) {
    return describeAnnotation(desc, (text) => this.#attributes.push(`${visible}: ${text} at ${showTarget(typeRef, typePath)}`))
  }

  override visitParameterAnnotation(parameter: number, desc: string, visible: boolean) {
    // Returning no visitor leaves this marker out of the description.
    if (desc === 'Ljava/lang/Synthetic;') return undefined
    return describeAnnotation(desc, (text) => this.#attributes.push(`${visible}: ${text} at a parameter`))
  }

  override visitInsnAnnotation(typeRef: number, typePath: TypePath | undefined, desc: string, visible: boolean) {
    // The annotation belongs to the instruction visited last, and the counter is already one past
    // it: after instruction 2 it stands at 3.
    const target = showTarget(typeRef, typePath, [this.#instructions - 1])
    return describeAnnotation(desc, (text) => this.#attributes.push(`${visible}: ${text} at ${target}`))
  }

  override visitTryCatchAnnotation(typeRef: number, typePath: TypePath | undefined, desc: string, visible: boolean) {
    return describeAnnotation(desc, (text) => this.#attributes.push(`${visible}: ${text} at ${showTarget(typeRef, typePath)}`))
  }

  override visitLocalVariableAnnotation(
    typeRef: number,
    typePath: TypePath | undefined,
    start: Label[],
    end: Label[],
    index: number[],
    desc: string,
    visible: boolean,
  ) {
    // The three arrays run in parallel, one entry for each range. Variable 1, in use from
    // instruction 0 to 5, gives 0, 5, 1. The places are looked up at once, so the labels must have
    // been visited before.
    const ranges = start.flatMap((label, range) => [this.#places.get(label), this.#places.get(end[range]), index[range]])
    const target = showTarget(typeRef, typePath, ranges)
    return describeAnnotation(desc, (text) => this.#attributes.push(`${visible}: ${text} at ${target}`))
  }

  override visitTryCatchBlock(start: Label, end: Label, handler: Label, type: string) {
    this.#handlers.push(() => `catch ${type || 'any'} ${this.#at(start)} to ${this.#at(end)}: ${this.#at(handler)}`)
  }

  override visitLabel(label: Label) {
    // The counter is the number of the next instruction, which is the one that the label marks.
    this.#places.set(label, this.#instructions)
  }

  override visitLineNumber(line: number) {
    const place = this.#instructions
    this.#attributes.push(`line ${line} at ${place}`)
  }

  override visitLocalVariable(name: string, desc: string, signature: string | undefined, start: Label, end: Label, index: number) {
    // Unlike handlers, variables are put into text at once, which relies on both labels having
    // been visited.
    this.#attributes.push(`variable ${index} ${name} ${desc} ${signature ?? ''} ${this.#at(start)} to ${this.#at(end)}`)
  }

  override visitFrame(type: number, nLocal: number, local: FrameElement[] = [], nStack = 0, stack: FrameElement[] = []) {
    const place = this.#instructions
    // Only full (0) and append (1) frames list locals; for chop (2), `nLocal` is the number of
    // locals removed. The arrays can be longer than the counts say, and `slice` also keeps a copy
    // for the function that runs later.
    const locals = type < 2 ? local.slice(0, nLocal) : []
    const values = stack.slice(0, nStack)
    // An object is the label of the `new` instruction whose result is not initialized yet. It is
    // resolved only when the frame is finally shown.
    const show = (element: FrameElement) => (typeof element === 'object' ? `uninitialized ${this.#at(element)}` : `${element}`)
    // Types 3 and 4 are both called "same": 4 has one value on the stack, which the second list
    // shows.
    const kind = ['full', 'append', `chop ${nLocal}`, 'same', 'same'][type]
    this.#handlers.push(() => `frame at ${place}: ${kind} [${locals.map(show)}] [${values.map(show)}]`)
  }

  override visitInsn(opcode: number) {
    this.#instruction(opcode)
  }

  override visitIntInsn(opcode: number, operand: number) {
    // The operand of `newarray` is a type code that starts at 4, so 10, for int, becomes index 6.
    this.#instruction(opcode, OPCODES[opcode] === 'newarray' ? PRIMITIVE_ARRAYS[operand - 4] : operand)
  }

  override visitVarInsn(opcode: number, variable: number) {
    this.#instruction(opcode, variable)
  }

  override visitTypeInsn(opcode: number, type: string) {
    this.#instruction(opcode, type)
  }

  override visitFieldInsn(opcode: number, owner: string, name: string, desc: string) {
    this.#instruction(opcode, `${owner}.${name}${desc}`)
  }

  override visitMethodInsn(opcode: number, owner: string, name: string, desc: string, itf: boolean) {
    this.#instruction(opcode, `${owner}.${name}${desc}${itf ? ' itf' : ''}`)
  }

  override visitInvokeDynamicInsn(name: string, desc: string, bsm: Handle, bsmArgs: Constant[]) {
    // Where a visit method gets no opcode, as here, the opcode is written out as a number.
    this.#instruction(186, `${name}${desc}`, showConstant(bsm), ...bsmArgs.map(showConstant))
  }

  override visitJumpInsn(opcode: number, label: Label) {
    this.#instruction(opcode, label)
  }

  override visitLdcInsn(cst: Constant) {
    // The wide forms of `ldc` arrive here too and are all shown as 18, so the text does not tell
    // them apart.
    this.#instruction(18, showConstant(cst))
  }

  override visitIincInsn(variable: number, increment: number) {
    this.#instruction(132, variable, increment)
  }

  override visitTableSwitchInsn(min: number, _max: number, dflt: Label, labels: Label[]) {
    // The keys are consecutive, so they follow from `min`: with `min` 3, two labels get the keys 3
    // and 4. The highest key is not needed.
    this.#instruction(170, ...labels.flatMap((label, index) => [min + index, label]), 'default', dflt)
  }

  override visitLookupSwitchInsn(dflt: Label, keys: number[], labels: Label[]) {
    this.#instruction(171, ...labels.flatMap((label, index) => [keys[index], label]), 'default', dflt)
  }

  override visitMultiANewArrayInsn(desc: string, dims: number) {
    this.#instruction(197, desc, dims)
  }

  override visitMaxs(maxStack: number, maxLocals: number) {
    this.#attributes.push(`stack ${maxStack}, locals ${maxLocals}`)
  }

  override visitEnd() {
    // By now the labels have been visited, so jumps forward can be resolved as well.
    const code = this.#code.map((show) => show())
    this.lines.push(...code, ...this.#handlers.map((show) => show()), ...this.#attributes.sort())
  }

  #instruction(opcode: number, ...operands: (string | number | Label)[]) {
    // The number is fixed before the function is stored. Reading the counter inside it would give
    // every instruction the final count.
    const place = this.#instructions++
    const show = (operand: string | number | Label) => (typeof operand === 'object' ? this.#at(operand) : operand)
    this.#code.push(() => [`${place}:`, OPCODES[opcode], ...operands.map(show)].join(' '))
  }

  /** Describes a label by the number of the instruction that it marks. */
  #at(label: Label) {
    return `@${this.#places.get(label)}`
  }
}

function describeAnnotation(desc: string, done: (text: string) => void) {
  // The callback wraps the values in the annotation's type, so whoever passed `done` gets the
  // finished text.
  return new AnnotationDescriber(true, (text) => done(`${desc}(${text})`))
}

/**
 * Collects the values of an annotation, an array or a default value in the order visited, and
 * hands them over once, in `visitEnd`. Nested annotations and arrays add their text to the parent
 * when they end, so they must end before the parent does.
 */
class AnnotationDescriber extends AnnotationVisitor {
  readonly #values: string[] = []

  constructor(
    readonly isNamed: boolean,
    readonly done: (text: string) => void,
  ) {
    super(API_LEVEL_5)
  }

  override visit(name: string, value: any) {
    // Booleans are handled here because `showConstant` has no case for them and would treat them
    // as a Type.
    const show = (element: any) => (typeof element === 'boolean' ? `${element}` : showConstant(element))
    this.#add(name, Array.isArray(value) ? `[${value.map(show)}]` : show(value))
  }

  override visitEnum(name: string, desc: string, value: string) {
    this.#add(name, `${desc}.${value}`)
  }

  override visitAnnotation(name: string, desc: string) {
    return describeAnnotation(desc, (text) => this.#add(name, text))
  }

  override visitArray(name: string) {
    // Elements of an array have no names, so they are joined without them and then added under the
    // array's name.
    return new AnnotationDescriber(false, (text) => this.#add(name, `[${text}]`))
  }

  override visitEnd() {
    this.done(this.#values.join())
  }

  #add(name: string, text: string) {
    // A value 5 named `size` becomes `size=5`, or just `5` where names do not apply.
    this.#values.push(this.isNamed ? `${name}=${text}` : text)
  }
}

/**
 * Turns the constants of TypeReference around, so that a sort's number leads to its name.
 */
const SORTS = new Map(Object.entries(TypeReference).map(([name, sort]) => [sort, name]))
/**
 * The position is the kind of step. Kind 3 is missing on purpose: it falls through to
 * TYPE_ARGUMENT, which also needs its argument.
 */
const STEPS = ['ARRAY', 'INNER_TYPE', 'WILDCARD']

/**
 * Describes to which part of the code an annotation applies.
 * @param places numbers of the instructions and variables to which it applies
 */
function showTarget(typeRef: number, typePath: TypePath | undefined, places: (number | undefined)[] = []): string {
  const reference = new TypeReference(typeRef)
  const sort = reference.getSort()
  const indexes: number[] = []
  // Which index a reference carries depends on its sort. Bounds of type parameters (0x11, 0x12)
  // need two numbers; a method's formal parameter (0x16) is read with the same getter as a type
  // parameter, and `throws` (0x17) and `catch` (0x42) with that of supertypes. Sorts that match no
  // branch, such as a field's type, add none.
  if (sort < 2 || sort === 0x16) indexes.push(reference.getTypeParameterIndex())
  else if (sort === 0x11 || sort === 0x12) indexes.push(reference.getTypeParameterIndex(), reference.getTypeParameterBoundIndex())
  else if (sort === 0x10 || sort === 0x17 || sort === 0x42) indexes.push(reference.getSuperTypeIndex())
  else if (sort >= 0x47) indexes.push(reference.getTypeArgumentIndex())
  // Without a path the length is 0, which leaves the brackets empty.
  const steps = Array.from({ length: typePath?.length ?? 0 }, (_, index) => {
    return STEPS[typePath!.getStep(index)] ?? `TYPE_ARGUMENT(${typePath!.getStepArgument(index)})`
  })
  return `${SORTS.get(sort)} ${[...places, ...indexes]} [${steps}]`
}
