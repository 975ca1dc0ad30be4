/** A Java type or the type of a method. Stores its position in the descriptor's text, not a copy. */
export class Type {
  /**
   * Must stay above the shared instances below: static fields are set in order, and those
   * instances read these numbers.
   */
  static readonly VOID = 0
  static readonly BOOLEAN = 1
  static readonly CHAR = 2
  static readonly BYTE = 3
  static readonly SHORT = 4
  static readonly INT = 5
  static readonly FLOAT = 6
  static readonly LONG = 7
  static readonly DOUBLE = 8
  static readonly ARRAY = 9
  static readonly OBJECT = 10
  static readonly METHOD = 11

  /**
   * Primitives share one instance each, which is not tied to the text it was found in. Their len
   * of 1 is the length of their letter, by which getArgumentTypes moves on.
   */
  static readonly VOID_TYPE = new Type(Type.VOID, '', 0, 1)
  static readonly BOOLEAN_TYPE = new Type(Type.BOOLEAN, '', 0, 1)
  static readonly CHAR_TYPE = new Type(Type.CHAR, '', 0, 1)
  static readonly BYTE_TYPE = new Type(Type.BYTE, '', 0, 1)
  static readonly SHORT_TYPE = new Type(Type.SHORT, '', 0, 1)
  static readonly INT_TYPE = new Type(Type.INT, '', 0, 1)
  static readonly FLOAT_TYPE = new Type(Type.FLOAT, '', 0, 1)
  static readonly LONG_TYPE = new Type(Type.LONG, '', 0, 1)
  static readonly DOUBLE_TYPE = new Type(Type.DOUBLE, '', 0, 1)

  private constructor(
    readonly sort: number,
    readonly buf: string,
    readonly off: number,
    readonly len: number,
  ) {}

  /** The type whose descriptor starts at `off`. */
  static getType(str: string, off = 0): Type {
    switch (str[off]) {
      case 'V':
        return Type.VOID_TYPE
      case 'Z':
        return Type.BOOLEAN_TYPE
      case 'C':
        return Type.CHAR_TYPE
      case 'B':
        return Type.BYTE_TYPE
      case 'S':
        return Type.SHORT_TYPE
      case 'I':
        return Type.INT_TYPE
      case 'F':
        return Type.FLOAT_TYPE
      case 'J':
        return Type.LONG_TYPE
      case 'D':
        return Type.DOUBLE_TYPE
      case '[': {
        // Passes all brackets, then ends at the element's letter or, for a class, at its
        // semicolon. In '(I[Ljava/lang/Object;J)V' at 2, element is 3 and last is 20, so len is
        // 19.
        let element = off + 1
        while (str[element] === '[') element++
        const last = str[element] === 'L' ? endOfName(str, element) : element
        return new Type(Type.ARRAY, str, off, last + 1 - off)
      }
      case 'L':
        // Leaves out the L and the semicolon: 'Ljava/lang/String;' gives off 1 and len 16.
        return new Type(Type.OBJECT, str, off + 1, endOfName(str, off) - off - 1)
      default:
        // Takes any other character, or a position past the end, for a method that fills the rest
        // of the text.
        return new Type(Type.METHOD, str, off, str.length - off)
    }
  }

  /** Returns the type of a class, for its internal name, or of an array, for its descriptor. */
  static getObjectType(internalName: string): Type {
    return new Type(internalName[0] === '[' ? Type.ARRAY : Type.OBJECT, internalName, 0, internalName.length)
  }

  static getMethodType(methodDescriptor: string): Type {
    return Type.getType(methodDescriptor)
  }

  static getArgumentTypes(methodDescriptor: string): Type[] {
    const types: Type[] = []
    for (let position = 1; methodDescriptor[position] !== ')';) {
      // Past the end no ')' can turn up, and getType would return a type of length 0 there, so the
      // loop would never end.
      if (position >= methodDescriptor.length) throw new Error(`The method descriptor "${methodDescriptor}" is cut off.`)
      const type = Type.getType(methodDescriptor, position)
      types.push(type)
      // The len of a class lacks its L and semicolon, hence the 2: in '(Ljava/lang/String;)V', 1 +
      // 16 + 2 leads to the ')' at 19.
      position += type.sort === Type.OBJECT ? type.len + 2 : type.len
    }
    return types
  }

  /** The internal name of a class; the whole descriptor of an array or a method. */
  get internalName(): string {
    return this.buf.slice(this.off, this.off + this.len)
  }

  /**
   * Compares the names cut out, not buf and off, so a type inside a method descriptor can equal
   * one made from a bare name.
   */
  equals(o: unknown): boolean {
    return o instanceof Type && o.sort === this.sort && o.internalName === this.internalName
  }
}

function endOfName(descriptor: string, start: number): number {
  const end = descriptor.indexOf(';', start)
  if (end < 0) throw new Error(`The descriptor "${descriptor}" is cut off.`)
  return end
}
