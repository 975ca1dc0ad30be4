import { ClassReader } from '#classfile/ClassReader'
import type { ModAnnotationRecord } from '#shared/resources/modMetadata'
import type { FileSystem } from '../../../formats/fileSystem/FileSystem.ts'
import { readInside } from '../readInside.ts'
import { createAnnotationRecord, ModClassVisitor } from './ModClassVisitor.ts'

/** What the classes of a jar tell of its mods. */
export interface ClassScanResult {
  usedForgePackage: boolean
  usedLegacyFMLPackage: boolean
  usedMinecraftPackage: boolean
  usedMinecraftClientPackage: boolean
  modAnnotations: ModAnnotationRecord[]
  /** The class that changes the game at its start. */
  fmlPluginClassName?: string
  fmlPluginMcVersion?: string
}

/** What constants with telling names say. One set for all classes of a jar: such constants often have a class of their own. */
export interface FieldGuesses {
  modid?: string
  name?: string
  version?: string
}

const MAX_CLASS_SIZE = 16 * 1024 * 1024

export const createClassScanResult = (): ClassScanResult => ({
  usedForgePackage: false,
  usedLegacyFMLPackage: false,
  usedMinecraftPackage: false,
  usedMinecraftClientPackage: false,
  modAnnotations: [],
})

/** Reads all classes of a jar, as old mods describe themselves nowhere else. */
export async function readForgeModAsm(files: FileSystem): Promise<ClassScanResult> {
  const result = createClassScanResult()
  const guesses: FieldGuesses = {}
  await files.walkFiles('', async (path) => {
    if (!path.endsWith('.class')) return
    new ClassReader(await readInside(files, path, MAX_CLASS_SIZE)).accept(new ModClassVisitor(result, guesses))
  })
  const { modid, name = '', version = '' } = guesses
  if (result.modAnnotations.length === 0 && modid && (result.usedForgePackage || result.usedLegacyFMLPackage)) {
    result.modAnnotations.push({ ...createAnnotationRecord(), modid, name, version, useMetadata: false })
  }
  return result
}
