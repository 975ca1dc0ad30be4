import type { ConstantPool } from './ConstantPool.ts'
import type { Label } from './Label.ts'

/**
 * An attribute that the reader does not know: its name and its bytes. Who knows one extends this class, gives
 * an object of it to `ClassReader.accept`, and gets what its `read` makes of the bytes.
 */
export class Attribute {
  value = new Uint8Array()

  constructor(readonly type: string) {}

  /**
   * Gives the attribute whose content are `len` bytes from `off`, or nothing to leave it out.
   * `codeOff` is where the code around it starts, -1 outside code; only inside code are there labels.
   */
  read(cr: ConstantPool, off: number, len: number, _buf?: Uint16Array, _codeOff = -1, _labels?: Label[]): Attribute | undefined {
    const attribute = new Attribute(this.type)
    attribute.value = new Uint8Array(cr.buf.subarray(off, off + len))
    return attribute
  }

  isUnknown(): boolean {
    return true
  }

  isCodeAttribute(): boolean {
    return false
  }

  getLabels(): Label[] | undefined {
    return undefined
  }
}
