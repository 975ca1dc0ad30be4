/** The target of a type annotation in 32 bits: its sort in the highest byte, and then values that depend on the sort. */
export class TypeReference {
  /**
   * These sorts are all below 0x80, so a sort shifted into the highest byte leaves the number
   * positive.
   */
  static readonly CLASS_TYPE_PARAMETER = 0x00
  static readonly METHOD_TYPE_PARAMETER = 0x01
  static readonly CLASS_EXTENDS = 0x10
  static readonly CLASS_TYPE_PARAMETER_BOUND = 0x11
  static readonly METHOD_TYPE_PARAMETER_BOUND = 0x12
  static readonly FIELD = 0x13
  static readonly METHOD_RETURN = 0x14
  static readonly METHOD_RECEIVER = 0x15
  static readonly METHOD_FORMAL_PARAMETER = 0x16
  static readonly THROWS = 0x17
  static readonly LOCAL_VARIABLE = 0x40
  static readonly RESOURCE_VARIABLE = 0x41
  static readonly EXCEPTION_PARAMETER = 0x42
  static readonly INSTANCEOF = 0x43
  static readonly NEW = 0x44
  static readonly CONSTRUCTOR_REFERENCE = 0x45
  static readonly METHOD_REFERENCE = 0x46
  static readonly CAST = 0x47
  static readonly CONSTRUCTOR_INVOCATION_TYPE_ARGUMENT = 0x48
  static readonly METHOD_INVOCATION_TYPE_ARGUMENT = 0x49
  static readonly CONSTRUCTOR_REFERENCE_TYPE_ARGUMENT = 0x4a
  static readonly METHOD_REFERENCE_TYPE_ARGUMENT = 0x4b

  constructor(readonly value: number) {}

  static newTypeReference(sort: number) {
    return new TypeReference(sort << 24)
  }

  static newTypeParameterReference(sort: number, paramIndex: number) {
    return new TypeReference((sort << 24) | (paramIndex << 16))
  }

  /**
   * Sort 0x11, parameter 1 and bound 2 give 0x11010200. Both indexes must lie in 0 to 255: nothing
   * masks them, and a larger one would change the bits of its neighbour.
   */
  static newTypeParameterBoundReference(sort: number, paramIndex: number, boundIndex: number) {
    return new TypeReference((sort << 24) | (paramIndex << 16) | (boundIndex << 8))
  }

  /**
   * Refers to a super type in the declaration of a class.
   * @param itfIndex index of the interface, or -1 for the super class
   */
  static newSuperTypeReference(itfIndex: number) {
    // Without the mask, the sign bits of -1 would overwrite the sort. With it, the super class
    // becomes 0x10ffff00.
    return new TypeReference((TypeReference.CLASS_EXTENDS << 24) | ((itfIndex & 0xffff) << 8))
  }

  static newFormalParameterReference(paramIndex: number) {
    return new TypeReference((TypeReference.METHOD_FORMAL_PARAMETER << 24) | (paramIndex << 16))
  }

  static newExceptionReference(exceptionIndex: number) {
    return new TypeReference((TypeReference.THROWS << 24) | (exceptionIndex << 8))
  }

  /**
   * The index takes the two middle bytes, so it may go up to 65535: block 300 gives 0x42012c00.
   */
  static newTryCatchReference(tryCatchBlockIndex: number) {
    return new TypeReference((TypeReference.EXCEPTION_PARAMETER << 24) | (tryCatchBlockIndex << 8))
  }

  /**
   * The index sits in the lowest byte, unlike the other indexes, and must not exceed 255.
   */
  static newTypeArgumentReference(sort: number, argIndex: number) {
    return new TypeReference((sort << 24) | argIndex)
  }

  getValue() {
    return this.value
  }

  /**
   * The unsigned shift keeps the result in 0 to 255, even for a value whose highest bit is set.
   */
  getSort() {
    return this.value >>> 24
  }

  /**
   * No getter checks the sort, so callers must look at getSort first. On a reference to the super
   * class, this one would return 255, a part of the other index.
   */
  getTypeParameterIndex() {
    return (this.value >> 16) & 0xff
  }

  getTypeParameterBoundIndex() {
    return (this.value >> 8) & 0xff
  }

  /** Index of the interface, or 65535 for the super class. */
  getSuperTypeIndex() {
    return (this.value >> 8) & 0xffff
  }

  getFormalParameterIndex() {
    return (this.value >> 16) & 0xff
  }

  /**
   * Reads 16 bits where getTypeParameterBoundIndex reads 8, because here no parameter index lies
   * above.
   */
  getExceptionIndex() {
    return (this.value >> 8) & 0xffff
  }

  getTryCatchBlockIndex() {
    return (this.value >> 8) & 0xffff
  }

  getTypeArgumentIndex() {
    return this.value & 0xff
  }
}
