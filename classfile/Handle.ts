const INVOKE_INTERFACE = 9

/** A constant that refers to a method or a field. */
export class Handle {
  constructor(
    /** Use of the member: 1 to 4 read or write a field, 5 to 9 call a method. */
    readonly tag: number,
    readonly owner: string,
    readonly name: string,
    readonly descriptor: string,
    readonly isInterface = tag === INVOKE_INTERFACE,
  ) {}

  equals(obj: unknown): boolean {
    return (
      obj instanceof Handle &&
      obj.tag === this.tag &&
      obj.owner === this.owner &&
      obj.name === this.name &&
      obj.descriptor === this.descriptor &&
      obj.isInterface === this.isInterface
    )
  }

  toString(): string {
    return `${this.owner}.${this.name}${this.descriptor} (${this.tag}${this.isInterface ? ' itf' : ''})`
  }
}
