import type { AnnotationVisitor } from './AnnotationVisitor.ts'
import { ConstantPool } from './ConstantPool.ts'
import type { Context } from './Context.ts'
import { Label } from './Label.ts'
import type { MethodVisitor } from './MethodVisitor.ts'
import { Type } from './Type.ts'
import { TypePath } from './TypePath.ts'
import { TypeReference } from './TypeReference.ts'

const { LOCAL_VARIABLE, RESOURCE_VARIABLE, EXCEPTION_PARAMETER } = TypeReference

/** Limit for nested annotations. Compilers nest a few levels deep; a damaged file could cause a stack overflow. */
const DEEPEST_NESTING = 200

export class AnnotationReader extends ConstantPool {
  /**
   * Reads a list of annotation values and returns the offset after it. Without a visitor, the values are skipped.
   * @param named whether each value has a name
   */
  readAnnotationValues(offset: number, buffer: Uint16Array, named: boolean, visitor: AnnotationVisitor | undefined, nesting = 0): number {
    if (nesting > DEEPEST_NESTING) throw new Error('The class file is damaged: its annotations are nested without end.')
    const count = this.readUnsignedShort(offset)
    offset += 2
    for (let read = 0; read < count; read++) {
      const name = named && visitor ? this.readUTF8(offset, buffer) : ''
      offset = this.readAnnotationValue(named ? offset + 2 : offset, buffer, name, visitor, nesting)
    }
    visitor?.visitEnd()
    return offset
  }

  /** Reads one annotation value and returns the offset after it. */
  readAnnotationValue(offset: number, buffer: Uint16Array, name = '', visitor: AnnotationVisitor | undefined, nesting = 0): number {
    const tag = String.fromCharCode(this.readByte(offset))
    const content = offset + 1
    switch (tag) {
      case 'e':
        visitor?.visitEnum(name, this.readUTF8(content, buffer), this.readUTF8(content + 2, buffer))
        return content + 4
      case '@': {
        const nested = visitor?.visitAnnotation(name, this.readUTF8(content, buffer))
        return this.readAnnotationValues(content + 2, buffer, true, nested, nesting + 1)
      }
      case '[':
        if (visitor) return this.#readArray(content, buffer, name, visitor, nesting)
        return this.readAnnotationValues(content, buffer, false, undefined, nesting + 1)
      case 's':
        visitor?.visit(name, this.readUTF8(content, buffer))
        break
      case 'c':
        visitor?.visit(name, Type.getType(this.readUTF8(content, buffer)))
        break
      default:
        visitor?.visit(name, this.#readPrimitive(tag, content, buffer))
    }
    return content + 2
  }

  protected readParameterAnnotations(methodVisitor: MethodVisitor, context: Context, offset: number, visible: boolean): void {
    const declared = Type.getArgumentTypes(context.desc).length
    const listed = this.readByte(offset++)
    // Parameters that the compiler has added come first, and are missing in the list of annotated parameters.
    const added = Math.max(declared - listed, 0)
    for (let parameter = 0; parameter < added; parameter++) {
      methodVisitor.visitParameterAnnotation(parameter, 'Ljava/lang/Synthetic;', false)?.visitEnd()
    }
    for (let parameter = added; parameter < declared; parameter++) {
      const count = this.readUnsignedShort(offset)
      offset += 2
      for (let read = 0; read < count; read++) {
        const visitor = methodVisitor.visitParameterAnnotation(parameter, this.readUTF8(offset, context.buffer), visible)
        offset = this.readAnnotationValues(offset + 2, context.buffer, true, visitor)
      }
    }
  }

  /**
   * Reads the type annotations of a method's code before its instructions, and visits those of exception handlers.
   * @returns the offset of each annotation
   */
  protected readTypeAnnotations(methodVisitor: MethodVisitor, context: Context, offset: number, visible: boolean): number[] {
    const starts: number[] = []
    const count = this.readUnsignedShort(offset)
    offset += 2
    for (let read = 0; read < count; read++) {
      starts.push(offset)
      const isOfHandler = this.readByte(offset) === EXCEPTION_PARAMETER
      offset = this.readAnnotationTarget(context, offset)
      const visitor = isOfHandler
        ? methodVisitor.visitTryCatchAnnotation(context.typeRef, context.typePath, this.readUTF8(offset, context.buffer), visible)
        : undefined
      offset = this.readAnnotationValues(offset + 2, context.buffer, true, visitor)
    }
    return starts
  }

  /** Reads the target of a type annotation into the context, and returns the offset of the annotation's type. */
  protected readAnnotationTarget(context: Context, offset: number): number {
    const sort = this.readByte(offset)
    const { size, kept } = layoutOf(sort)
    context.typeRef = this.readInt(offset) & kept
    offset += size
    if (sort === LOCAL_VARIABLE || sort === RESOURCE_VARIABLE) offset = this.#readRanges(context, offset)
    const pathLength = this.readByte(offset)
    context.typePath = pathLength === 0 ? undefined : new TypePath(this.buf, offset)
    return offset + 1 + 2 * pathLength
  }

  /** The label at this offset of the code. Creates a missing one. */
  protected readLabel(offset: number, labels: Label[]): Label {
    if (!(offset >= 0 && offset < labels.length)) {
      throw new Error(`The class file is damaged: it refers to byte ${offset} of a method, which is not there.`)
    }
    return (labels[offset] ??= new Label())
  }

  #readArray(offset: number, buffer: Uint16Array, name: string, visitor: AnnotationVisitor, nesting: number): number {
    const count = this.readUnsignedShort(offset)
    const tag = count === 0 ? '' : String.fromCharCode(this.readByte(offset + 2))
    if (!/[BCDFIJSZ]/.test(tag)) return this.readAnnotationValues(offset, buffer, false, visitor.visitArray(name), nesting + 1)

    const values = []
    for (let index = 0; index < count; index++) values.push(this.#readPrimitive(tag, offset + 3 + 3 * index, buffer))
    visitor.visit(name, values)
    return offset + 2 + 3 * count
  }

  #readPrimitive(tag: string, offset: number, buffer: Uint16Array): number | bigint | boolean | string {
    const index = this.readUnsignedShort(offset)
    switch (tag) {
      case 'B':
      case 'S':
        return this.readInt(this.offsetOf(index))
      case 'Z':
        return this.readInt(this.offsetOf(index)) !== 0
      case 'C':
        return String.fromCharCode(this.readInt(this.offsetOf(index)))
      case 'D':
      case 'F':
      case 'I':
      case 'J':
        return this.readConst(index, buffer) as number | bigint
      default:
        throw new Error(`The class file is damaged: an annotation has a value of the unknown kind "${tag}".`)
    }
  }

