import type { Attribute } from './Attribute.ts'
import type { Label } from './Label.ts'
import type { TypePath } from './TypePath.ts'

/**
 * What a value on the stack or in a local variable is: one of the numbers 0 (top), 1 (integer), 2 (float), 3 (double),
 * 4 (long), 5 (null) and 6 (this, before its constructor has run); the name of a class; or, for an object that is not
 * constructed yet, the label of the instruction that made it.
 */
export type FrameElement = number | string | Label

/** Where the reader stands in one pass over a class. */
export class Context {
  /** Where the entries of the class's bootstrap methods start. */
  bootstrapMethods: number[] = []

  // The method that is being read.
  access = 0
  name = ''
  desc = ''
  /** The labels of its code, each at its offset. */
  labels: Label[] = []

  // The type annotation that is being read.
  typeRef = 0
  typePath?: TypePath
  /** For an annotation of a local variable: where the variable lives. */
  start: Label[] = []
  end: Label[] = []
  index: number[] = []

  // The current frame of the stack map.
  offset = 0
  mode = 0
  localCount = 0
  localDiff = 0
  local: FrameElement[] = []
  stackCount = 0
  stack: FrameElement[] = []

  constructor(
    readonly attrs: Attribute[],
    readonly flags: number,
    /** Where texts are decoded. */
    readonly buffer: Uint16Array,
  ) {}
}
