import type { ConstantPool } from './ConstantPool.ts'
import type { Label } from './Label.ts'

/**
 * The name and bytes of an attribute that the reader does not know. To read such an attribute, extend this class and pass an
 * instance to `ClassReader.accept`. The visitor gets the result of `read`.
 */
export class Attribute {
  value = new Uint8Array()

  constructor(readonly type: string) {}

  /**
   * Reads the attribute from the `len` bytes at `off`. Returns nothing to skip it.
   * @param _codeOff offset of the surrounding code, or -1. Only inside code are there labels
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
