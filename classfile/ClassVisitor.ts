import { checkLevel, requireLevel5 } from './apiLevel.ts'
import type { AnnotationVisitor } from './AnnotationVisitor.ts'
import type { Attribute } from './Attribute.ts'
import type { Constant } from './ConstantPool.ts'
import type { FieldVisitor } from './FieldVisitor.ts'
import type { MethodVisitor } from './MethodVisitor.ts'
import type { TypePath } from './TypePath.ts'

/**
 * Receives the parts of a class file, in the order of these methods. If a method returns no visitor, the reader skips that part.
 * Calls that are not overridden go to the visitor `cv`, if there is one.
 */
export class ClassVisitor implements FieldVisitor {
  constructor(
    readonly api: number,
    public cv?: ClassVisitor,
  ) {
    checkLevel(api)
  }

  /**
   * Receives the class's own name, flags and super types.
   * @param version the major version in the low 16 bits, the minor version in the high ones
   */
  visit(version: number, access: number, name: string, signature: string | undefined, superName: string, interfaces: string[]): void {
    this.cv?.visit(version, access, name, signature, superName, interfaces)
  }

  visitSource(source: string | undefined, debug: string | undefined): void {
    this.cv?.visitSource(source, debug)
  }

  /** Called for a class inside a method, with the name of the surrounding class and the method's name and descriptor. */
  visitOuterClass(owner: string, name: string | undefined, desc: string | undefined): void {
    this.cv?.visitOuterClass(owner, name, desc)
  }

  visitAnnotation(desc: string, visible: boolean): AnnotationVisitor | undefined {
    return this.cv?.visitAnnotation(desc, visible)
  }

  visitTypeAnnotation(typeRef: number, typePath: TypePath | undefined, desc: string, visible: boolean): AnnotationVisitor | undefined {
    requireLevel5(this.api)
    return this.cv?.visitTypeAnnotation(typeRef, typePath, desc, visible)
  }

  visitAttribute(attr: Attribute): void {
    this.cv?.visitAttribute(attr)
  }

  visitInnerClass(name: string, outerName: string, innerName: string, access: number): void {
    this.cv?.visitInnerClass(name, outerName, innerName, access)
  }

  /**
   * Receives a field. The returned visitor gets its annotations.
   * @param value the field's compile-time constant, if it has one
   */
  visitField(access: number, name: string, desc: string, signature: string | undefined, value: Constant): FieldVisitor | undefined {
    return this.cv?.visitField(access, name, desc, signature, value)
  }

  visitMethod(access: number, name: string, desc: string, signature: string | undefined, exceptions: string[] | undefined): MethodVisitor | undefined {
    return this.cv?.visitMethod(access, name, desc, signature, exceptions)
  }

  visitEnd(): void {
    this.cv?.visitEnd()
  }
}
