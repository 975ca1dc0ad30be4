/** Names of Java's instructions by opcode. Short forms such as `iload_0` are empty, as visitors get the general instruction. */
export const OPCODES = [
  ...'nop aconst_null iconst_m1 iconst_0 iconst_1 iconst_2 iconst_3 iconst_4 iconst_5 lconst_0 lconst_1'.split(' '),
  ...'fconst_0 fconst_1 fconst_2 dconst_0 dconst_1 bipush sipush ldc ldc_w ldc2_w iload lload fload dload aload'.split(' '),
  ...Array<string>(20).fill(''),
  ...'iaload laload faload daload aaload baload caload saload istore lstore fstore dstore astore'.split(' '),
  ...Array<string>(20).fill(''),
  ...'iastore lastore fastore dastore aastore bastore castore sastore'.split(' '),
  ...'pop pop2 dup dup_x1 dup_x2 dup2 dup2_x1 dup2_x2 swap iadd ladd fadd dadd isub lsub fsub dsub imul lmul fmul dmul'.split(' '),
  ...'idiv ldiv fdiv ddiv irem lrem frem drem ineg lneg fneg dneg ishl lshl ishr lshr iushr lushr iand land ior lor'.split(' '),
  ...'ixor lxor iinc i2l i2f i2d l2i l2f l2d f2i f2l f2d d2i d2l d2f i2b i2c i2s lcmp fcmpl fcmpg dcmpl dcmpg'.split(' '),
  ...'ifeq ifne iflt ifge ifgt ifle if_icmpeq if_icmpne if_icmplt if_icmpge if_icmpgt if_icmple if_acmpeq if_acmpne'.split(' '),
  ...'goto jsr ret tableswitch lookupswitch ireturn lreturn freturn dreturn areturn return'.split(' '),
  ...'getstatic putstatic getfield putfield invokevirtual invokespecial invokestatic invokeinterface invokedynamic'.split(' '),
  ...'new newarray anewarray arraylength athrow checkcast instanceof monitorenter monitorexit wide multianewarray'.split(' '),
  ...'ifnull ifnonnull goto_w jsr_w'.split(' '),
]

export const PRIMITIVE_ARRAYS = ['boolean', 'char', 'float', 'double', 'byte', 'short', 'int', 'long']

/** Quotes a text for comparison with javap, without spaces at the end and unpaired surrogates, which javap does not print correctly. */
export function quote(text: string): string {
  return JSON.stringify(text.replace(/ +$/, '').replace(/\p{Surrogate}/gu, '?'))
}
