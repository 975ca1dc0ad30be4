/*
 * Turns the content of a "Code" attribute into calls of a `MethodVisitor`, in two passes over the
 * instructions. The first pass and then the tables after the code create a label for every offset
 * that something refers to. The second pass visits the instructions in order and puts labels, line
 * numbers, stack map frames and annotations between them at their offsets. `context.labels`,
 * indexed by the offset within the code, connects the passes, so it must be complete before the
 * second one starts. The context also holds the frame that is due next, while a `Code` object
 * keeps what belongs to a single method.
 */
import type { Attribute } from './Attribute.ts'
import {
  ASM_LABEL_INSN,
  EXPAND_ASM_INSNS,
  EXPAND_FRAMES,
  F_INSERT,
  FIELDORMETH_INSN,
  IINC_INSN,
  IMPLVAR_INSN,
  INDYMETH_INSN,
  ITFMETH_INSN,
  LABEL_INSN,
  LABELW_INSN,
  LDC_INSN,
  LDCW_INSN,
  LOOK_INSN,
  MULTIANEWARRAY_INSN,
  NOARG_INSN,
  SBYTE_INSN,
  SHORT_INSN,
  SKIP_DEBUG,
  SKIP_FRAMES,
  TABL_INSN,
  TYPE,
  TYPE_INSN,
  VAR_INSN,
  WIDE_INSN,
} from './constants.ts'
import type { Constant } from './ConstantPool.ts'
import type { Context } from './Context.ts'
import { FrameReader } from './FrameReader.ts'
import type { Handle } from './Handle.ts'
import { Label } from './Label.ts'
import type { MethodVisitor } from './MethodVisitor.ts'
import { TypeReference } from './TypeReference.ts'

/**
 * Opcodes of the Java virtual machine that are compared or calculated with below.
 */
const IINC = 132
const GOTO = 167
const JSR = 168
const INVOKEVIRTUAL = 182
const NEW = 187
const IFNULL = 198
const GOTO_W = 200
/**
 * Tag of an object whose constructor has not run. Two bytes follow it with the offset of the `new`
 * instruction.
 */
const OBJECT_IN_STACK_MAP = 8

/** Position of a method's code in the class file, and the contents of its attributes. */
interface Code {
  /**
   * Positions in the whole file. Labels, frames and annotations count from `start` instead, so the
   * two must not be mixed.
   */
  start: number
  end: number
  /**
   * Offset of the table's number of entries. Missing if there is no table or debug information is
   * not wanted.
   */
  variables?: number
  /**
   * Noted even if debug information is not wanted, but read only together with `variables`.
   */
  variableTypes?: number
  frames?: StackMap
  visibleAnnotations: CodeAnnotations
  invisibleAnnotations: CodeAnnotations
  /** Attributes that the caller has passed to `accept`. */
  others: Attribute[]
}

interface StackMap {
  /**
   * Whether frames are stored as differences from the one before, as in a `StackMapTable`, or
   * whole, as in a `StackMap`.
   */
  isCompressed: boolean
  /** Offset of the next frame of the stack map. */
  next: number
  /**
   * Frames still to be read, not counting the one in the context.
   */
  remaining: number
  /** Whether the frame in the context has not been visited yet. */
  isPending: boolean
}

interface CodeAnnotations {
  isVisible: boolean
  /**
   * Offsets of the annotations in the file. Those on instructions are expected in ascending order
   * of their code offset, since `current` only moves forward.
   */
  starts: number[]
  /** Index of the next annotation to be visited. */
  current: number
}

/**
 * The context is used for one method after another. `readCode` therefore replaces the labels each
 * time, and the frame state whenever there is a stack map to read.
 */
