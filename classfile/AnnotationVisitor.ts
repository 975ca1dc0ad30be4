import type { Type } from './Type.ts'
import { checkLevel } from './apiLevel.ts'

/** A value of an annotation, except enums, nested annotations and arrays of these. */
export type AnnotationValue = number | bigint | boolean | string | Type | (number | bigint | boolean | string)[]

/** Receives the values of an annotation. Calls that are not overridden go to the visitor `av`, if there is one. */
export class AnnotationVisitor {
  constructor(
    readonly api: number,
    public av?: AnnotationVisitor,
  ) {
    checkLevel(api)
  }

  /** Receives one value. The name is empty in arrays and default values. */
  visit(name: string, value: AnnotationValue): void {
    this.av?.visit(name, value)
  }

  visitEnum(name: string, desc: string, value: string): void {
    this.av?.visitEnum(name, desc, value)
  }

  visitAnnotation(name: string, desc: string): AnnotationVisitor | undefined {
    return this.av?.visitAnnotation(name, desc)
  }

  /**
   * Called for empty arrays and arrays of texts, classes, enums or annotations. `visit` gets arrays of numbers, booleans and
   * characters.
   */
  visitArray(name: string): AnnotationVisitor | undefined {
    return this.av?.visitArray(name)
  }

  visitEnd(): void {
    this.av?.visitEnd()
  }
}
