import type { Type } from './Type.ts'
import { checkLevel } from './apiLevel.ts'

/** A value of an annotation: what is not an enum, another annotation or an array of such. */
export type AnnotationValue = number | bigint | boolean | string | Type | (number | bigint | boolean | string)[]

/** Receives the values of an annotation. What it does not override goes to the visitor `av`, if there is one. */
export class AnnotationVisitor {
  constructor(
    readonly api: number,
    public av?: AnnotationVisitor,
  ) {
    checkLevel(api)
  }

  /** Inside an array and for a default value, names are empty. */
  visit(name: string, value: AnnotationValue): void {
    this.av?.visit(name, value)
  }

  visitEnum(name: string, desc: string, value: string): void {
    this.av?.visitEnum(name, desc, value)
  }

  visitAnnotation(name: string, desc: string): AnnotationVisitor | undefined {
    return this.av?.visitAnnotation(name, desc)
  }

  /** For arrays of anything but numbers, booleans and characters, which come through `visit`; and for empty ones. */
  visitArray(name: string): AnnotationVisitor | undefined {
    return this.av?.visitArray(name)
  }

  visitEnd(): void {
    this.av?.visitEnd()
  }
}
