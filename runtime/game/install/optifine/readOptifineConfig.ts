/*
 * Collects the constant values of a class file's fields by name, without loading the class. The
 * reader drives the visitor, which fills `constants` during `accept`, so the record is read
 * afterwards.
 */
import { API_LEVEL_5 } from '#classfile/apiLevel'
import { ClassReader } from '#classfile/ClassReader'
import { ClassVisitor } from '#classfile/ClassVisitor'
import type { Constant } from '#classfile/ConstantPool'
import { SKIP_CODE } from '#classfile/constants'

/** Reads the constants of OptiFine's configuration class, which contain its version. */
export function readOptifineConfig(classFile: Buffer): Record<string, Constant> {
  const visitor = new OptifineVisitor(API_LEVEL_5)
  // Method bodies are skipped, as the field values are stored outside them.
  new ClassReader(classFile).accept(visitor, [], SKIP_CODE)
  return visitor.constants
}

class OptifineVisitor extends ClassVisitor {
  readonly constants: Record<string, Constant> = {}

  override visitField(_access: number, name: string, _desc: string, _signature: string | undefined, value: Constant) {
    this.constants[name] = value
    return undefined
  }
}