  /** Reads the ranges of the code in which a local variable is valid. */
  #readRanges(context: Context, offset: number): number {
    const count = this.readUnsignedShort(offset)
    offset += 2
    context.start = []
    context.end = []
    context.index = []
    for (let range = 0; range < count; range++) {
      const start = this.readUnsignedShort(offset)
      context.start.push(this.readLabel(start, context.labels))
      context.end.push(this.readLabel(start + this.readUnsignedShort(offset + 2), context.labels))
      context.index.push(this.readUnsignedShort(offset + 4))
      offset += 6
    }
    return offset
  }
}

/** Size in bytes of a type annotation's target, and the mask for those of its first 32 bits that belong to the type reference. */
function layoutOf(sort: number): { size: number; kept: number } {
  switch (sort) {
    case TypeReference.CLASS_TYPE_PARAMETER:
    case TypeReference.METHOD_TYPE_PARAMETER:
    case TypeReference.METHOD_FORMAL_PARAMETER:
      return { size: 2, kept: 0xffff0000 }
    case TypeReference.FIELD:
    case TypeReference.METHOD_RETURN:
    case TypeReference.METHOD_RECEIVER:
      return { size: 1, kept: 0xff000000 }
    // The ranges of the code in which the variable is valid follow, and are read separately.
    case LOCAL_VARIABLE:
    case RESOURCE_VARIABLE:
      return { size: 1, kept: 0xff000000 }
    case TypeReference.CAST:
    case TypeReference.CONSTRUCTOR_INVOCATION_TYPE_ARGUMENT:
    case TypeReference.METHOD_INVOCATION_TYPE_ARGUMENT:
    case TypeReference.CONSTRUCTOR_REFERENCE_TYPE_ARGUMENT:
    case TypeReference.METHOD_REFERENCE_TYPE_ARGUMENT:
      return { size: 4, kept: 0xff0000ff }
    default:
      return { size: 3, kept: sort < TypeReference.INSTANCEOF ? 0xffffff00 : 0xff000000 }
  }
}
