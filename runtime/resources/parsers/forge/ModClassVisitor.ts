/*
 * Collects what a single class tells about a Forge mod: annotations, constants, constructor values
 * and the packages it refers to. One visitor serves one class, while the result and the guesses
 * are passed in and gather the findings of many. The visit method has to run first, because it
 * decides whether the class is a mod container, and visitEnd last, because it evaluates the
 * constants and constructor values gathered until then. The smaller visitors below write straight
 * into objects that they are handed.
 */
import { AnnotationVisitor, type AnnotationValue } from '#classfile/AnnotationVisitor'
import { API_LEVEL_5 } from '#classfile/apiLevel'
import { ClassVisitor } from '#classfile/ClassVisitor'
import type { Constant } from '#classfile/ConstantPool'
import { MethodVisitor } from '#classfile/MethodVisitor'
import type { ModAnnotationRecord } from '#shared/resources/modMetadata'
import { createAnnotationRecord, type ClassScanResult, type FieldGuesses } from './ClassScanResult.ts'

const PUTFIELD = 181

const MOD_ANNOTATIONS = ['Lnet/minecraftforge/fml/common/Mod;', 'Lcpw/mods/fml/common/Mod;']
const MOD_CONTAINERS = ['net/minecraftforge/fml/common/DummyModContainer', 'cpw/mods/fml/common/DummyModContainer']
const MC_VERSION_ANNOTATION = 'Lnet/minecraftforge/fml/relauncher/IFMLLoadingPlugin$MCVersion;'
const OPTIFINE_CONFIGS = ['Config', 'net/optifine/Config', 'notch/net/optifine/Config']

/** Names of constants, in capitals, that describe the mod. */
const tellingConstants = new Map<string, keyof FieldGuesses>([
  ['MODID', 'modid'],
  ['MOD_ID', 'modid'],
  ['MODNAME', 'name'],
  ['MOD_NAME', 'name'],
  ['VERSION', 'version'],
  ['MOD_VERSION', 'version'],
])

const containerFields = new Map<string, keyof FieldGuesses>([
  ['modId', 'modid'],
  ['version', 'version'],
  ['name', 'name'],
])

export class ModClassVisitor extends ClassVisitor {
  #className = ''
  /** What the constructor says about the mod, if the class is a mod container. */
  #container?: FieldGuesses
  readonly #constants = new Map<string, Constant>()

  constructor(
    private readonly result: ClassScanResult,
    private readonly guesses: FieldGuesses,
  ) {
    super(API_LEVEL_5)
  }

  override visit(_version: number, _access: number, name: string, _signature: string | undefined, superName: string, interfaces: string[]) {
    this.#className = name
    // The empty object marks the class as a container even before any value is known; without it,
    // visitMethod does not look into constructors.
    if (MOD_CONTAINERS.includes(superName)) this.#container = {}
    for (const type of [superName, ...interfaces]) this.#notePackages(type)
    if (interfaces.some((type) => type.includes('net/minecraftforge/fml/relauncher/IFMLLoadingPlugin'))) {
      this.result.fmlPluginClassName = name
    }
  }

  override visitAnnotation(desc: string) {
    if (MOD_ANNOTATIONS.includes(desc)) {
      const record = createAnnotationRecord()
      this.result.modAnnotations.push(record)
      // The record is already in the result and is filled afterwards through this shared
      // reference, so members that the annotation omits keep their defaults.
      return new ModAnnotationVisitor(record)
    }
    if (desc !== MC_VERSION_ANNOTATION) return undefined
    return new McVersionAnnotationVisitor((version) => (this.result.fmlPluginMcVersion = version))
  }

  override visitField(_access: number, name: string, _desc: string, _signature: string | undefined, value: Constant) {
    // Fields without a constant value are stored too, so visitEnd has to check the type before it
    // uses one.
    this.#constants.set(name, value)
    return undefined
  }

