import { API_LEVEL_5, checkLevel, requireLevel5 } from './apiLevel.ts'
import type { AnnotationVisitor } from './AnnotationVisitor.ts'
import type { Attribute } from './Attribute.ts'
import type { Constant } from './ConstantPool.ts'
import type { FrameElement } from './Context.ts'
import type { FieldVisitor } from './FieldVisitor.ts'
import type { Handle } from './Handle.ts'
import type { Label } from './Label.ts'
import type { TypePath } from './TypePath.ts'

const INVOKEINTERFACE = 185

/**
 * Receives the annotations and attributes of a method, then its code, instruction by instruction. Calls that are not overridden
 * go to the visitor `mv`, if there is one.
 */
export class MethodVisitor implements FieldVisitor {
  constructor(
    readonly api: number,
    public mv?: MethodVisitor,
  ) {
    checkLevel(api)
    const override = this.visitMethodInsn
    if (override !== MethodVisitor.prototype.visitMethodInsn) this.visitMethodInsn = completeCalls(this, override)
  }

  visitParameter(name: string, access: number): void {
    requireLevel5(this.api)
    this.mv?.visitParameter(name, access)
  }

  /** Called for an element of an annotation type. The returned visitor gets the element's default value. */
  visitAnnotationDefault(): AnnotationVisitor | undefined {
    return this.mv?.visitAnnotationDefault()
  }

  visitAnnotation(desc: string, visible: boolean): AnnotationVisitor | undefined {
    return this.mv?.visitAnnotation(desc, visible)
  }

  visitTypeAnnotation(typeRef: number, typePath: TypePath | undefined, desc: string, visible: boolean): AnnotationVisitor | undefined {
    requireLevel5(this.api)
    return this.mv?.visitTypeAnnotation(typeRef, typePath, desc, visible)
  }

  visitParameterAnnotation(parameter: number, desc: string, visible: boolean): AnnotationVisitor | undefined {
    return this.mv?.visitParameterAnnotation(parameter, desc, visible)
  }

  visitAttribute(attr: Attribute): void {
    this.mv?.visitAttribute(attr)
  }

  visitCode(): void {
    this.mv?.visitCode()
  }

  /**
   * Receives a frame of the stack map. The arrays are reused for the next frame.
   * @param type -1 all locals are given, 0 full frame, 1 `nLocal` locals added, 2 `nLocal` locals removed, 3 no change, 4 one value
   * on the stack, `F_INSERT` a frame that has to be computed
   */
  visitFrame(type: number, nLocal: number, local: FrameElement[] | undefined, nStack: number, stack: FrameElement[] | undefined): void {
    this.mv?.visitFrame(type, nLocal, local, nStack, stack)
  }

  visitInsn(opcode: number): void {
    this.mv?.visitInsn(opcode)
  }

  visitIntInsn(opcode: number, operand: number): void {
    this.mv?.visitIntInsn(opcode, operand)
  }

  visitVarInsn(opcode: number, variable: number): void {
    this.mv?.visitVarInsn(opcode, variable)
  }

  visitTypeInsn(opcode: number, type: string): void {
    this.mv?.visitTypeInsn(opcode, type)
  }

  visitFieldInsn(opcode: number, owner: string, name: string, desc: string): void {
    this.mv?.visitFieldInsn(opcode, owner, name, desc)
  }

  /**
   * Receives an instruction that calls a method.
   * @param itf whether the method belongs to an interface. Overrides get it even if the caller leaves it out
   */
  visitMethodInsn(opcode: number, owner: string, name: string, desc: string, itf = opcode === INVOKEINTERFACE): void {
    if (this.api < API_LEVEL_5) {
      checkInterfaceCall(opcode, itf)
      this.mv?.visitMethodInsn(opcode, owner, name, desc)
    } else {
      this.mv?.visitMethodInsn(opcode, owner, name, desc, itf)
    }
  }

