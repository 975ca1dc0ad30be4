/*
 * Runs a new visitor over each class file of a jar, with one result and one set of guesses shared
 * by all. The guesses can be complete only after the walk, so they are evaluated at the end.
 */
import { ClassReader } from '#classfile/ClassReader'
import type { FileSystem } from '../../../formats/fileSystem/FileSystem.ts'
import { readInside } from '../readInside.ts'
import { createAnnotationRecord, createClassScanResult, type ClassScanResult, type FieldGuesses } from './ClassScanResult.ts'
import { ModClassVisitor } from './ModClassVisitor.ts'

const MAX_CLASS_SIZE = 16 * 1024 * 1024

/** Scans all classes in the jar of a Forge mod, since old mods have no other metadata. */
export async function readForgeModAsm(files: FileSystem): Promise<ClassScanResult> {
  const result = createClassScanResult()
  const guesses: FieldGuesses = {}
  await files.walkFiles('', async (path) => {
    if (!path.endsWith('.class')) return
    new ClassReader(await readInside(files, path, MAX_CLASS_SIZE)).accept(new ModClassVisitor(result, guesses))
  })
  const { modid, name = '', version = '' } = guesses
  // Guesses are a last resort: a real annotation rules them out, and a constant such as `MODID`
  // counts only if some class refers to Forge.
  if (result.modAnnotations.length === 0 && modid && (result.usedForgePackage || result.usedLegacyFMLPackage)) {
    result.modAnnotations.push({ ...createAnnotationRecord(), modid, name, version, useMetadata: false })
  }
  return result
}