export class CodeReader extends FrameReader {
  /**
   * Reads a method's code.
   * @param offset offset of the content of the "Code" attribute
   */
  protected readCode(methodVisitor: MethodVisitor, context: Context, offset: number): void {
    // The instructions follow after 8 bytes: two for the stack size, two for the number of local
    // variables and four for the length.
    const maxStack = this.readUnsignedShort(offset)
    const maxLocals = this.readUnsignedShort(offset + 2)
    const length = this.readInt(offset + 4)
    const code: Code = {
      start: offset + 8,
      end: offset + 8 + length,
      visibleAnnotations: { isVisible: true, starts: [], current: 0 },
      invisibleAnnotations: { isVisible: false, starts: [], current: 0 },
      others: [],
    }
    // The attribute's length precedes its content.
    if (length < 0 || code.end > offset + this.readInt(offset - 4)) {
      throw new Error('The class file is damaged: the code of a method is cut off.')
    }

    // Labels may stand at any offset from 0 to `length`, since ranges of variables and handlers
    // can end behind the last instruction.
    context.labels = new Array(length + 2)
    // Jump targets and exception handlers get their labels before the debug tables are read.
    // `#readDebugLabel` relies on this to tell which labels serve nothing but debugging.
    this.#makeLabels(code, context.labels)
    const attributes = this.#readExceptionTable(methodVisitor, context, code.end)
    this.#readCodeAttributes(methodVisitor, context, code, attributes, offset)
    if (code.frames) this.#startFrames(context, maxLocals, maxStack)

    // An empty whole frame comes first in this mode, and only the number of local variables is
    // filled in.
    if (context.flags & EXPAND_ASM_INSNS) methodVisitor.visitFrame(-1, maxLocals, undefined, 0, undefined)
    for (let position = code.start; position < code.end;) {
      const codeOffset = position - code.start
      // The order within a round matters: a label must precede the frame and the instruction at
      // its offset. `#visitFrames` must also have moved on to the next frame before the
      // instruction is visited, because `#visitFarJump` checks where that one is.
      this.#visitLabel(methodVisitor, context, codeOffset)
      if (code.frames) this.#visitFrames(methodVisitor, context, code.frames, codeOffset)
      position = this.#visitInstruction(methodVisitor, context, code, position)
      this.#visitInstructionAnnotations(methodVisitor, context, code.visibleAnnotations, codeOffset)
      this.#visitInstructionAnnotations(methodVisitor, context, code.invisibleAnnotations, codeOffset)
    }
    // The loop ends before this offset, so a label behind the last instruction needs its own call.
    const labelAtEnd = context.labels[length]
    if (labelAtEnd) methodVisitor.visitLabel(labelAtEnd)

    // Variables and their annotations refer to ranges between labels, so they follow when all
    // labels have been visited.
    this.#visitLocalVariables(methodVisitor, context, code)
    this.#visitVariableAnnotations(methodVisitor, context, code.visibleAnnotations)
    this.#visitVariableAnnotations(methodVisitor, context, code.invisibleAnnotations)
    for (const attribute of code.others.reverse()) methodVisitor.visitAttribute(attribute)
    methodVisitor.visitMaxs(maxStack, maxLocals)
  }

