/*
 * Walks through a class file and turns it into calls of a `ClassVisitor`. The class, each field
 * and each method are handled alike: a loop over the attributes first notes values, flags and
 * offsets, then the visitor hears of the part, and only then are the annotations at the noted
 * offsets parsed. This is needed because attributes may come in any order, while visitors expect a
 * fixed one. A `Context` is shared by the whole run; it carries the string buffer, the flags, the
 * bootstrap methods and the current method's name, descriptor and access to the inherited code
 * reader.
 */
import { assert } from './assert.ts'
import { Attribute } from './Attribute.ts'
import type { ClassVisitor } from './ClassVisitor.ts'
import { CodeReader } from './CodeReader.ts'
import { ACC_DEPRECATED, ACC_SYNTHETIC_ATTRIBUTE, SKIP_CODE, SKIP_DEBUG } from './constants.ts'
import { Context } from './Context.ts'
import type { FieldVisitor } from './FieldVisitor.ts'

/**
 * The flag that a class file can also set directly. A `Synthetic` attribute is translated into it,
 * so visitors can test the same bit in both cases.
 */
const ACC_SYNTHETIC = 0x1000

/** What classes, fields and methods have in common. Offsets are 0 if the part is missing. */
interface Member {
  /**
   * Starts with the flags in the file and gains bits from attributes, so it is complete only after
   * the attribute loop.
   */
  access: number
  signature?: string
  /**
   * This and the next three point to the content of an attribute, where the number of annotations
   * stands. The offsets in `others` point to the attribute's header instead.
   */
  visibleAnnotations: number
  invisibleAnnotations: number
  visibleTypeAnnotations: number
  invisibleTypeAnnotations: number
  /** Offsets of attributes that the reader does not know. */
  others?: number[]
}

/**
 * Reads a compiled Java class and calls a visitor for each part. Parts for which the visitor returns nothing are skipped, which
 * makes it fast to look for annotations in thousands of classes.
 */
export class ClassReader extends CodeReader {
  /**
   * Reads the class and calls the visitor for its parts. Throws for a damaged class, after the visitor has got all parts before the
   * damage.
   * @param attrs attributes that the caller can read and the reader does not know
   * @param flags sum of `SKIP_CODE` and the similar constants
   */
  accept(classVisitor: ClassVisitor, attrs: Attribute[] = [], flags = 0): void {
    // All strings of this run that come from the constant pool are decoded with this one buffer.
    const buffer = this.#createBuffer()
    const context = new Context(attrs, flags, buffer)
    const { header } = this
    const member = createMember(this.getAccess())
    let source: string | undefined
    let sourceDebug: string | undefined
    let enclosingMethod = 0
    let innerClasses = 0

    // The class's attributes stand at the end of the file but are read first: `visit` needs the
    // signature and the flags from them, and the code of methods needs the bootstrap methods.
    let offset = this.getAttributes()
    let remaining = this.readUnsignedShort(offset)
    for (offset += 2; remaining > 0; remaining--) {
      // An attribute starts with two bytes for its name and four for its length.
      const content = offset + 6
      const end = this.endOfAttribute(offset)
      switch (this.readUTF8(offset, buffer)) {
        case 'SourceFile':
          source = this.readUTF8(content, buffer)
          break
        case 'InnerClasses':
          innerClasses = content
          break
        case 'EnclosingMethod':
          enclosingMethod = content
          break
        case 'SourceDebugExtension':
          // This text stands in the attribute itself and can be longer than any string of the
          // pool, so it gets its own buffer. One unit per byte is enough, since no character takes
          // fewer bytes than units.
          if (!(flags & SKIP_DEBUG)) sourceDebug = this.readUTF(content, end - content, new Uint16Array(end - content))
          break
        case 'BootstrapMethods':
          // `invokedynamic` instructions refer to these by index, so the list must be in the
          // context before the first method is read.
          context.bootstrapMethods = this.#readBootstrapMethods(content)
          break
        default:
          this.#readSharedAttribute(member, offset, buffer)
      }
      // The next attribute is found by the stated length, whatever was read of this one.
      offset = end
    }

    // The four bytes at 4 hold the minor and then the major version. Read as one number, the minor
    // version ends up in the high half: 0 and 52 give 52.
    classVisitor.visit(
      this.readInt(this.start + 4),
      member.access,
      this.readClass(header + 2, buffer),
      member.signature,
      this.readClass(header + 4, buffer),
      this.#readClasses(header + 6, buffer),
    )
    const hasSource = source !== undefined || sourceDebug !== undefined
    if (hasSource && !(flags & SKIP_DEBUG)) classVisitor.visitSource(source, sourceDebug)
    // 0 can stand for a missing attribute because content always follows a header of six bytes.
    if (enclosingMethod) this.#visitOuterClass(classVisitor, enclosingMethod, buffer)
    this.#visitAnnotations(classVisitor, context, member)
    this.#visitAttributes(classVisitor, context, member)
    if (innerClasses) this.#visitInnerClasses(classVisitor, innerClasses, buffer)

    // Goes back to the members that were skipped on the way to the attributes. The methods follow
    // the last field directly, so each reading method must return the right offset even if the
    // visitor wants nothing.
    offset = this.#startOfFields()
    for (remaining = this.readUnsignedShort(offset), offset += 2; remaining > 0; remaining--) {
      offset = this.#readField(classVisitor, context, offset)
    }
    for (remaining = this.readUnsignedShort(offset), offset += 2; remaining > 0; remaining--) {
      offset = this.#readMethod(classVisitor, context, offset)
    }
    classVisitor.visitEnd()
  }