  override visitMethod(_access: number, name: string, desc: string) {
    // All constructors of a container write into the same object, so a later assignment replaces
    // an earlier one.
    if (this.#container && name === '<init>') return new DummyModConstructorVisitor(this.#container)
    this.#notePackages(desc)
    return undefined
  }

  override visitEnd() {
    // The class name alone is not enough, since any mod can have a class called `Config`; the
    // constant `OF_NAME` has to be there as well.
    if (OPTIFINE_CONFIGS.includes(this.#className) && this.#constants.get('OF_NAME')) this.#addOptiFine()
    const { modid, version = '' } = this.#container ?? {}
    if (modid) this.result.modContainers.push({ modid, version })
    // Values from a container overwrite earlier guesses, whereas the constants below only fill
    // gaps. If one class has `MODID = 'a'` and a later one `MODID = 'b'`, the guess stays `a`, but
    // a container with the id `c` replaces it. For other classes this line does nothing.
    Object.assign(this.guesses, this.#container)
    for (const [name, value] of this.#constants) {
      const guess = tellingConstants.get(name.toUpperCase())
      if (guess && typeof value === 'string') this.guesses[guess] ||= value
    }
  }

  /**
   * The text is a class name or a whole method descriptor, so it is searched and not compared. For
   * example, `(Lnet/minecraft/client/Minecraft;)V` sets both the flag for the game and the one for
   * its client. Flags are never reset, as they sum up all classes.
   */
  #notePackages(type: string) {
    const { result } = this
    if (type.includes('net/minecraftforge')) result.usedForgePackage = true
    if (type.includes('net/minecraft')) result.usedMinecraftPackage = true
    if (type.includes('cpw/mods/fml')) result.usedLegacyFMLPackage = true
    if (type.includes('net/minecraft/client')) result.usedMinecraftClientPackage = true
  }

  /**
   * Builds a record from constants, as if the class had a mod annotation. An edition `HD_U`, a
   * release `G8` and a game version `1.16.5` become the version `HD_U_G8` and the accepted range
   * `[1.16.5]`.
   */
  #addOptiFine() {
    const text = (name: string) => String(this.#constants.get(name) ?? '')
    this.result.modAnnotations.push({
      ...createAnnotationRecord(),
      modid: text('OF_NAME'),
      name: text('OF_NAME'),
      version: `${text('OF_EDITION')}_${text('OF_RELEASE')}`,
      useMetadata: false,
      clientSideOnly: true,
      acceptedMinecraftVersions: `[${text('MC_VERSION')}]`,
      mcversion: text('MC_VERSION'),
      description:
        'OptiFine is a Minecraft optimization mod. It allows Minecraft to run faster and look better with full support for HD textures and many configuration options.',
      authorList: ['sp614x'],
      url: 'https://optifine.net',
    })
  }
}

/** Copies the values of the annotation that describes the mod. */
class ModAnnotationVisitor extends AnnotationVisitor {
  constructor(private readonly record: ModAnnotationRecord) {
    super(API_LEVEL_5)
  }

  override visit(name: string, value: AnnotationValue) {
    // In the oldest mods, the annotation contains only the mod's id.
    const member = name === 'value' ? 'modid' : name
    // Assigning to `__proto__` would replace the record's prototype and not add a member. All
    // other names are copied, including those without a default.
    if (member !== '__proto__') this.record[member] = value
  }
}

class McVersionAnnotationVisitor extends AnnotationVisitor {
  constructor(private readonly callback: (version: string) => void) {
    super(API_LEVEL_5)
  }

  override visit(name: string, value: AnnotationValue) {
    if (name === 'value') this.callback(String(value))
  }
}

/** Finds the constants that the constructor of a mod container assigns to its fields. */
class DummyModConstructorVisitor extends MethodVisitor {
  /**
   * This is not the full operand stack: only loaded constants are pushed, and only field
   * assignments pop. That suffices for the usual pattern of loading a text and assigning it at
   * once.
   */
  readonly #stack: Constant[] = []

  constructor(private readonly guesses: FieldGuesses) {
    super(API_LEVEL_5)
  }

  override visitLdcInsn(value: Constant) {
    this.#stack.push(value)
  }

  override visitFieldInsn(opcode: number, _owner: string, name: string) {
    if (opcode !== PUTFIELD) return
    // Pops for fields of no interest too, or else their constant would be taken for the next
    // field's value.
    const value = this.#stack.pop()
    const guess = containerFields.get(name)
    if (guess && value && typeof value === 'string') this.guesses[guess] = value
  }
}
