type Bytes = number[]

export const u2 = (value: number): Bytes => [(value >> 8) & 0xff, value & 0xff]
export const u4 = (value: number): Bytes => [...u2(value >>> 16), ...u2(value)]

/** Builds class files for tests, with content that compilers never write. */
export class ClassBuilder {
  /** Attributes of the class file's class. Those of fields and methods are passed to `member`. */
  readonly attributes: Bytes[] = []
  readonly fields: Bytes[] = []
  readonly methods: Bytes[] = []
  readonly #pool: Bytes = []
  #count = 1

  /** Adds a constant to the class's constant pool, and returns its index there. */
  constant(tag: number, ...content: Bytes): number {
    this.#pool.push(tag, ...content)
    const index = this.#count
    this.#count += tag === 5 || tag === 6 ? 2 : 1
    return index
  }

  text(text: string | Bytes): number {
    const bytes = typeof text === 'string' ? [...Buffer.from(text)] : text
    return this.constant(1, ...u2(bytes.length), ...bytes)
  }

  className(name: string): number {
    return this.constant(7, ...u2(this.text(name)))
  }

  attribute(name: string, ...content: Bytes): Bytes {
    return [...u2(this.text(name)), ...u4(content.length), ...content]
  }

  member(access: number, name: string, desc: string, ...attributes: Bytes[]): Bytes {
    return [...u2(access), ...u2(this.text(name)), ...u2(this.text(desc)), ...u2(attributes.length), ...attributes.flat()]
  }

  method(name: string, desc: string, code: Bytes, ...attributes: Bytes[]): void {
    const content = [...u2(8), ...u2(8), ...u4(code.length), ...code, ...u2(0), ...u2(attributes.length), ...attributes.flat()]
    this.methods.push(this.member(0, name, desc, this.attribute('Code', ...content)))
  }

  build(name = 'a/B'): Uint8Array {
    const self = this.className(name)
    const lists = [this.fields, this.methods, this.attributes].flatMap((list) => [...u2(list.length), ...list.flat()])
    const head = [0xca, 0xfe, 0xba, 0xbe, ...u2(0), ...u2(52), ...u2(this.#count), ...this.#pool]
    return Uint8Array.from([...head, ...u2(1), ...u2(self), ...u2(0), ...u2(0), ...lists])
  }
}
