// Tags of the constant pool.
export const UTF8 = 1
export const INT = 3
export const FLOAT = 4
export const LONG = 5
export const DOUBLE = 6
export const CLASS = 7
export const STR = 8
export const FIELD = 9
export const METH = 10
export const IMETH = 11
export const NAME_TYPE = 12
export const HANDLE = 15
export const MTYPE = 16
export const DYNAMIC = 17
export const INDY = 18

// Kinds of instructions. The kind determines the operands after the opcode.
export const NOARG_INSN = 0
export const SBYTE_INSN = 1
export const SHORT_INSN = 2
export const VAR_INSN = 3
export const IMPLVAR_INSN = 4
export const TYPE_INSN = 5
export const FIELDORMETH_INSN = 6
export const ITFMETH_INSN = 7
export const INDYMETH_INSN = 8
export const LABEL_INSN = 9
export const LABELW_INSN = 10
export const LDC_INSN = 11
export const LDCW_INSN = 12
export const IINC_INSN = 13
export const TABL_INSN = 14
export const LOOK_INSN = 15
export const MULTIANEWARRAY_INSN = 16
export const WIDE_INSN = 17
export const ASM_LABEL_INSN = 18

/** The kind of each opcode. */
export const TYPE = new Uint8Array(220)

const opcodesByKind: [kind: number, ...ranges: [first: number, last: number][]][] = [
  [SBYTE_INSN, [16, 16], [188, 188]],
  [SHORT_INSN, [17, 17]],
  [VAR_INSN, [21, 25], [54, 58], [169, 169]],
  [IMPLVAR_INSN, [26, 45], [59, 78]],
  [TYPE_INSN, [187, 187], [189, 189], [192, 193]],
  [FIELDORMETH_INSN, [178, 184]],
  [ITFMETH_INSN, [185, 185]],
  [INDYMETH_INSN, [186, 186]],
  [LABEL_INSN, [153, 168], [198, 199]],
  [LABELW_INSN, [200, 201]],
  [LDC_INSN, [18, 18]],
  [LDCW_INSN, [19, 20]],
  [IINC_INSN, [132, 132]],
  [TABL_INSN, [170, 170]],
  [LOOK_INSN, [171, 171]],
  [MULTIANEWARRAY_INSN, [197, 197]],
  [WIDE_INSN, [196, 196]],
  [ASM_LABEL_INSN, [202, 219]],
]
for (const [kind, ...ranges] of opcodesByKind) {
  for (const [first, last] of ranges) TYPE.fill(kind, first, last + 1)
}

/** Frame type for `visitFrame`: the reader has inserted a jump target, whose frame has to be computed. */
export const F_INSERT = 256

// Access flags for attributes. They lie outside the 16 bits of the class file's own flags.
export const ACC_DEPRECATED = 0x20000
export const ACC_SYNTHETIC_ATTRIBUTE = 0x40000

// First frame type of each range in a stack map. The first range starts at 0.
export const SAME_LOCALS_1_STACK_ITEM_FRAME = 64
export const RESERVED = 128
export const SAME_LOCALS_1_STACK_ITEM_FRAME_EXTENDED = 247
export const CHOP_FRAME = 248
export const SAME_FRAME_EXTENDED = 251
export const APPEND_FRAME = 252
export const FULL_FRAME = 255

// Flags for `ClassReader.accept`.

export const SKIP_CODE = 1
/** Leaves out the source file, line numbers and local variables. */
export const SKIP_DEBUG = 2
/** Leaves out the stack maps. */
export const SKIP_FRAMES = 4
/** Reports every stack map frame with all its locals, in place of the changes. */
export const EXPAND_FRAMES = 8
/** Keeps the opcodes of wide jumps, and reports a frame before the code. */
export const EXPAND_ASM_INSNS = 256
