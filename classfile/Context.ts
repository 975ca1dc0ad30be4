import type { Attribute } from './Attribute.ts'
import type { Label } from './Label.ts'
import type { TypePath } from './TypePath.ts'

/**
 * Type of a value on the stack or in a local variable. Numbers stand for 0 top, 1 integer, 2 float, 3 double, 4 long, 5 null, and
 * 6 `this` before its constructor has run. A text is the name of a class. A label is that of the `new` instruction of an object
 * whose constructor has not run yet.
 */
export type FrameElement = number | string | Label

/** State of the reader during one pass over a class. */
export class Context {
  /** Offsets of the class's bootstrap methods. */
  bootstrapMethods: number[] = []

  // Access flags, name and descriptor of the current method.
  access = 0
  name = ''
  desc = ''
  /** Labels of the method's code, by offset. */
  labels: Label[] = []

  // Target and path of the current type annotation.
  typeRef = 0
  typePath?: TypePath
  /** For an annotation of a local variable: the ranges in which the variable is valid. */
  start: Label[] = []
  end: Label[] = []
  index: number[] = []

  // Position and content of the current frame of the stack map.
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
    /** Buffer for decoding texts. */
    readonly buffer: Uint16Array,
  ) {}
}