  /**
   * Returns the flags as they stand in the file, without those that `accept` adds for attributes.
   */
  getAccess(): number {
    return this.readUnsignedShort(this.header)
  }

  getClassName(): string {
    return this.readClass(this.header + 2, this.#createBuffer())
  }

  /** Internal name of the super class. Empty for `java.lang.Object`. */
  getSuperName(): string {
    return this.readClass(this.header + 4, this.#createBuffer())
  }

  getInterfaces(): string[] {
    return this.#readClasses(this.header + 6, this.#createBuffer())
  }

  /** Offset of the number of the class's own attributes, after the fields and methods. */
  protected getAttributes(): number {
    // There is no table of offsets, so every field and method has to be stepped over. Both have
    // the same layout: flags, name, descriptor and number of attributes, two bytes each. A member
    // without attributes thus takes 8 bytes.
    let offset = this.#startOfFields()
    for (const _kind of ['fields', 'methods']) {
      let members = this.readUnsignedShort(offset)
      for (offset += 2; members > 0; members--) {
        let attributes = this.readUnsignedShort(offset + 6)
        for (offset += 8; attributes > 0; attributes--) offset = this.endOfAttribute(offset)
      }
    }
    return offset
  }

  /**
   * A new buffer for each call means that a visitor can ask for the class's name in the middle of
   * `accept` without disturbing it.
   */
  #createBuffer(): Uint16Array {
    return new Uint16Array(this.getMaxStringLength())
  }

  /**
   * Flags, class, super class and the number of interfaces take 8 bytes, then come two for each
   * interface. With two interfaces the fields start at `header` + 12.
   */
  #startOfFields(): number {
    return this.header + 8 + 2 * this.readUnsignedShort(this.header + 6)
  }

  /** Reads one field and returns the offset after it. */
  #readField(classVisitor: ClassVisitor, context: Context, offset: number): number {
    const { buffer } = context
    const member = createMember(this.readUnsignedShort(offset))
    const name = this.readUTF8(offset + 2, buffer)
    const desc = this.readUTF8(offset + 4, buffer)
    // Index of the constant in the pool. The pool has no entry 0, so 0 means that the field has no
    // constant.
    let constant = 0
    let remaining = this.readUnsignedShort(offset + 6)
    for (offset += 8; remaining > 0; remaining--) {
      if (this.readUTF8(offset, buffer) === 'ConstantValue') constant = this.readUnsignedShort(offset + 6)
      else this.#readSharedAttribute(member, offset, buffer)
      offset = this.endOfAttribute(offset)
    }
    // Stops before the visitor hears of a field without a readable name. The fields before it have
    // been delivered already.
    assert(name)