  /**
   * Reads all instructions once and creates a label for each target of a jump. Throws for damaged code, so that visiting the
   * instructions later never reads outside of it.
   */
  #makeLabels({ start, end }: Code, labels: Label[]): void {
    let position = start
    while (position < end) {
      const offset = position - start
      const opcode = this.readByte(position)
      // `TYPE` sorts the opcodes by the layout of their operands, which determines how far to move
      // on.
      switch (TYPE[opcode]) {
        case NOARG_INSN:
        case IMPLVAR_INSN:
          position += 1
          break
        case SBYTE_INSN:
        case VAR_INSN:
        case LDC_INSN:
          position += 2
          break
        case SHORT_INSN:
        case LDCW_INSN:
        case IINC_INSN:
        case TYPE_INSN:
        case FIELDORMETH_INSN:
          position += 3
          break
        case MULTIANEWARRAY_INSN:
          position += 4
          break
        case ITFMETH_INSN:
        case INDYMETH_INSN:
          position += 5
          break
        case LABEL_INSN:
          // Jumps are relative to the start of their own instruction and can go backwards, so the
          // distance is signed. A distance of 3 at offset 5 gives 8.
          this.readLabel(offset + this.readShort(position + 1), labels)
          position += 3
          break
        case ASM_LABEL_INSN:
          // The distance of these jumps is unsigned, so they only go forwards but reach twice as
          // far.
          this.readLabel(offset + this.readUnsignedShort(position + 1), labels)
          position += 3
          break
        case LABELW_INSN:
          this.readLabel(offset + this.readInt(position + 1), labels)
          position += 5
          break
        case WIDE_INSN:
          // The widened increment has two bytes for the variable and two for the amount. The other
          // widened instructions have only the variable.
          position += this.readByte(position + 1) === IINC ? 6 : 4
          break
        case TABL_INSN: {
          const operands = endOfPadding(position, start)
          // After the default target come the lowest and the highest key, then one target for each
          // key between them. Keys from 1 to 3 give a count of 3, and the instruction ends 24
          // bytes after `operands`.
          const count = this.readInt(operands + 8) - this.readInt(operands + 4) + 1
          position = operands + 12 + 4 * count
          // Checked before the first target is read, since a damaged count could ask for billions
          // of labels.
          if (count < 0 || position > end) throw new Error('The class file is damaged: a switch is larger than its method.')
          this.readLabel(offset + this.readInt(operands), labels)
          // Targets count from the opcode of the switch, not from their own place in the table.
          for (let target = operands + 12; target < position; target += 4) this.readLabel(offset + this.readInt(target), labels)
          break
        }
        case LOOK_INSN: {
          const operands = endOfPadding(position, start)
          // After the default target and this number come pairs of a key and a target, four bytes
          // each. Only the targets need labels.
          const count = this.readInt(operands + 4)
          position = operands + 8 + 8 * count
          if (count < 0 || position > end) throw new Error('The class file is damaged: a switch is larger than its method.')
          this.readLabel(offset + this.readInt(operands), labels)
          for (let pair = operands + 8; pair < position; pair += 8) this.readLabel(offset + this.readInt(pair + 4), labels)
          break
        }
        default:
          // The length of an unknown instruction cannot be told, so there is no way to go on.
          // `#visitInstruction` relies on never meeting one.
          throw new Error(`The class file is damaged: a method has the unknown instruction ${opcode}.`)
      }
    }
    // The operands of the last instruction may reach past the end, which shows only here.
    if (position !== end) throw new Error('The class file is damaged: the last instruction of a method is cut off.')
  }

  /** Visits the exception handlers and returns the offset after their table. */
  #readExceptionTable(methodVisitor: MethodVisitor, { labels, buffer }: Context, offset: number): number {
    const count = this.readUnsignedShort(offset)
    offset += 2
    // Each entry takes 8 bytes: start, end, handler and the class of the exception. The handlers
    // are visited before any instruction, when their labels have no position for the visitor yet.
    for (let handler = 0; handler < count; handler++, offset += 8) {
      methodVisitor.visitTryCatchBlock(
        this.readLabel(this.readUnsignedShort(offset), labels),
        this.readLabel(this.readUnsignedShort(offset + 2), labels),
        this.readLabel(this.readUnsignedShort(offset + 4), labels),
        this.readClass(offset + 6, buffer),
      )
    }
    return offset
  }

  #readCodeAttributes(methodVisitor: MethodVisitor, context: Context, code: Code, offset: number, codeOffset: number): void {
    const wantsDebug = !(context.flags & SKIP_DEBUG)
    const wantsFrames = !(context.flags & SKIP_FRAMES)
    let remaining = this.readUnsignedShort(offset)
    for (offset += 2; remaining > 0; remaining--) {
      const name = this.readUTF8(offset, context.buffer)
      const content = offset + 6
      const end = this.endOfAttribute(offset)
      switch (name) {
        case 'LocalVariableTable':
          if (wantsDebug) {
            // Labels for both ends of every variable are created now, while the variables
            // themselves are visited after the code.
            code.variables = content
            this.#labelLocalVariables(content, context.labels)
          }
          break
        case 'LocalVariableTypeTable':
          code.variableTypes = content
          break
        case 'LineNumberTable':
          if (wantsDebug) this.#labelLines(content, context.labels)
          break
        case 'RuntimeVisibleTypeAnnotations':
          // Only the starts are kept. The annotations on instructions and on variables are visited
          // at different times later.
          code.visibleAnnotations.starts = this.readTypeAnnotations(methodVisitor, context, content, true)
          break
        case 'RuntimeInvisibleTypeAnnotations':
          code.invisibleAnnotations.starts = this.readTypeAnnotations(methodVisitor, context, content, false)
          break
        case 'StackMapTable':
        case 'StackMap':
          if (wantsFrames) {
            const isCompressed = name === 'StackMapTable'
            // The frame counts as pending although none has been read. The offset of -1 that
            // `#startFrames` sets makes `#visitFrames` read the first one.
            code.frames = { isCompressed, next: content + 2, remaining: this.readUnsignedShort(content), isPending: true }
            this.#labelNewObjects(code, content + 2, end, context.labels)
          }
          break
        default:
          // Inside code only attributes that the caller has passed in are read. Others are
          // dropped, while classes, fields and methods report them with their bytes.
          for (const known of context.attrs) {
            if (known.type !== name) continue
            const attribute = known.read(this, content, end - content, context.buffer, codeOffset, context.labels)
            if (attribute) code.others.push(attribute)
          }
      }
      offset = end
    }
  }

  #labelLocalVariables(offset: number, labels: Label[]): void {
    const end = offset + 2 + 10 * this.readUnsignedShort(offset)
    for (offset += 2; offset < end; offset += 10) {
      // An entry of 10 bytes starts with the first offset and the length of the range. A start of
      // 2 and a length of 5 need labels at 2 and 7.
      const start = this.readUnsignedShort(offset)
      this.#readDebugLabel(start, labels)
      this.#readDebugLabel(start + this.readUnsignedShort(offset + 2), labels)
    }
  }

  #labelLines(offset: number, labels: Label[]): void {
    const end = offset + 2 + 4 * this.readUnsignedShort(offset)
    for (offset += 2; offset < end; offset += 4) {
      let label = this.#readDebugLabel(this.readUnsignedShort(offset), labels)
      while (label.line > 0) label = label.next ??= new Label()
      label.line = this.readUnsignedShort(offset + 2)
    }
  }

  /**
   * A frame refers to an object whose constructor has not run by the label of its `new` instruction, which has to exist before
   * the instructions are visited. To avoid parsing all frames twice, every byte sequence that looks like such an entry gets one.
   */
  #labelNewObjects(code: Code, offset: number, end: number, labels: Label[]): void {
    // An entry takes three bytes, so the search stops where fewer are left.
    for (; offset < end - 2; offset++) {
      if (this.buf[offset] !== OBJECT_IN_STACK_MAP) continue
      const position = code.start + this.readUnsignedShort(offset + 1)
      // The bytes may look like an entry by accident. Looking for a `new` instruction at the
      // position rules out most of these cases, and any other just adds a label that nothing
      // refers to.
      if (position < code.end && this.buf[position] === NEW) this.readLabel(position - code.start, labels)
    }
  }

  #startFrames(frame: Context, maxLocals: number, maxStack: number): void {
    // -1 stands for the time before the first frame, so that this state is not visited as a frame.
    frame.offset = -1
    frame.mode = 0
    frame.localCount = 0
    frame.localDiff = 0
    frame.stackCount = 0
    // Both arrays have room for the largest frame of the method. The counts tell how many entries
    // are in use.
    frame.local = new Array(maxLocals)
    frame.stack = new Array(maxStack)
    // Whole frames are built up from the one at the start of the method, which is not stored in
    // the file but follows from the context.
    if (frame.flags & EXPAND_FRAMES) this.getImplicitFrame(frame)
  }

  #visitLabel(methodVisitor: MethodVisitor, { labels, flags }: Context, offset: number): void {
    const label = labels[offset]
    if (!label) return
    // The chain of further lines is taken off first, so the visitor gets a label without it.
    let next = label.next
    label.next = undefined
    methodVisitor.visitLabel(label)
    if (flags & SKIP_DEBUG || label.line === 0) return
    methodVisitor.visitLineNumber(label.line, label)
    // The chained labels only carry numbers and are never visited, so all lines are reported for
    // the one label that has a position.
    for (; next; next = next.next) methodVisitor.visitLineNumber(next.line, label)
  }

  /** Visits the frame at this offset and reads the next one into the context. */
  #visitFrames(methodVisitor: MethodVisitor, frame: Context, frames: StackMap, offset: number): void {
    const isExpanded = (frame.flags & EXPAND_FRAMES) !== 0
    // Can run twice at offset 0: the first round only reads a frame, and if that one belongs to 0,
    // the second visits it and reads the next.
    while (frames.isPending && (frame.offset === offset || frame.offset === -1)) {
      if (frame.offset !== -1) {
        const isWhole = !frames.isCompressed || isExpanded
        // -1 marks a whole frame with all its locals. Otherwise the visitor gets the kind of
        // change and the number of locals that it concerns.
        const type = isWhole ? -1 : frame.mode
        methodVisitor.visitFrame(type, isWhole ? frame.localCount : frame.localDiff, frame.local, frame.stackCount, frame.stack)
      }
      if (frames.remaining > 0) {
        frames.remaining--
        frames.next = this.readFrame(frames.next, frames.isCompressed, isExpanded, frame)
      } else {
        // The context still holds the last frame. Without this step the loop would visit it
        // forever.
        frames.isPending = false
      }
    }
  }

  /** Visits one instruction and returns the position after it. */
  #visitInstruction(methodVisitor: MethodVisitor, context: Context, code: Code, position: number): number {
    const { labels, buffer } = context
    const { buf } = this
    const offset = position - code.start
    const opcode = buf[position]
    const operand = position + 1
    switch (TYPE[opcode]) {
      case NOARG_INSN:
        methodVisitor.visitInsn(opcode)
        return position + 1
      case IMPLVAR_INSN: {
        // Short opcodes for the variables 0 to 3: four for each of the five loads from 21 on, and for each of the five stores from 54 on.
        const [general, short] = opcode > 54 ? [54, opcode - 59] : [21, opcode - 26]
        // Opcode 42 is 16 above 26, which gives 21 + 4 = 25 and the variable 0. Opcode 61 is 2
        // above 59, which gives 54 and the variable 2.
        methodVisitor.visitVarInsn(general + (short >> 2), short & 3)
        return position + 1
      }
      case LABEL_INSN:
        methodVisitor.visitJumpInsn(opcode, labels[offset + this.readShort(operand)])
        return position + 3
      case LABELW_INSN: {
        const isKept = context.flags & EXPAND_ASM_INSNS
        // Unless the wide form is to be kept, 200 becomes the ordinary goto 167, and 201 becomes
        // 168. The label is the same, so nothing is lost.
        methodVisitor.visitJumpInsn(isKept ? opcode : opcode - (GOTO_W - GOTO), labels[offset + this.readInt(operand)])
        return position + 5
      }
      case ASM_LABEL_INSN:
        this.#visitFarJump(methodVisitor, context, code, opcode, offset, labels[offset + this.readUnsignedShort(operand)])
        return position + 3
      case WIDE_INSN: {
        const variable = this.readUnsignedShort(position + 2)
        // The widened opcode follows the prefix, then the variable in two bytes instead of one.
        if (buf[operand] === IINC) {
          methodVisitor.visitIincInsn(variable, this.readShort(position + 4))
          return position + 6
        }
        methodVisitor.visitVarInsn(buf[operand], variable)
        return position + 4
      }
      case TABL_INSN: {
        const operands = endOfPadding(position, code.start)
        const min = this.readInt(operands + 4)
        const max = this.readInt(operands + 8)
        // The first pass has checked that this lies within the code, and has created every label
        // that is looked up here.
        const end = operands + 12 + 4 * (max - min + 1)
        const targets: Label[] = []
        for (let target = operands + 12; target < end; target += 4) targets.push(labels[offset + this.readInt(target)])
        methodVisitor.visitTableSwitchInsn(min, max, labels[offset + this.readInt(operands)], targets)
        return end
      }
      case LOOK_INSN: {
        const operands = endOfPadding(position, code.start)
        const end = operands + 8 + 8 * this.readInt(operands + 4)
        const keys: number[] = []
        const targets: Label[] = []
        for (let pair = operands + 8; pair < end; pair += 8) {
          keys.push(this.readInt(pair))
          targets.push(labels[offset + this.readInt(pair + 4)])
        }
        methodVisitor.visitLookupSwitchInsn(labels[offset + this.readInt(operands)], keys, targets)
        return end
      }
      case VAR_INSN:
        methodVisitor.visitVarInsn(opcode, buf[operand])
        return position + 2
      case SBYTE_INSN:
        // Operands of this kind are signed: the byte 255 stands for -1.
        methodVisitor.visitIntInsn(opcode, toSignedByte(buf[operand]))
        return position + 2
      case SHORT_INSN:
        methodVisitor.visitIntInsn(opcode, this.readShort(operand))
        return position + 3
      case LDC_INSN:
        methodVisitor.visitLdcInsn(this.readConst(buf[operand], buffer))
        return position + 2
      case LDCW_INSN:
        methodVisitor.visitLdcInsn(this.readConst(this.readUnsignedShort(operand), buffer))
        return position + 3
      case FIELDORMETH_INSN:
      case ITFMETH_INSN: {
        // The pool entry of a field or method starts with its class, and another index leads to
        // its name and descriptor.
        const member = this.offsetOf(this.readUnsignedShort(operand))
        const owner = this.readClass(member, buffer)
        const nameAndType = this.nameAndTypeOf(member)
        const name = this.readUTF8(nameAndType, buffer)
        const desc = this.readUTF8(nameAndType + 2, buffer)
        // The opcodes below `INVOKEVIRTUAL` in this group read and write fields.
        if (opcode < INVOKEVIRTUAL) methodVisitor.visitFieldInsn(opcode, owner, name, desc)
        else methodVisitor.visitMethodInsn(opcode, owner, name, desc, this.isInterfaceMember(member))
        // Calls of interface methods have two more bytes after the index, which carry nothing that
        // the visitor needs.
        return position + (TYPE[opcode] === ITFMETH_INSN ? 5 : 3)
      }
      case INDYMETH_INSN:
        this.#visitInvokeDynamic(methodVisitor, context, this.offsetOf(this.readUnsignedShort(operand)))
        return position + 5
      case TYPE_INSN:
        methodVisitor.visitTypeInsn(opcode, this.readClass(operand, buffer))
        return position + 3
      case IINC_INSN:
        methodVisitor.visitIincInsn(buf[operand], toSignedByte(buf[position + 2]))
        return position + 3
      // Only the creation of arrays with several dimensions is left, since `#makeLabels` has
      // refused unknown opcodes. Its last byte is the number of dimensions.
      default:
        methodVisitor.visitMultiANewArrayInsn(this.readClass(operand, buffer), buf[position + 3])
        return position + 4
    }
  }

  #visitInvokeDynamic(methodVisitor: MethodVisitor, { bootstrapMethods, buffer }: Context, call: number): void {
    // The call's pool entry starts with an index into the list that `ClassReader` has filled
    // before reading any method.
    const bootstrap = bootstrapMethods[this.readUnsignedShort(call)]
    if (bootstrap === undefined) throw new Error('The class file is damaged: a call has no bootstrap method.')
    const bootstrapArguments: Constant[] = []
    // A bootstrap method starts with its handle and the number of its arguments, which follow with
    // two bytes each.
    const end = bootstrap + 4 + 2 * this.readUnsignedShort(bootstrap + 2)
    for (let argument = bootstrap + 4; argument < end; argument += 2) {
      bootstrapArguments.push(this.readConst(this.readUnsignedShort(argument), buffer))
    }
    const nameAndType = this.nameAndTypeOf(call)
    methodVisitor.visitInvokeDynamicInsn(
      this.readUTF8(nameAndType, buffer),
      this.readUTF8(nameAndType + 2, buffer),
      this.readConst(this.readUnsignedShort(bootstrap), buffer) as Handle,
      bootstrapArguments,
    )
  }

  /**
   * The opcodes from 202 on are jumps whose target is too far away for 16 bits. A conditional jump is replaced by the opposite
   * condition, which jumps over a wide goto.
   */
  #visitFarJump(methodVisitor: MethodVisitor, context: Context, code: Code, farOpcode: number, offset: number, target: Label): void {
    // 202 to 217 stand for 153 to 168, and 218 and 219 for 198 and 199.
    const opcode = farOpcode < 218 ? farOpcode - 49 : farOpcode - 20
    if (opcode === GOTO || opcode === JSR) {
      // Jumps without a condition have a wide form of their own: 167 becomes 200, and 168 becomes
      // 201.
      methodVisitor.visitJumpInsn(opcode + (GOTO_W - GOTO), target)
      return
    }
    // Opposite conditions are neighbours. Up to 166 the pairs start with an odd number, hence the
    // shift by one: 153 gives (154 ^ 1) - 1 = 154, and 154 gives 153. The pair 198 and 199 starts
    // with an even number.
    const opposite = opcode < IFNULL ? ((opcode + 1) ^ 1) - 1 : opcode ^ 1
    // This label is not in `context.labels`, as it belongs to the inserted jump alone and is
    // visited right after it.
    const next = new Label()
    methodVisitor.visitJumpInsn(opposite, next)
    methodVisitor.visitJumpInsn(GOTO_W, target)
    methodVisitor.visitLabel(next)
    // The instruction after the jump has become a jump target and so needs a frame. If the next
    // stored frame is for that place, three bytes on, it will be visited there anyway. Otherwise
    // the visitor is asked to insert one.
    const hasFrameThere = code.frames?.isPending && context.offset === offset + 3
    if (code.frames && !hasFrameThere) methodVisitor.visitFrame(F_INSERT, 0, undefined, 0, undefined)
  }

  #visitInstructionAnnotations(methodVisitor: MethodVisitor, context: Context, annotations: CodeAnnotations, offset: number): void {
    const { starts, isVisible } = annotations
    for (; annotations.current < starts.length; annotations.current++) {
      const start = starts[annotations.current]
      // From this kind on, the target starts with the offset of an instruction. Other kinds get
      // -1, which is below every offset, so they are passed over.
      const isOfInstruction = this.readByte(start) >= TypeReference.INSTANCEOF
      const codeOffset = isOfInstruction ? this.readUnsignedShort(start + 1) : -1
      // This annotation belongs to a later instruction. `current` stays on it for the next call.
      if (codeOffset > offset) return
      if (codeOffset !== offset) continue
      const type = this.readAnnotationTarget(context, start)
      const desc = this.readUTF8(type, context.buffer)
      const visitor = methodVisitor.visitInsnAnnotation(context.typeRef, context.typePath, desc, isVisible)
      this.readAnnotationValues(type + 2, context.buffer, true, visitor)
    }
  }

  #visitLocalVariables(methodVisitor: MethodVisitor, { labels, buffer }: Context, code: Code): void {
    if (code.variables === undefined) return
    const signatures = code.variableTypes === undefined ? undefined : this.#readVariableSignatures(code.variableTypes)
    const end = code.variables + 2 + 10 * this.readUnsignedShort(code.variables)
    for (let variable = code.variables + 2; variable < end; variable += 10) {
      const start = this.readUnsignedShort(variable)
      const index = this.readUnsignedShort(variable + 8)
      // Variables share an index if their ranges differ, so the start is part of the key. Both
      // numbers fit in 16 bits, so keys cannot clash: start 2 and index 3 give 131075.
      const signature = signatures?.get(start * 0x10000 + index)
      methodVisitor.visitLocalVariable(
        this.readUTF8(variable + 4, buffer),
        this.readUTF8(variable + 6, buffer),
        signature === undefined ? undefined : this.readUTF8(signature, buffer),
        labels[start],
        labels[start + this.readUnsignedShort(variable + 2)],
        index,
      )
    }
  }

  /** Offset of each local variable's signature, by the variable's start and index. */
  #readVariableSignatures(offset: number): Map<number, number> {
    const signatures = new Map<number, number>()
    const end = offset + 2 + 10 * this.readUnsignedShort(offset)
    for (let entry = offset + 2; entry < end; entry += 10) {
      const key = this.readUnsignedShort(entry) * 0x10000 + this.readUnsignedShort(entry + 8)
      // The first of several entries with the same key wins. The stored offset is that of the
      // signature's index, which is decoded only when a variable asks for it.
      if (!signatures.has(key)) signatures.set(key, entry + 6)
    }
    return signatures
  }

  #visitVariableAnnotations(methodVisitor: MethodVisitor, context: Context, { starts, isVisible }: CodeAnnotations): void {
    for (const start of starts) {
      const sort = this.readByte(start)
      // These two kinds apply to ranges of the code instead of one instruction, so
      // `#visitInstructionAnnotations` has passed over them.
      if (sort !== TypeReference.LOCAL_VARIABLE && sort !== TypeReference.RESOURCE_VARIABLE) continue
      const type = this.readAnnotationTarget(context, start)
      // Reading the target has left the ranges in the context as lists of starts, ends and
      // variable indexes. This `starts` hides the outer one, which holds the annotations.
      const { typeRef, typePath, start: starts, end, index, buffer } = context
      const desc = this.readUTF8(type, buffer)
      const visitor = methodVisitor.visitLocalVariableAnnotation(typeRef, typePath, starts, end, index, desc, isVisible)
      this.readAnnotationValues(type + 2, buffer, true, visitor)
    }
  }

  #readDebugLabel(offset: number, labels: Label[]): Label {
    const isNew = !labels[offset]
    const label = this.readLabel(offset, labels)
    // A label that a jump or a handler already uses is left unmarked, because it matters for more
    // than debugging.
    if (isNew) label.status |= Label.DEBUG
    return label
  }
}

/** Offset after the padding of a switch instruction, whose operands are aligned to four bytes. */
function endOfPadding(position: number, start: number): number {
  // The alignment counts from the start of the code, not of the file. A switch at offset 0 has its
  // operands at 4, and one at offset 3 has them right after the opcode, also at 4.
  return position + 4 - ((position - start) & 3)
}

function toSignedByte(byte: number): number {
  // Moves the byte's top bit to the sign bit and back: 255 becomes -1, and 127 stays 127.
  return (byte << 24) >> 24
}
