/*
 * Decodes the frames of a stack map one by one into a shared `Context`. Compressed frames are
 * stored as changes to the one before, so they must be read in order, and the context's position
 * and local count carry over between calls. `getImplicitFrame` supplies the locals at the method's
 * start, on which later frames build. The reading methods take an offset and return the one after
 * what they read, which the next step continues from.
 */
import { AnnotationReader } from './AnnotationReader.ts'
import {
  APPEND_FRAME,
  CHOP_FRAME,
  FULL_FRAME,
  RESERVED,
  SAME_FRAME_EXTENDED,
  SAME_LOCALS_1_STACK_ITEM_FRAME,
  SAME_LOCALS_1_STACK_ITEM_FRAME_EXTENDED,
} from './constants.ts'
import type { Context, FrameElement } from './Context.ts'
import type { Label } from './Label.ts'
import { Type } from './Type.ts'

const ACC_STATIC = 8
const UNINITIALIZED_THIS = 6
const LAST_SIMPLE_TYPE = 6
const OBJECT = 7

/** Types of stack map frames, as visitors get them. */
const FULL = 0
const APPEND = 1
const CHOP = 2
const SAME = 3
const SAME1 = 4

/** Reads stack maps: the types of the local variables and the stack at certain positions of the code. */
export class FrameReader extends AnnotationReader {
  /** Reads one frame into the context, which holds the previous frame, and returns the offset after it. */
  protected readFrame(offset: number, isCompressed: boolean, isExpanded: boolean, frame: Context): number {
    const type = isCompressed ? this.readByte(offset++) : FULL_FRAME
    // Uncompressed frames store absolute positions. Starting at -1 cancels the 1 that `#moveFrame`
    // adds: a delta of 12 gives -1 + 12 + 1 = 12.
    if (!isCompressed) frame.offset = -1
    frame.localDiff = 0
    // Stays 0 for frames that list no stack entries. Old entries remain in the array, so only the
    // count tells which are valid.
    frame.stackCount = 0
    if (type < SAME_LOCALS_1_STACK_ITEM_FRAME) {
      frame.mode = SAME
      return this.#moveFrame(frame, type, offset)
    }
    if (type < RESERVED) {
      frame.mode = SAME1
      offset = this.#readStack(1, offset, frame)
      // The type itself holds the delta: 70 - 64 = 6.
      return this.#moveFrame(frame, type - SAME_LOCALS_1_STACK_ITEM_FRAME, offset)
    }

    const delta = this.readUnsignedShort(offset)
    offset += 2
    // Must be tested before `APPEND_FRAME`, since 255 also satisfies that range check.
    if (type === FULL_FRAME) {
      frame.mode = FULL
      frame.localCount = 0
      frame.localDiff = this.readUnsignedShort(offset)
      offset = this.#readLocals(frame.localDiff, 0, offset + 2, frame)
      offset = this.#readStack(this.readUnsignedShort(offset), offset + 2, frame)
    } else if (type >= APPEND_FRAME) {
      frame.mode = APPEND
      frame.localDiff = type - SAME_FRAME_EXTENDED
      // Expanded frames keep all locals, so new ones go after the existing ones. Otherwise the
      // array holds just the added ones, from index 0. Type 253 adds 253 - 251 = 2.
      offset = this.#readLocals(frame.localDiff, isExpanded ? frame.localCount : 0, offset, frame)
    } else if (type === SAME_FRAME_EXTENDED) {
      frame.mode = SAME
    } else if (type >= CHOP_FRAME) {
      frame.mode = CHOP
      // Type 249 removes 251 - 249 = 2 locals.
      frame.localDiff = SAME_FRAME_EXTENDED - type
      frame.localCount -= frame.localDiff
    } else if (type === SAME_LOCALS_1_STACK_ITEM_FRAME_EXTENDED) {
      frame.mode = SAME1
      offset = this.#readStack(1, offset, frame)
    } else {
      throw new Error(`The class file is damaged: a stack map has a frame of the unknown type ${type}.`)
    }
    return this.#moveFrame(frame, delta, offset)
  }

  /** Reads the type of one local variable or stack entry, and returns the offset after it. */
  protected readFrameType(frame: FrameElement[], index: number, offset: number, buffer: Uint16Array, labels: Label[]): number {
    // Without this check, writing past the end would silently lengthen the array.
    if (!(index >= 0 && index < frame.length)) {
      throw new Error('The class file is damaged: a stack map has more entries than the method has room for.')
    }
    const tag = this.readByte(offset)
    if (tag <= LAST_SIMPLE_TYPE) {
      frame[index] = tag
      return offset + 1
    }
    const isObject = tag === OBJECT
    // Both forms take three bytes: the tag, then a class index or the offset of a `new`
    // instruction.
    frame[index] = isObject ? this.readClass(offset + 1, buffer) : this.readLabel(this.readUnsignedShort(offset + 1), labels)
    return offset + 3
  }

  /** Fills the frame with the types at the method's start: `this` and the arguments. */
  protected getImplicitFrame(frame: Context): void {
    const locals: FrameElement[] = Type.getArgumentTypes(frame.desc).map(toFrameElement)
    if (!(frame.access & ACC_STATIC)) {
      // The index of the class's own name follows the two bytes of access flags.
      locals.unshift(frame.name === '<init>' ? UNINITIALIZED_THIS : this.readClass(this.header + 2, frame.buffer))
    }
    if (locals.length > frame.local.length) {
      throw new Error('The class file is damaged: a method has more arguments than local variables.')
    }
    for (const [index, local] of locals.entries()) frame.local[index] = local
    // Counts entries, not slots: a long or double argument is one entry here.
    frame.localCount = locals.length
  }

  #readLocals(count: number, first: number, offset: number, frame: Context): number {
    for (let index = 0; index < count; index++) {
      offset = this.readFrameType(frame.local, first + index, offset, frame.buffer, frame.labels)
    }
    frame.localCount += count
    return offset
  }

  #readStack(count: number, offset: number, frame: Context): number {
    for (let index = 0; index < count; index++) {
      offset = this.readFrameType(frame.stack, index, offset, frame.buffer, frame.labels)
    }
    frame.stackCount = count
    return offset
  }

  #moveFrame(frame: Context, delta: number, end: number): number {
    // Compressed deltas are one less than the distance: after a frame at 12, a delta of 5 leads to
    // 18.
    frame.offset += delta + 1
    this.readLabel(frame.offset, frame.labels)
    return end
  }
}

function toFrameElement(type: Type): FrameElement {
  switch (type.sort) {
    case Type.FLOAT:
      return 2
    case Type.DOUBLE:
      return 3
    case Type.LONG:
      return 4
    case Type.ARRAY:
    case Type.OBJECT:
      return type.internalName
    default:
      // Boolean, byte, char and short are integers to the stack map, like int.
      return 1
  }
}