    const value = constant === 0 ? undefined : this.readConst(constant, buffer)
    const fieldVisitor = classVisitor.visitField(member.access, name, desc, member.signature, value)
    // `offset` is past the field by now, so leaving out the annotations does not affect where the
    // next one starts.
    if (fieldVisitor) {
      this.#visitAnnotations(fieldVisitor, context, member)
      this.#visitAttributes(fieldVisitor, context, member)
      fieldVisitor.visitEnd()
    }
    return offset
  }

  /** Reads one method and returns the offset after it. */
  #readMethod(classVisitor: ClassVisitor, context: Context, offset: number): number {
    const { buffer } = context
    const member = createMember(this.readUnsignedShort(offset))
    // Kept in the context because the code reader derives the frame at the start of a method from
    // it.
    context.name = this.readUTF8(offset + 2, buffer)
    context.desc = this.readUTF8(offset + 4, buffer)
    let exceptions: string[] | undefined
    // This and the next offsets are only noted in the loop. Their contents are read after
    // `visitMethod`, in the order that visitors expect, and not at all if it returns nothing.
    let code = 0
    let annotationDefault = 0
    let parameters = 0
    let visibleParameterAnnotations = 0
    let invisibleParameterAnnotations = 0
    let remaining = this.readUnsignedShort(offset + 6)
    for (offset += 8; remaining > 0; remaining--) {
      const content = offset + 6
      switch (this.readUTF8(offset, buffer)) {
        case 'Code':
          // With `SKIP_CODE` the offset stays 0, so the method looks like one without code, and
          // `visitCode` is not called either.
          if (!(context.flags & SKIP_CODE)) code = content
          break
        case 'Exceptions':
          exceptions = this.#readClasses(content, buffer)
          break
        case 'AnnotationDefault':
          annotationDefault = content
          break
        case 'RuntimeVisibleParameterAnnotations':
          visibleParameterAnnotations = content
          break
        case 'RuntimeInvisibleParameterAnnotations':
          invisibleParameterAnnotations = content
          break
        case 'MethodParameters':
          parameters = content
          break
        default:
          this.#readSharedAttribute(member, offset, buffer)
      }
      offset = this.endOfAttribute(offset)
    }
    // Set after the loop, since attributes can have added flags.
    context.access = member.access

    const methodVisitor = classVisitor.visitMethod(member.access, context.name, context.desc, member.signature, exceptions)
    if (!methodVisitor) return offset
    if (parameters) {
      // The number of parameters is a single byte here. Each takes four bytes, a name and flags,
      // so three parameters end 13 bytes after the start.
      const end = parameters + 1 + 4 * this.readByte(parameters)
      for (let parameter = parameters + 1; parameter < end; parameter += 4) {
        methodVisitor.visitParameter(this.readUTF8(parameter, buffer), this.readUnsignedShort(parameter + 2))
      }
    }
    if (annotationDefault) {
      // The default is a single value rather than a whole annotation, so the visitor gets one
      // value and then its end.
      const visitor = methodVisitor.visitAnnotationDefault()
      if (visitor) this.readAnnotationValue(annotationDefault, buffer, '', visitor)
      visitor?.visitEnd()
    }
    this.#visitAnnotations(methodVisitor, context, member)
    if (visibleParameterAnnotations) this.readParameterAnnotations(methodVisitor, context, visibleParameterAnnotations, true)
    if (invisibleParameterAnnotations) this.readParameterAnnotations(methodVisitor, context, invisibleParameterAnnotations, false)
    this.#visitAttributes(methodVisitor, context, member)
    // The code comes last, after everything that describes the method as a whole.
    if (code) {
      methodVisitor.visitCode()
      this.readCode(methodVisitor, context, code)
    }
    methodVisitor.visitEnd()
    return offset
  }

  /** Reads an attribute that classes, fields and methods can have. */
  #readSharedAttribute(member: Member, offset: number, buffer: Uint16Array): void {
    const content = offset + 6
    switch (this.readUTF8(offset, buffer)) {
      case 'Signature':
        member.signature = this.readUTF8(content, buffer)
        break
      case 'Deprecated':
        member.access |= ACC_DEPRECATED
        break
      case 'Synthetic':
        // The second flag tells that the information came from an attribute and not from the flags
        // in the file.
        member.access |= ACC_SYNTHETIC | ACC_SYNTHETIC_ATTRIBUTE
        break
      case 'RuntimeVisibleAnnotations':
        member.visibleAnnotations = content
        break
      case 'RuntimeInvisibleAnnotations':
        member.invisibleAnnotations = content
        break
      case 'RuntimeVisibleTypeAnnotations':
        member.visibleTypeAnnotations = content
        break
      case 'RuntimeInvisibleTypeAnnotations':
        member.invisibleTypeAnnotations = content
        break
      // Keeps the offset of the header, since `#visitAttributes` needs the name and the length
      // again.
      default:
        ;(member.others ??= []).push(offset)
    }
  }

  /**
   * Takes a `FieldVisitor` because class and method visitors offer these methods too. Annotations
   * on the member itself come before those on types, and visible ones before invisible ones.
   */
  #visitAnnotations(visitor: FieldVisitor, context: Context, member: Member): void {
    this.#readAnnotations(visitor, context, member.visibleAnnotations, true)
    this.#readAnnotations(visitor, context, member.invisibleAnnotations, false)
    this.#readAnnotationsOfTypes(visitor, context, member.visibleTypeAnnotations, true)
    this.#readAnnotationsOfTypes(visitor, context, member.invisibleTypeAnnotations, false)
  }

  #readAnnotations(visitor: FieldVisitor, { buffer }: Context, offset: number, isVisible: boolean): void {
    if (offset === 0) return
    let remaining = this.readUnsignedShort(offset)
    for (offset += 2; remaining > 0; remaining--) {
      const annotationVisitor = visitor.visitAnnotation(this.readUTF8(offset, buffer), isVisible)
      // The values are read even if there is no visitor for them, since their end is where the
      // next annotation starts.
      offset = this.readAnnotationValues(offset + 2, buffer, true, annotationVisitor)
    }
  }

  #readAnnotationsOfTypes(visitor: FieldVisitor, context: Context, offset: number, isVisible: boolean): void {
    if (offset === 0) return
    let remaining = this.readUnsignedShort(offset)
    for (offset += 2; remaining > 0; remaining--) {
      // Puts the target and the path into the context and returns the offset of the annotation's
      // type. The next round overwrites both, so they are handed on right away.
      offset = this.readAnnotationTarget(context, offset)
      const desc = this.readUTF8(offset, context.buffer)
      const annotationVisitor = visitor.visitTypeAnnotation(context.typeRef, context.typePath, desc, isVisible)
      offset = this.readAnnotationValues(offset + 2, context.buffer, true, annotationVisitor)
    }
  }

  /** Visits the attributes that the reader does not know, in reverse order. */
  #visitAttributes(visitor: FieldVisitor, { attrs, buffer }: Context, { others }: Member): void {
    if (!others) return
    // All attributes are read, in the order of the file, before the first is visited. If one
    // cannot be read, the visitor gets none of them.
    const attributes = others.map((offset) => {
      const type = this.readUTF8(offset, buffer)
      const known = attrs.find((attribute) => attribute.type === type) ?? new Attribute(type)
      // -1 and the missing labels tell the attribute that it does not belong to code.
      return known.read(this, offset + 6, this.readInt(offset + 2), buffer, -1)
    })
    for (const attribute of attributes.reverse()) {
      if (attribute) visitor.visitAttribute(attribute)
    }
  }

  #visitOuterClass(classVisitor: ClassVisitor, offset: number, buffer: Uint16Array): void {
    const method = this.readUnsignedShort(offset + 2)
    const owner = this.readClass(offset, buffer)
    // The class stands inside another one but not directly in a method, for example in an
    // initializer. Only the owner is known then.
    if (method === 0) {
      classVisitor.visitOuterClass(owner, undefined, undefined)
      return
    }
    const nameAndType = this.offsetOf(method)
    classVisitor.visitOuterClass(owner, this.readUTF8(nameAndType, buffer), this.readUTF8(nameAndType + 2, buffer))
  }

  #visitInnerClasses(classVisitor: ClassVisitor, offset: number, buffer: Uint16Array): void {
    // Each entry has four parts of two bytes: inner class, outer class, simple name and flags.
    // Three entries end at `offset` + 26.
    const end = offset + 2 + 8 * this.readUnsignedShort(offset)
    for (let inner = offset + 2; inner < end; inner += 8) {
      classVisitor.visitInnerClass(
        this.readClass(inner, buffer),
        this.readClass(inner + 2, buffer),
        this.readUTF8(inner + 4, buffer),
        this.readUnsignedShort(inner + 6),
      )
    }
  }

  /** Reads a list of class names, which starts with their number. */
  #readClasses(offset: number, buffer: Uint16Array): string[] {
    const names: string[] = []
    // Interfaces and declared exceptions share this layout of two bytes for the number and two for
    // each class.
    const end = offset + 2 + 2 * this.readUnsignedShort(offset)
    for (let entry = offset + 2; entry < end; entry += 2) names.push(this.readClass(entry, buffer))
    return names
  }

  /** The offset of each bootstrap method. */
  #readBootstrapMethods(offset: number): number[] {
    const starts: number[] = []
    let remaining = this.readUnsignedShort(offset)
    for (offset += 2; remaining > 0; remaining--) {
      starts.push(offset)
      // An entry has a method handle, the number of arguments and two bytes for each argument, so
      // one with three arguments takes 10 bytes. Sizes differ, which is why the starts are
      // collected for access by index.
      offset += 4 + 2 * this.readUnsignedShort(offset + 2)
    }
    return starts
  }
}

function createMember(access: number): Member {
  return { access, visibleAnnotations: 0, invisibleAnnotations: 0, visibleTypeAnnotations: 0, invisibleTypeAnnotations: 0 }
}