  visitInvokeDynamicInsn(name: string, desc: string, bsm: Handle, bsmArgs: Constant[]): void {
    this.mv?.visitInvokeDynamicInsn(name, desc, bsm, bsmArgs)
  }

  visitJumpInsn(opcode: number, label: Label): void {
    this.mv?.visitJumpInsn(opcode, label)
  }

  /** Marks the position of the next instruction. */
  visitLabel(label: Label): void {
    this.mv?.visitLabel(label)
  }

  visitLdcInsn(cst: Constant): void {
    this.mv?.visitLdcInsn(cst)
  }

  visitIincInsn(variable: number, increment: number): void {
    this.mv?.visitIincInsn(variable, increment)
  }

  visitTableSwitchInsn(min: number, max: number, dflt: Label, labels: Label[]): void {
    this.mv?.visitTableSwitchInsn(min, max, dflt, labels)
  }

  visitLookupSwitchInsn(dflt: Label, keys: number[], labels: Label[]): void {
    this.mv?.visitLookupSwitchInsn(dflt, keys, labels)
  }

  visitMultiANewArrayInsn(desc: string, dims: number): void {
    this.mv?.visitMultiANewArrayInsn(desc, dims)
  }

  /** Annotates the instruction visited last. */
  visitInsnAnnotation(typeRef: number, typePath: TypePath | undefined, desc: string, visible: boolean): AnnotationVisitor | undefined {
    requireLevel5(this.api)
    return this.mv?.visitInsnAnnotation(typeRef, typePath, desc, visible)
  }

  /**
   * Receives an exception handler.
   * @param type internal name of the caught class; empty to catch everything
   */
  visitTryCatchBlock(start: Label, end: Label, handler: Label, type: string): void {
    this.mv?.visitTryCatchBlock(start, end, handler, type)
  }

  visitTryCatchAnnotation(typeRef: number, typePath: TypePath | undefined, desc: string, visible: boolean): AnnotationVisitor | undefined {
    requireLevel5(this.api)
    return this.mv?.visitTryCatchAnnotation(typeRef, typePath, desc, visible)
  }

  visitLocalVariable(name: string, desc: string, signature: string | undefined, start: Label, end: Label, index: number): void {
    this.mv?.visitLocalVariable(name, desc, signature, start, end, index)
  }

  /**
   * Receives an annotation of a local variable. The arrays have one entry for each range of the code in which the variable is
   * valid.
   */
  visitLocalVariableAnnotation(
    typeRef: number,
    typePath: TypePath | undefined,
    start: Label[],
    end: Label[],
    index: number[],
    desc: string,
    visible: boolean,
  ): AnnotationVisitor | undefined {
    requireLevel5(this.api)
    return this.mv?.visitLocalVariableAnnotation(typeRef, typePath, start, end, index, desc, visible)
  }

  visitLineNumber(line: number, start: Label): void {
    this.mv?.visitLineNumber(line, start)
  }

  visitMaxs(maxStack: number, maxLocals: number): void {
    this.mv?.visitMaxs(maxStack, maxLocals)
  }

  visitEnd(): void {
    this.mv?.visitEnd()
  }
}

/** Passes the arguments of the visitor's API level to its override, whatever arguments the caller has used. */
function completeCalls(visitor: MethodVisitor, override: MethodVisitor['visitMethodInsn']): MethodVisitor['visitMethodInsn'] {
  if (visitor.api >= API_LEVEL_5) {
    return (opcode, owner, name, desc, itf = opcode === INVOKEINTERFACE) => override.call(visitor, opcode, owner, name, desc, itf)
  }
  return (opcode, owner, name, desc, itf = opcode === INVOKEINTERFACE) => {
    checkInterfaceCall(opcode, itf)
    override.call(visitor, opcode, owner, name, desc)
  }
}

function checkInterfaceCall(opcode: number, itf: boolean): void {
  if (itf !== (opcode === INVOKEINTERFACE)) throw new Error('INVOKESPECIAL/STATIC on interfaces require ASM 5')
}
