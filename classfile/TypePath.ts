/** The part of a type that an annotation belongs to, such as the elements of an array. Reads the bytes of the class file. */
export class TypePath {
  static readonly ARRAY_ELEMENT = 0
  static readonly INNER_TYPE = 1
  static readonly WILDCARD_BOUND = 2
  static readonly TYPE_ARGUMENT = 3

  constructor(
    readonly buf: Uint8Array,
    readonly offset: number,
  ) {}

  get length(): number {
    return this.buf[this.offset]
  }

  getStep(index: number): number {
    return this.buf[this.offset + 2 * index + 1]
  }

  getStepArgument(index: number): number {
    return this.buf[this.offset + 2 * index + 2]
  }

  /** Parses the result of `toString`. */
  static fromString(typePath: string | undefined): TypePath | undefined {
    if (!typePath) return undefined
    const steps = (typePath.match(/[[.*]|\d+/g) ?? []).map((step) => {
      const kind = '[.*'.indexOf(step)
      return kind < 0 ? [TypePath.TYPE_ARGUMENT, Number(step)] : [kind, 0]
    })
    return new TypePath(Uint8Array.from([steps.length, ...steps.flat()]), 0)
  }

  toString(): string {
    let text = ''
    for (let index = 0; index < this.length; index++) {
      const kind = this.getStep(index)
      text += kind === TypePath.TYPE_ARGUMENT ? `${this.getStepArgument(index)};` : ('[.*'[kind] ?? '_')
    }
    return text
  }
}
