import type { AnnotationVisitor } from './AnnotationVisitor.ts'
import type { Attribute } from './Attribute.ts'
import type { TypePath } from './TypePath.ts'

/** Receives the annotations and attributes of a field. Visitors of classes and methods have the same methods. */
export interface FieldVisitor {
  visitAnnotation(desc: string, visible: boolean): AnnotationVisitor | undefined
  visitTypeAnnotation(typeRef: number, typePath: TypePath | undefined, desc: string, visible: boolean): AnnotationVisitor | undefined
  visitAttribute(attr: Attribute): void
  visitEnd(): void
}
